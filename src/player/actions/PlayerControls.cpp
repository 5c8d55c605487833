/*
 * Passes input on to the player, his body or his camera. Most calls go straight through; the few
 * with a condition are vertical movement, sneaking and building, where the event type, the state
 * of the body or the held item decides what happens.
 */
#include "player/actions/PlayerControls.h"

#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void PlayerControls::Look(Vec2 deltaPixels) { _owner.Camera()->Look(deltaPixels); }
void PlayerControls::Turn(Vec2 degrees) { _owner.Camera()->Turn(degrees); }
void PlayerControls::Move(Vec2 direction) { _owner.PlayerMob()->Move(direction); }
// Acts on the press alone; other event types are dropped.
void PlayerControls::MoveVertical(int direction, InputEventType type) {
  if (type == InputEventType::Pressed) _owner.PlayerMob()->MoveVertical(float(direction));
}
void PlayerControls::Jump() { _owner.PlayerMob()->Jump(); }
void PlayerControls::JumpRelease() { _owner.PlayerMob()->JumpRelease(); }
void PlayerControls::CancelJump() { _owner.PlayerMob()->CancelJump(); }
void PlayerControls::EnableFly(bool enable) { _owner.EnableFly(enable); }
void PlayerControls::EnableRun(bool enable) { _owner.EnableRun(enable); }

void PlayerControls::EnableSneaking(bool enable) {
  const PlayerMob& body = *_owner.PlayerMob();
  // While he soars, sneaking cannot begin but can still end, so he does not get stuck in it. In a
  // vehicle neither gets through.
  if ((enable && body.InSoarState()) || body.Vehicle()) return;
  _owner.EnableSneaking(enable);
}

void PlayerControls::OnJoystickAction(JoystickActions action) { _owner.OnJoystickAction(action); }
void PlayerControls::OnShowCursor(Vec2 screen, bool show) { _owner.ShowCursor(screen, show); }

void PlayerControls::OnBuildBlock(Vec2 screen, float held) {
  const ItemPtr item = _owner.ItemInHand();
  const bool isCreative = _container.GameData()->IsCreative();
  // The Picker copies a block only in creative mode. In other modes, and with an empty hand, the
  // call goes to BuildBlock.
  if (isCreative && item && item->ItemId == ItemId::Picker)
    _owner.PickSameBlock(screen);
  else
    _owner.BuildBlock(screen, held);
}

bool PlayerControls::OnDigBlock(Vec2 screen, float held) { return _owner.DigBlock(screen, held); }
void PlayerControls::OnPointerUp() { _owner.PointerUp(); }
bool PlayerControls::InJumpState() const { return _owner.PlayerMob()->InJumpState(); }
bool PlayerControls::InSoarState() const { return _owner.PlayerMob()->InSoarState(); }
bool PlayerControls::IsSneaking() const { return _owner.PlayerMob()->IsSneaking(); }
bool PlayerControls::IsRunning() const { return _owner.PlayerMob()->IsRunning(); }

}  // namespace Qel::Quarvo
