/*
 * Turns touches on the buttons, pad and stick into calls on one button source, which the player's
 * input controller subscribes to in Open. OnCreate makes that source and hooks the controls to it.
 * Changes of settings lead through Adapt to the size, the choice of stick or buttons, and
 * CheckFly, which ends in CheckSneak. Those two compare the state of the player's body with the
 * buttons shown. Forget undoes Open and needs the player still alive.
 */
#include "ui/hud/ControlsPanel.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/settings/IGameSettings.h"
#include "ui/widgets/AspectRatioHelper.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void ControlsPanel::SetShown(const char* path, bool on) const { Quarvo::SetEnabled(Part(path), on); }

Engine::ObjectRef ControlsPanel::Part(const char* path) const {
  Engine::ObjectRef part;
  Engine::Bind(Engine::ObjectRef(&Object()), path, part);
  return part;
}

void ControlsPanel::OnCreate() {
  // Comes first, because the pad and the hooks below pass their presses to it.
  _buttons = Object().Add<MoveControlButtonsPlayer>();
  Engine::Bind(Engine::ObjectRef(&Object()), "Movement", _movement);
  Engine::Bind(Engine::ObjectRef(&Object()), "Jump", _jump);
  _pad.Follow(Part("Pad"), _buttons);
  FollowStick();
  Hold("JumpButton", [this](bool on) {
    on ? _buttons->RaiseJumpDown() : _buttons->RaiseJumpUp();
    if (!on) _buttons->RaiseUp(MoveButton::Up);  // the jump may have become flight, in which this button rises
  });
  Hold("FlyUp", [this](bool on) {
    on ? _buttons->RaiseDown(MoveButton::Up) : _buttons->RaiseUp(MoveButton::Up);
    if (on) _buttons->RaiseFlyButtonUp();
  });
  Hold("FlyDown", [this](bool on) {
    on ? _buttons->RaiseDown(MoveButton::Down) : _buttons->RaiseUp(MoveButton::Down);
    if (on) _buttons->RaiseFlyButtonDown();
    // Ends the sneaking that CheckFly begins when a flight ends under this button. In flight,
    // lifting the thumb leaves sneaking alone.
    if (!on && !_flying && _player) _player->EnableSneaking(false);
  });
  if (const auto sneak = Part("Sneak")->Find<Engine::Button>())
    _presses.push_back(sneak->Clicked.Subscribe([this] { _buttons->RaiseSneakClicked(); }));
  // These stay subscribed without a player, too. Adapt can then run at any time, as CheckFly and
  // CheckSneak accept a missing player.
  IGameSettings& settings = *_container.GameSettings();
  _presses.push_back(settings.OnLeftHandChange.Subscribe([this](bool) { Adapt(); }));
  _presses.push_back(settings.OnUseJoystickChange.Subscribe([this](bool) { Adapt(); }));
}

// The finger is forgotten as well, or a resting touch that began before could push the stick
// again.
void ControlsPanel::OnDisable() {
  if (_buttons) _buttons->ReleaseAll();
  _pad.Forget();
  _stickFinger = -1;
}

// Switches the canvas and not the whole object, so that this method keeps running and can show the
// controls again at the next touch.
void ControlsPanel::OnUpdate() {
  if (const auto canvas = Object().Find<Engine::Canvas>())
    canvas->Enabled = Engine::Input::ActiveDevice() == Engine::InputDevice::Touch;
}

// --- Fingers

void ControlsPanel::Hold(const char* path, std::function<void(bool)> run) {
  // A part without a control gets no hooks, and nothing is reported.
  const auto control = Part(path)->Find<Engine::Control>();
  if (!control) return;
  _presses.push_back(control->Down.Subscribe([run](int, Vec2) { run(true); }));
  _presses.push_back(control->Up.Subscribe([run](int, Vec2) { run(false); }));
}

void ControlsPanel::FollowStick() {
  const auto stick = Part("Stick")->Find<Engine::Control>();
  if (!stick) return;
  const auto follow = [this](Vec2 pixel) {
    const Engine::Ref<Engine::RectNode> ground = Part("Stick")->Find<Engine::RectNode>();
    const float handle = Engine::RectNode::Of(*Part("StickHandle")).LocalRect().Width / 2;
    const Engine::Rect place = ground->LocalRect();
    // Measured in radii of the stick's ground, from its centre. On a ground 200 wide, a finger 150
    // to the right gives 1.5, which is cut to 1 below, so the handle stops at 100. The lower bound
    // of 1 avoids dividing by zero.
    Vec2 way = (ground->ToLocal(pixel) - place.Center()) / std::max(place.Width / 2, 1.0f);
    const float length = std::sqrt(Engine::SquaredLength(way));
    // Uses the distance before it is cut. With a handle 80 wide, 30 units from the centre still
    // count as a tap and 50 do not. Once lost, the tap stays lost until the next press, even if
    // the finger comes back.
    _isTap = _isTap && length * place.Width / 2 <= handle;
    if (length > 1) way /= length;
    _buttons->SetStick(way);
    Engine::RectNode::Of(*Part("StickHandle")).SetAnchoredPosition(way * place.Width / 2.0f);
  };
  _presses.push_back(stick->Down.Subscribe([this, follow](int finger, Vec2 pixel) {
    _stickFinger = finger;
    _isTap = true;
    follow(pixel);
  }));
  // Also before the finger has gone far enough for a drag.
  _presses.push_back(Engine::Input::Touches().Stationary.Subscribe([this, follow](int finger, Vec2 pixel, float) {
    // This event comes from the whole screen, so touches of other fingers are sorted out here.
    if (finger == _stickFinger) follow(pixel);
  }));
  _presses.push_back(stick->Dragged.Subscribe([follow](int, Vec2 pixel, Vec2) { follow(pixel); }));
  // Leaves the tap flag as it is, so the click handler below can read it whether it runs before or
  // after this one.
  _presses.push_back(stick->Up.Subscribe([this](int, Vec2) {
    _stickFinger = -1;
    _buttons->SetStick(Vec2(0));
    Engine::RectNode::Of(*Part("StickHandle")).SetAnchoredPosition(Vec2(0));
  }));
  _presses.push_back(stick->Clicked.Subscribe([this] {
    if (_isTap) _buttons->RaiseSneakClicked();
  }));
}

// --- Places of the controls

void ControlsPanel::ShiftControls() {
  _leftHand = _container.GameSettings()->LeftHand();
  constexpr float JUMP_SHIFT_AT_RIGHT = 140;
  const float aspect = float(AspectRatioHelper::GetAspectRatioRaw());
  // A screen of 16:9 (1.78) puts the controls 100 above the edge, one of 4:3 (1.33) puts them 180
  // above it. At 2340 by 1080 (2.17) the movement control also goes 100 further in, to 180 from
  // its side.
  const float y = aspect > 1.6666666f ? 100 : 180;
  const float aside = std::fabs(aspect - 2.2222223f) <= 0.1f ? 100 : 0;  // long screens
  // Pivot and anchor share the same lower corner, so offsets count from that corner and scaling
  // grows the control away from it. At the right edge the offset must therefore be negative.
  SetPivotAndAnchors(*_movement, {_leftHand ? 1.0f : 0.0f, 0});
  SetPivotAndAnchors(*_jump, {_leftHand ? 0.0f : 1.0f, 0});
  _movement->SetAnchoredPosition({_leftHand ? -MovementControlXShift - aside : MovementControlXShift + aside, y});
  _jump->SetAnchoredPosition({_leftHand ? JumpControlXShift : -JUMP_SHIFT_AT_RIGHT, y});
  Resize();
}

// Makes the controls as large as the settings say, as far as there is room below the buttons at the upper edge.
void ControlsPanel::Resize() {
  constexpr float BUTTONS = 436;  // units that all four rows at the upper right take
  const float room = Engine::RectNode::Of(Object()).LocalRect().Height - _movement->AnchoredPosition().y - BUTTONS;
  // The setting is a percentage. Say it is 100, the panel is 900 high, and the movement control
  // stands at 180 and is 416 tall: the room is 284, so the scale becomes 0.68 instead of 1.
  _scale = std::min(_container.GameSettings()->ControlsSize() / 100, room / _movement->Size().y);
  for (const Rect& control : {_movement, _jump}) control->Pose().SetLocalScale({_scale, _scale, 1});
}

float ControlsPanel::HeightAtLeft() const {
  const Engine::RectNode& control = _leftHand ? *_jump : *_movement;
  return Engine::RectNode::Of(Object()).LocalRect().Height - control.AnchoredPosition().y - control.Size().y * _scale;
}

// The free strip is centred, so the control that reaches further in counts for both sides. In a
// width of 2000, reaches of 496 and 340 leave 2000 - 2 * 496 = 1008. The share shortens the reach
// of the movement control alone.
float ControlsPanel::WidthBeside(float shareOfPad) const {
  const auto reach = [this](const Engine::RectNode& control, float share) {
    return std::fabs(control.AnchoredPosition().x) + control.Size().x * _scale * share;
  };
  return Engine::RectNode::Of(Object()).LocalRect().Width -
         2 * std::max(reach(*_movement, shareOfPad), reach(*_jump, 1));
}

float ControlsPanel::WidthBetween() const { return WidthBeside(1); }

float ControlsPanel::WidthBelow() const {
  constexpr float SLOTS = 112;            // units that the quick slots reach up to
  constexpr float LOWEST = 272 / 416.0f;  // of the pad, where its lowest arrow ends; the stick stands above the slots
  // Of the two heights that ShiftControls sets, 180 clears the slots and leaves the full width,
  // while 100 does not.
  if (_movement->AnchoredPosition().y >= SLOTS) return Engine::RectNode::Of(Object()).LocalRect().Width;
  return WidthBeside(LOWEST);
}

void ControlsPanel::Open(IClientPlayerController& player) {
  // Opening again with the same player keeps the subscriptions, so no press is reported twice.
  if (&player != _player) {
    Forget();
    _player = &player;
    if (auto* moved = dynamic_cast<IMoveContolButtons*>(player.InputController())) moved->Subscribe(*_buttons);
    _playerEvents.push_back(player.FlyActivated.Subscribe([this](bool) { CheckFly(); }));
    _playerEvents.push_back(player.SneakActivated.Subscribe([this](bool) { CheckSneak(); }));
  }
  Adapt();
}

void ControlsPanel::Adapt() {
  const IGameSettings& settings = *_container.GameSettings();
  if (settings.LeftHand() != _leftHand) ShiftControls();
  Resize();
  // Must be stored before CheckFly, since CheckSneak hides the sneak button according to it.
  _joystick = settings.UseJoystick();
  SetShown("Joystick", _joystick);
  SetShown("Buttons", !_joystick);
  CheckFly();
}

// Asks the player for its input controller, so it has to run before the player is destroyed. A
// second call finds no player and does nothing.
void ControlsPanel::Forget() {
  _playerEvents.clear();
  auto* moved = _player ? dynamic_cast<IMoveContolButtons*>(_player->InputController()) : nullptr;
  if (moved && _buttons) moved->Unsubscribe(*_buttons);
  _player = nullptr;
}

// --- Flying and sneaking

void ControlsPanel::CheckFly() {
  const PlayerMob* body = _player ? _player->PlayerMob() : nullptr;
  const QuadCoptersManager* copters = _container.QuadCoptersManager();
  const bool isAway = copters && copters->IsViewOnQuadCopter();
  // The old value is kept to notice the moment when flight begins or ends; the two cases below act
  // at that change and not on repeated calls.
  const bool wasFlying = std::exchange(_flying, isAway || (body && body->InSoarState()));
  // The thumb that has begun the flight lies where the button for rising appears.
  if (const auto jump = Part("JumpButton")->Find<Engine::Control>(); jump && jump->IsPressed() && _flying && !wasFlying)
    _buttons->RaiseDown(MoveButton::Up);
  // One that has ended it on the ground sneaks until it is lifted, like the key.
  if (const auto down = Part("FlyDown")->Find<Engine::Control>(); down && down->IsPressed() && wasFlying && !_flying) {
    _buttons->RaiseUp(MoveButton::Down);
    if (body && !body->Vehicle()) _player->EnableSneaking(true);
  }
  SetShown("FlyImage", !isAway);  // no wings on the button while he steers a quadcopter
  SetShown("JumpButton", !_flying);
  SetShown("Fly", _flying);
  CheckSneak();
}

void ControlsPanel::CheckSneak() {
  const PlayerMob* body = _player ? _player->PlayerMob() : nullptr;
  const bool isCarried = body && body->Vehicle();
  // With the stick a tap on its handle does the same, so the button is left out there.
  SetShown("Sneak", !_joystick && !_flying && !isCarried);
  const bool isSneaking = body && body->IsSneaking();
  SetShown("Sneak/On", isSneaking);
  SetShown("StickHandle/On", isSneaking);
}

}  // namespace Qel::Quarvo
