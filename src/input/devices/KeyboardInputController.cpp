/*
 * Turns the state of mouse, keys and pad into calls on whatever is controlled, once a frame. Flags
 * for held buttons live on between frames, and Release and LetGo undo what they stand for. Update
 * turns and moves the target, ends a build press, changes slots, and only then digs and builds, so
 * a slot key already counts for the press of its own frame. The player gets a path of his own with
 * attacks, held items and a building rhythm; other targets get plain holds and taps. While input
 * does not act, Wait runs instead of Update.
 */
#include "input/devices/KeyboardInputController.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "building/BuildManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/input/Mouse.h"
#include "engine/platform/Screen.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "input/devices/CompositeInputController.h"
#include "items/Hotbar.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {

using Engine::Vec2;
namespace Input = Engine::Input;

namespace {

constexpr float MOUSE_TURN = 0.25f;  // degrees a pixel at the highest sensitivity
constexpr float STICK_TURN = 240;    // degrees a second, likewise

}  // namespace

KeyboardInputController::Actions::Actions()
    : MoveX(Input::Action("MoveX")),
      MoveY(Input::Action("MoveY")),
      LookX(Input::Action("LookX")),
      LookY(Input::Action("LookY")),
      Forward(Input::Action("Forward")),
      Run(Input::Action("Run")),
      Jump(Input::Action("Jump")),
      Sneak(Input::Action("Sneak")),
      Dig(Input::Action("Dig")),
      Build(Input::Action("Build")),
      Pick(Input::Action("Pick")),
      Action(Input::Action("Action")),
      Drop(Input::Action("Drop")),
      RemoveSlot(Input::Action("RemoveSlot")),
      NextSlot(Input::Action("NextSlot")),
      PreviousSlot(Input::Action("PreviousSlot")),
      Camera(Input::Action("Camera")),
      FreePointer(Input::Action("FreePointer")) {
  for (int i = 0; i < 9; ++i) Slots[i] = Input::Action("Slot" + std::to_string(i + 1));
}

KeyboardInputController::KeyboardInputController(CompositeInputController& owner, IServiceLocator& container,
                                                 IClientPlayerController& player)
    : _owner(owner), _container(container), _player(player), _rhythm(player) {}

KeyboardInputController::~KeyboardInputController() = default;

// Only a fresh press sets the flag, so a button that was down before input began to act does
// nothing until it is pressed anew. A press shorter than a frame still counts as held for that
// frame, and its release shows in the next.
bool KeyboardInputController::IsHeld(Engine::ActionId action, bool& held) const {
  return held = Input::WentDown(action) || (held && Input::IsDown(action));
}

void KeyboardInputController::Update(IControllable& target, bool isAiming) {
  // Runs in every frame, also when nothing is built: it adds up the way since its last call, so
  // skipped frames would look like one fast step.
  _rhythm.Follow();
  Turn(target);
  Move(target);
  MoveUpAndDown(target);
  if (isAiming) EndBuilding(target);
  UseSlots(target);
  if (isAiming)
    Act(target);
  else
    LetGo(target);
  // Works without a free aim, too. The types go round: 0, 1, 2 and 0 again.
  if (Input::WentDown(_actions.Camera)) {
    IGameSettings& settings = *_container.GameSettings();
    settings.SetCamType((settings.CamType() + 1) % 3);
  }
}

// Undoes only what these keys have begun. Each flag is cleared as it is read, so a second call
// tells the target nothing more.
void KeyboardInputController::Release(IControllable* target) {
  if (!target) return;
  if (std::exchange(_isJumping, false)) target->CancelJump();
  if (std::exchange(_isSneaking, false)) target->EnableSneaking(false);
  if (std::exchange(_isRunning, false)) target->EnableRun(false);
  LetGo(*target);
}

// Lets go of both buttons, without building or shooting.
void KeyboardInputController::LetGo(IControllable& target) {
  // The target hears of it once, though Update calls this in each frame without aim.
  const bool wasActing = _isDigging || _isBuilding;
  _isDigging = _isBuilding = _isDigBusy = false;
  if (wasActing) target.OnPointerUp();
}

void KeyboardInputController::Turn(IControllable& target) const {
  const float sensivity = _container.GameSettings()->Sensivity();
  // An uncaptured mouse moves the cursor and must not turn the view; the stick turns it in either
  // case.
  const Vec2 pixels = Engine::Mouse::IsCaptured() ? Engine::Mouse::Delta() : Vec2(0);
  const Vec2 stick(Input::Value(_actions.LookX), Input::Value(_actions.LookY));
  // At 60 frames a second a full stick makes 240 / 60 / 0.25 = 16 pixels, which the next step
  // turns into 4 degrees, times the sensitivity.
  const Vec2 moved = pixels + stick * (STICK_TURN * Engine::Time::Delta() / MOUSE_TURN);  // as if by the mouse
  if (moved == Vec2(0)) return;
  target.Turn(moved * MOUSE_TURN * sensivity);
  // Listeners get the pixels without the sensitivity, as finger 0.
  _owner.FingerDragMoveEvent.Raise(0, _owner.PointerPosition(), moved);
}

// A swallowed axis reads as 0 until it has really been at 0 once; from then on it counts again.
float KeyboardInputController::Axis::Read() {
  const float value = Input::Value(Action);
  IsSwallowed = IsSwallowed && value != 0;
  return IsSwallowed ? 0 : value;
}

// Reads the axes only to notice when they are let go, so that a key released during the wait works
// at once afterwards. Without swallowing, a key that stays down goes on moving the target when
// Update returns.
void KeyboardInputController::Wait(bool swallows) {
  for (Axis* axis : {&_aside, &_ahead}) {
    axis->IsSwallowed = axis->IsSwallowed || swallows;
    axis->Read();
  }
}

void KeyboardInputController::Move(IControllable& target) {
  Vec2 direction(_aside.Read(), _ahead.Read());
  // Two keys at once give (1, 1), 1.41 long, which becomes (0.71, 0.71), so the diagonal is no
  // faster. A stick pushed halfway keeps its 0.5.
  if (const float length = glm::length(direction); length > 1) direction /= length;
  const bool isForward = direction.y > 0;
  // This is the wish to run, not the state of the target. It outlasts the Run key and a spell of
  // sneaking, and ends only when forward is let go.
  if (Input::WentDownTwice(_actions.Forward) || (Input::IsDown(_actions.Run) && isForward)) _isRunning = true;
  if (!isForward) {
    if (std::exchange(_isRunning, false)) target.EnableRun(false);
  } else if (_isRunning && !target.IsRunning() && !target.IsSneaking()) {
    target.EnableRun(true);  // also after a wall has ended the run
  }
  if (direction != Vec2(0)) target.Move(direction);
}

// The first frame sends Down and Pressed together, the later ones Pressed alone, and the frame
// after the release sends Up once.
void KeyboardInputController::Float(IControllable& target, int direction, bool wasHeld, bool isHeld) {
  if (isHeld && !wasHeld) target.MoveVertical(direction, InputEventType::Down);
  if (isHeld) target.MoveVertical(direction, InputEventType::Pressed);
  if (!isHeld && wasHeld) target.MoveVertical(direction, InputEventType::Up);
}

void KeyboardInputController::MoveUpAndDown(IControllable& target) {
  const bool isPlayer = _player.InputController() == &_owner && _player.Controls() == &target;
  const bool wasJumping = _isJumping;
  const int presses = Input::Presses(_actions.Jump);
  const bool isJumping = IsHeld(_actions.Jump, _isJumping);
  // Settled before the presses below, which may switch flight: the rest of this frame still goes
  // by the old state. Anything but the player himself takes the keys as up and down.
  const bool floats = !isPlayer || target.InSoarState();
  if (presses > 0) {
    // Each press is passed on singly, so that two taps within one slow frame still switch flight.
    for (int i = 0; i < presses; ++i) {
      if (wasJumping || i > 0) target.JumpRelease();  // let go and pressed again within a slow frame
      // Whoever floats is lifted by Float below, and must not jump as well.
      _owner.PressJump(target, !floats);
    }
  } else if (isJumping && !floats && !target.InJumpState() && !(isPlayer && _player.PlayerMob()->Vehicle())) {
    target.JumpRelease();  // held: again at each landing; a horse gathers strength instead
    target.Jump();
  } else if (!isJumping && wasJumping) {
    target.JumpRelease();
  }
  if (floats) Float(target, 1, wasJumping, isJumping);

  const bool wasSneaking = _isSneaking;
  const bool isSneaking = IsHeld(_actions.Sneak, _isSneaking);
  if (floats) Float(target, -1, wasSneaking, isSneaking);
  // Asks again while the key is held, so that whoever lands with it down begins to sneak then.
  if (isSneaking && !floats && !target.IsSneaking())
    target.EnableSneaking(true);
  else if (!isSneaking && (wasSneaking || _stopsSneaking))
    target.EnableSneaking(false);
  // The target may refuse to stand up at first; this keeps asking in each frame until it no longer
  // sneaks, or the key goes down again.
  _stopsSneaking = !isSneaking && (wasSneaking || _stopsSneaking) && target.IsSneaking();  // until he has stood up
}

// --- Buttons. The player gets them singly; whatever else is controlled gets holds and taps, as from a finger.

void KeyboardInputController::Act(IControllable& target) {
  const Vec2 point = _owner.PointerPosition();
  target.OnShowCursor(point, true);
  if (_player.Controls() == &target) return ActAsPlayer(point);
  const bool wasDigging = _isDigging;
  if (IsHeld(_actions.Dig, _isDigging)) {
    // The first frame of a hold reports 0 s, later ones the sum of the frames since.
    _digHeld = wasDigging ? _digHeld + Engine::Time::Delta() : 0;
    target.OnDigBlock(point, _digHeld);
  } else if (wasDigging) {
    target.OnPointerUp();
  }
  if (Input::WentDown(_actions.Build)) target.OnBuildBlock(point, 0);
}

void KeyboardInputController::ActAsPlayer(Vec2 point) {
  DigAsPlayer(point);
  BuildAsPlayer(point);
  if (Input::WentDown(_actions.Pick)) _player.PickSameBlock(point);
  if (Input::WentDown(_actions.Action) && !IsForScreen()) _player.RunActionButton();
}

void KeyboardInputController::DigAsPlayer(Vec2 point) {
  // Both are read before IsHeld overwrites the flag. When a click ends and another begins within
  // one frame, the old dig is stopped first and the new press starts from 0.
  const bool isNew = Input::WentDown(_actions.Dig), wasDigging = _isDigging;  // both: a slow frame holds two clicks
  const bool isHeld = IsHeld(_actions.Dig, _isDigging);
  if (wasDigging && (isNew || !isHeld)) _player.StopDig();
  if (!isHeld) return;
  if (isNew) {
    _digHeld = 0;
    // If the attack takes the press, the rest of it digs nothing, however long it is held.
    _isDigBusy = _player.TryAttack(point);
  }
  if (!_isDigBusy) _player.HoldDig(point, _digHeld);
  _digHeld += Engine::Time::Delta();
}

// The bow that he has drawn shoots before another thing comes into his hand, which the next press uses.
void KeyboardInputController::EndBuilding(const IControllable& target) {
  // A button that was let go and pressed again within the frame ends the old press here, before
  // BuildAsPlayer begins the new one. The flag is still that of the last frame.
  const bool goesOn = Input::IsDown(_actions.Build) && !Input::WentDown(_actions.Build);
  if (_isBuilding && !goesOn && _player.Controls() == &target)
    _player.ReleaseItem(_owner.PointerPosition(), _isBuildBusy ? 0 : _buildHeld);
}

void KeyboardInputController::BuildAsPlayer(Vec2 point) {
  const bool isNew = Input::WentDown(_actions.Build);
  if (!IsHeld(_actions.Build, _isBuilding)) return;
  // Asked in every held frame, also the first, where the answer is not used: that call stores the
  // item with which the press begins.
  const bool isOtherItem = HasItemChanged();
  if (isNew) {
    _buildHeld = 0;
    _rhythm.Press();
    BeginBuilding(point);
  } else if (isOtherItem) {
    _isBuildBusy = true;  // the held item has changed, as a bucket when it is emptied: this press is over
  } else if (!_isBuildBusy && !_player.HoldItem(point, _buildHeld)) {
    _isBuildBusy = _player.BuildManager()->IsOperable(point);  // a chest that he has just placed stays closed
    // Whoever stands still with a block in hand places one at the press, the next after about 0.6
    // s, and then one each 0.2 s.
    if (!_isBuildBusy && _rhythm.IsNext(point, _buildHeld)) Build(point);
  }
  _buildHeld += Engine::Time::Delta();
}

void KeyboardInputController::Build(Vec2 point) {
  // Must come before the block is placed, or the rhythm's ray could meet the new block instead of
  // the one aimed at.
  _rhythm.Place(point);
  _player.UseBlock(point);
}

// The first that applies takes the press: dressing, a screen that has just closed, the entity
// aimed at, and else the block. All but the last make it busy, so that holding on builds nothing.
void KeyboardInputController::BeginBuilding(Vec2 point) {
  if ((_isBuildBusy = _player.TryDress(point))) return;
  const Entity* selected = _player.EntitySelected();
  const bool isTrigger = Input::ActiveDevice() == Engine::InputDevice::Pad;  // it also turns the pages of screens
  if ((_isBuildBusy = isTrigger && IsForScreen() && (selected || _player.BuildManager()->IsOperable(point)))) return;
  IVehicle* vehicle = _player.PlayerMob()->Vehicle();
  // His own vehicle is left out, or it would take the press from the blocks around him.
  const bool rides = vehicle && &vehicle->Entity() == selected;
  float distance = 0;
  const bool isAimedAt = selected && !rides && _player.CheckHitTarget(point, distance) == selected;
  const auto wall = isAimedAt ? _player.BuildManager()->GetNearestDrawn(point, false) : AABBRaycastResult::None;
  // With an entity at 2.5 blocks, a wall at 3 leaves it usable, while one at 2 hides it and is
  // built on.
  _isBuildBusy = isAimedAt && (wall == AABBRaycastResult::None || wall.Distance > distance);
  _isBuildBusy ? _player.UseEntity() : Build(point);
}

// Whether the held item has become another one since the last call, though he has chosen no other slot.
bool KeyboardInputController::HasItemChanged() {
  // An empty hand counts as Void, so using up the last block of a slot is a change, too, and ends
  // the press. Going from slot 2 to slot 3 is none, whatever lies there.
  const ItemPtr item = _player.ItemInHand();
  const HeldItem now{_player.Hotbar()->SelectedSlot(), item ? item->ItemId : ItemId::Void};
  const HeldItem before = std::exchange(_buildItem, now);
  return before.Slot == now.Slot && before.Id != now.Id;
}

// Whether a key that goes down now may be meant for a screen that has just closed against the player's will.
bool KeyboardInputController::IsForScreen() const {
  const IUIManager* screens = _container.UIManager();
  return screens && !screens->DoKeysOpenScreens();
}

void KeyboardInputController::UseSlots(IControllable& target) const {
  Hotbar* hotbar = _player.Controls() == &target ? _player.Hotbar() : nullptr;
  if (!hotbar) return;
  // Counts presses instead of asking whether there was one, so that a slow frame loses none.
  for (int i = Input::Presses(_actions.NextSlot); i > 0; --i) target.OnJoystickAction(JoystickActions::NextSlot);
  for (int i = Input::Presses(_actions.PreviousSlot); i > 0; --i)
    target.OnJoystickAction(JoystickActions::PreviousSlot);
  // A hotbar with fewer than nine slots ignores the higher keys.
  for (int i = 0; i < std::min(hotbar->Size(), 9); ++i)
    if (Input::WentDown(_actions.Slots[i])) hotbar->Select(i);
  if (Input::WentDown(_actions.RemoveSlot) && !IsForScreen()) target.OnJoystickAction(JoystickActions::RemoveSlot);
  if (Input::WentDown(_actions.Drop) && !IsForScreen()) {
    const ItemPtr item = hotbar->SelectedItem();
    // With Ctrl the whole stack goes, else a single piece.
    if (item) hotbar->ThrowOutFromSlot(hotbar->SelectedSlot(), Input::IsCtrlDown() ? item->StackCount() : 1);
  }
}

}  // namespace Qel::Quarvo
