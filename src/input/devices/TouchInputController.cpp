/*
 * Turns finger events and on-screen buttons into calls on the controlled target. Events from the
 * touch hub hand out two roles, the dig finger and the look finger, and one finger may hold both.
 * Update then acts on those roles once per call: it moves by the buttons, shows the cursor and
 * digs, while turning and building happen directly in the finger handlers. Update also stores the
 * target that the handlers use and Release clears it, so between the two the handlers reach a
 * target, and otherwise they leave it alone.
 */
#include "input/devices/TouchInputController.h"

#include <algorithm>
#include <utility>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/PressMoment.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Device.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Ui.h"
#include "input/devices/CompositeInputController.h"
#include "input/devices/FingerTimes.h"
#include "shell/ports/IControllable.h"

namespace Qel::Quarvo {

using Engine::Vec2;

namespace {

constexpr float EDGE = 3 / 25.4f;  // inch along the sides of the glass in which fingers only turn the view
// Compared with the dot product of two look directions, so a smaller product means a wider turn.
// This holds only for vectors of length 1.
constexpr float LOOKS = 0.996f;    // cosine of 5 degrees: whoever turns farther before he digs only looks around
// Two thresholds, so that a thumb that wavers does not switch running on and off: 0.96 starts the
// wait, a run goes on at 0.6, and it ends at 0.4.
constexpr float STICK_RUNS = 0.95f, STICK_WALKS = 0.5f;
constexpr double STICK_TIME = 0.5;  // s at its end until it runs

// The ball of the hand that holds a phone rests there.
bool IsAtEdge(Vec2 point) {
  const Engine::PixelSize size = Engine::Screen::Size();
  // 3 / 25.4 inch is 3 mm: at 254 pixels per inch the border is 30 pixels wide.
  const float edge = EDGE * Engine::Device::Info().PixelsPerInch;
  const bool isInside =
      point.x > edge && point.y > edge && point.x < float(size.Width) - edge && point.y < float(size.Height) - edge;
  // The border counts only while touch is the active device.
  return !isInside && Engine::Input::ActiveDevice() == Engine::InputDevice::Touch;
}

// A button that hides while it is pressed has still taken the finger.
bool IsOnScreen(int finger, Vec2 start) { return Engine::Ui::HasPressed(finger) || Engine::Ui::IsOver(start); }

Vec2 Middle() {
  const Engine::PixelSize size = Engine::Screen::Size();
  return Vec2(size.Width, size.Height) * 0.5f;
}

}  // namespace

TouchInputController::TouchInputController(CompositeInputController& owner) : _owner(owner) {
  Engine::TouchHub& hub = Engine::Input::Touches();
  using Self = TouchInputController;
  _subscriptions.Add<&Self::OnFingerDown>(hub.Down, this);
  _subscriptions.Add<&Self::OnFingerStationary>(hub.Stationary, this);
  _subscriptions.Add<&Self::OnFingerDragBegin>(hub.DragBegin, this);
  _subscriptions.Add<&Self::OnFingerDragMove>(hub.DragMove, this);
  _subscriptions.Add<&Self::OnFingerUp>(hub.Up, this);
}

TouchInputController::~TouchInputController() = default;

// A finger that only turns the view does not count here: the answer is then the middle, though
// Update shows the cursor at that finger.
Vec2 TouchInputController::PointerPosition() const { return _dig.Finger != NONE ? _dig.Point : Middle(); }

// --- Fingers

void TouchInputController::OnFingerDown(int finger, Vec2 point) {
  // A finger refused at the edge, or because another one digs, can still turn the view:
  // OnFingerDragBegin does not ask about either.
  if (!_owner.Acts() || IsOnScreen(finger, point) || _dig.Finger != NONE || IsAtEdge(point)) return;
  _dig = {finger, point};
  _isDigging = _hasTurned = _hasActed = false;
  // Kept so that OnFingerDragMove can tell how far the view has turned since the press.
  _looked = _owner.Look();
  _isTooEarly = Engine::Ui::IsTooEarly(finger);
  _held = 0;
}

void TouchInputController::OnFingerStationary(int finger, Vec2 point, float held) {
  // A finger that already turns the view cannot start a dig by resting. A dig that began before
  // the drag goes on, within the limit set in OnFingerDragMove.
  if (finger != _dig.Finger || finger == _look.Finger || held < FingerTimes::HOLD) return;
  _dig.Point = point;
  _isDigging = true;
}

void TouchInputController::OnFingerDragBegin(int finger, Vec2 point, Vec2 start) {
  // It is the start that is checked, not the present point, so a drag that began on a button does
  // not turn the view.
  if (_look.Finger == NONE && _owner.Acts() && !IsOnScreen(finger, start)) _look = {finger, point};
  // Some begin to look around slowly. They have as long again, before it digs or throws, as if they had only rested.
  if (finger == _dig.Finger && !_hasActed) _held = std::min(_held, FingerTimes::HOLD);
}

void TouchInputController::OnFingerDragMove(int finger, Vec2 point, Vec2 delta) {
  // Stands before the return, so that the dig point also follows its finger while another finger
  // has the view.
  if (finger == _dig.Finger) _dig.Point = point;
  if (finger != _look.Finger || !_target) return;
  _look.Point = point;
  _target->Look(delta);
  // With both roles, the finger loses its dig only if it turns past LOOKS before anything came of
  // the press. Once OnDigBlock has returned true, it goes on digging while the view turns.
  if (finger == _dig.Finger) {
    _hasTurned = true;
    // Many rest for a moment before they look around.
    if (!_hasActed && glm::dot(_owner.Look(), _looked) < LOOKS) _isDigging = false;
  }
  _owner.FingerDragMoveEvent.Raise(finger, point, delta);
}

void TouchInputController::OnFingerUp(int finger, Vec2 point, float held) {
  const bool isDig = finger == _dig.Finger;
  if (finger == _look.Finger) _look = {};
  if (!isDig) return;
  // A touch that was taken away, or that ends while the owner captures, builds nothing.
  const bool isLifted = !Engine::Input::Touches().IsTakenAway && !_owner.IsCapturing();
  // Worked out before the state below is cleared. A short tap passes if it neither turned the view
  // nor came too early; a finger that still digs passes in any case, and OnBuildBlock gets the
  // time it was held.
  const bool builds = isLifted && (_isDigging || (!_hasTurned && !_isTooEarly));
  _dig = {};
  _isDigging = _isDigging && !_owner.Acts();  // CompositeInputController ends the dig when a screen opens
  // The roles are already empty when the target is called, and the pointer goes up before a block
  // is built.
  if (_target) _target->OnPointerUp();
  if (builds && _target && _owner.Acts()) _target->OnBuildBlock(point, held);
}

void TouchInputController::Update(IControllable& target, bool showsCursor) {
  _target = &target;
  // Counted here and not taken from the hub, since OnFingerDragBegin may set it back to HOLD.
  if (_dig.Finger != NONE) _held += Engine::Time::Delta();
  UpdateButtons(target);
  const Vec2 point = _dig.Finger != NONE ? _dig.Point : _look.Finger != NONE ? _look.Point : Middle();
  if (showsCursor) target.OnShowCursor(point, _isDigging || _look.Finger != NONE);
  // The call stands to the left of ||. The other way round, a press that has acted once would skip
  // OnDigBlock and stop digging.
  if (_isDigging) _hasActed = target.OnDigBlock(point, _held) || _hasActed;
}

void TouchInputController::Release(IControllable* target) {
  // Read before the roles are cleared, or OnPointerUp would never be called.
  const bool hadRole = HasRole();
  _dig = _look = {};
  _isDigging = _hasTurned = false;
  // Only a run that was started here is ended. The target may be null; then just the state is
  // reset.
  if ((_isRunningByButton || _isRunningByStick) && target) target->EnableRun(false);
  _isRunningByButton = _isRunningByStick = false;
  _stickSince = -1;
  for (const auto& buttons : _buttons)
    if (buttons) buttons->ReleaseAll();
  if (target && hadRole) target->OnPointerUp();
  _target = nullptr;
}

void TouchInputController::SwallowHeld() {
  for (const auto& buttons : _buttons)
    if (buttons) buttons->SwallowHeld();
}

// --- Buttons

void TouchInputController::Subscribe(MoveControlButtonsBase& buttons) {
  // A second subscription of the same buttons would run each handler twice per event.
  if (std::ranges::count(_buttons, Engine::Ref<MoveControlButtonsBase>(&buttons))) return;
  _buttons.emplace_back(&buttons);
  using Self = TouchInputController;
  Core::Subscriptions& events = _buttonEvents[&buttons];
  events.Add<&Self::OnButton>(buttons.Changed, this);
  if (auto* player = dynamic_cast<MoveControlButtonsPlayer*>(&buttons)) {
    events.Add<&Self::OnJump>(player->JumpChanged, this);
    events.Add<&Self::OnSneak>(player->SneakClicked, this);
    events.Add<&Self::OnFlyButton>(player->FlyPressed, this);
  }
}

void TouchInputController::Unsubscribe(MoveControlButtonsBase& buttons) {
  // Entries whose buttons no longer exist go as well.
  std::erase_if(_buttons, [&](const auto& known) { return !known || known.Get() == &buttons; });
  _buttonEvents.erase(&buttons);
}

void TouchInputController::OnButton(MoveButton button, bool isDown) {
  if (!_target || !_owner.Acts()) return;
  if (button == MoveButton::Up || button == MoveButton::Down) {
    _target->MoveVertical(button == MoveButton::Up ? 1 : -1, isDown ? InputEventType::Down : InputEventType::Up);
  } else if (button == MoveButton::Forward) {
    const double now = Engine::Time::Now();
    // The second of two presses less than DOUBLE_PRESS apart starts the run, and letting go of it
    // ends the run. Only presses set _lastForward, so the time runs from press to press.
    if (isDown && now - _lastForward < Engine::DOUBLE_PRESS) {
      _target->EnableRun(true);
      _isRunningByButton = true;
    } else if (!isDown && std::exchange(_isRunningByButton, false)) {
      _target->EnableRun(false);
    }
    if (isDown) _lastForward = now;
  }
}

void TouchInputController::OnJump(bool isDown) {
  if (!_target) return;
  // A release gets through even when input does not act, so that a jump already begun still ends;
  // it is then cancelled.
  if (!isDown) return _owner.Acts() ? _target->JumpRelease() : _target->CancelJump();
  if (_owner.Acts()) _owner.PressJump(*_target, true);
}

void TouchInputController::OnSneak() {
  if (_target && _owner.Acts()) _target->EnableSneaking(!_target->IsSneaking());
}

void TouchInputController::OnFlyButton(bool isUp) {  // a second press of the same button ends flight
  if (!_target || !_owner.Acts()) return;
  const double now = Engine::Time::Now();
  // Each button has its own time, so Up followed quickly by Down does not end flight.
  if (now - std::exchange(_lastFlyButton[isUp], now) < Engine::DOUBLE_PRESS) _target->EnableFly(false);
}

void TouchInputController::UpdateButtons(IControllable& target) {
  for (size_t i = 0; i < _buttons.size(); ++i) {
    // The index and the copied reference stay usable if a call below changes _buttons through
    // Subscribe or Unsubscribe.
    const Engine::Ref<MoveControlButtonsBase> buttons = _buttons[i];
    if (!buttons) continue;
    Vec2 direction = buttons->Direction();
    if (const auto* player = dynamic_cast<const MoveControlButtonsPlayer*>(buttons.Get())) {
      const Vec2 stick = player->Stick();
      const float length = glm::length(stick);
      // A stick in use replaces the direction of the buttons. Its length is cut to 1: (0.9, 1.2)
      // has length 1.5 and becomes (0.6, 0.8).
      if (length > 0) direction = length > 1 ? stick / length : stick;
      const double now = Engine::Time::Now();
      // _stickSince is the moment at which the stick reached its end, or -1. Reached at 10 s, it
      // runs after 10.5 s; sneaking starts the wait again.
      if (length < (_isRunningByStick ? STICK_WALKS : STICK_RUNS) || target.IsSneaking())
        _stickSince = -1;
      else if (_stickSince < 0)
        _stickSince = now;
      const bool runs = _stickSince >= 0 && now - _stickSince > STICK_TIME;
      // Called when the stick's run begins or ends, and again if the target has stopped running
      // while the stick still asks for it. A run by the Forward button is left alone as long as
      // the stick asks for none.
      if (std::exchange(_isRunningByStick, runs) != runs || (runs && !target.IsRunning())) target.EnableRun(runs);
    }
    if (direction != Vec2(0)) target.Move(direction);
    if (buttons->IsDown(MoveButton::Up)) target.MoveVertical(1, InputEventType::Pressed);
    if (buttons->IsDown(MoveButton::Down)) target.MoveVertical(-1, InputEventType::Pressed);
  }
}

}  // namespace Qel::Quarvo
