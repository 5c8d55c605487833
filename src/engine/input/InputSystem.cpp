/*
 * Turns the raw events of the window into named actions, fingers and pointer movement that the
 * game asks for frame by frame. OnEvent decides whether an event is heard now or in the next
 * frame; Hear then hands it to the code for its device, which changes the held buttons and axes,
 * and UpdateValues works out all actions anew from those. BeginFrame lets in what was put off, and
 * EndFrame clears the edges, so these last until the end of the frame. The functions in Input and
 * Mouse reach the one State through `current`, and throw when no InputSystem exists.
 */
#include "engine/input/InputSystem.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <pugixml.hpp>
#include <stdexcept>
#include <utility>
#include <vector>

#include "engine/assets/Resources.h"
#include "engine/base/Geometry.h"
#include "engine/base/Log.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/input/Bindings.h"
#include "engine/input/Clicks.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/input/PressMoment.h"
#include "engine/input/Rest.h"
#include "engine/input/TouchHub.h"
#include "engine/input/Typing.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"

namespace Qel::Engine {
namespace {

constexpr float STICK_DEAD_ZONE = 0.2f;
constexpr float PRESSED_FROM = 0.5f, RELEASED_BELOW = 0.4f;  // hysteresis: a trembling trigger counts as one press
// Lets a wheel zoom like two fingers: a notch counts as a pinch by 40 pixels.
constexpr float PIXELS_PER_NOTCH = 40;
constexpr float MOUSE_RESTS = 4;       // pixels that it may move before it drags
constexpr float FINGER_RESTS = 0.06f;  // inch that a pressing finger may move before it drags
// Sizes of the state arrays. Events with higher codes are dropped before they index anything; Read
// does not check, so the name tables in Bindings.cpp must fit in here.
constexpr int MOUSE_BUTTONS = 8, PAD_BUTTONS = 16, PAD_AXES = 8;

using Source = Binding::Source;

// An action lives on at its index for as long as the State does, since ActionId is that index.
struct ActionState {
  std::string Name;
  std::vector<Binding> Bindings;
  float Value = 0;
  bool IsDown = false, WentDown = false, WentUp = false, WentDownTwice = false;
  int Presses = 0;           // in this frame
  bool IsSwallowed = false;  // ignored until it is let go and pressed again
  // Read from the file by ResetBindings; a press of such an action sets HasMetAim.
  bool MeetsAim = false;     // what comes after its press waits for the next frame
  // -1: there is no earlier press that the next one could make a double press with.
  double LastDown = -1;
};

// A touch on the screen, or the left mouse button while the pointer is free: both give the same
// events.
struct Finger {
  int64_t Id;  // of the device; -1 = the mouse
  // What listeners get in place of Id: the lowest number that was free when the finger went down.
  int Number;
  Vec2 Start, Position;
  double Since;
  // HasMoved is about the time since the last BeginFrame, IsDragging about the whole touch.
  bool IsDragging = false, HasMoved = false;
};

}  // namespace

struct InputSystem::State {
  State(FrameLoop& frames, IWindow* window);

  void OnEvent(const RawEvent& event);
  void HearInOrder(const RawEvent& event);
  void HearDue();
  void Hear(const RawEvent& event);
  void OnKey(const RawEvent& event);
  void TakeWaitingKeys();
  void OnPointer(const RawEvent& event);
  int CountNotches(float turned);
  void Touch(int64_t id, Vec2 position);
  void MoveTouch(int64_t id, Vec2 position);
  void LiftTouch(int64_t id, Vec2 position);
  void BeginFrame();
  void EndFrame();
  void ReleaseAll();
  void SwallowHeld();
  void UseDevice(InputDevice device);

  void Press(Source from, uint16_t code);
  void Release(Source from, uint16_t code);
  void UpdateValues();
  float Read(const Binding& binding) const;
  ActionState& At(ActionId id) { return Actions.at(static_cast<size_t>(id)); }

  IWindow* Window;
  Subscription WindowEvents, FrameBegin, FrameEnd;

  std::vector<ActionState> Actions;
  // Set only while the pointer is captured; with a free pointer the left button is a finger, and
  // the right one raises events of its own.
  std::bitset<MOUSE_BUTTONS> Buttons;
  std::bitset<PAD_BUTTONS> PadButtons;
  std::array<float, PAD_AXES> PadAxes{};
  // Hears events at once, even those that the actions hear a frame later.
  HeldKeys Held;
  std::vector<RawEvent> Later, Due;  // came after a press that meets the aim: in this frame, and in the one before
  bool HasMetAim = false;            // such a press has been heard in this frame
  Typing Keys;
  KeyCaps Caps;
  Clicks PointerClicks;

  TouchHub Touches;
  std::vector<Finger> Fingers;
  Vec2 PointerPosition{0}, PointerDelta{0};
  bool IsCaptured = false, HasFocus = true;
  float PartOfNotch = 0;  // that the wheel has turned since the last whole one
  double LastTurned = -1;
  InputDevice Device = InputDevice::Keyboard;
};

namespace {

// Owned by the InputSystem, which sets this when it is made and clears it when it goes.
InputSystem::State* current = nullptr;

InputSystem::State& Current() {
  if (!current) throw std::logic_error("There is no input: nobody has made an InputSystem");
  return *current;
}

}  // namespace

// Without a window no events arrive, but the frame hooks still run.
InputSystem::State::State(FrameLoop& frames, IWindow* window)
    : Window(window),
      FrameBegin(frames.AddHook(Step::Events, Delegate<>::Bind<&State::BeginFrame>(this))),
      FrameEnd(frames.AddHook(Step::Sweep, Delegate<>::Bind<&State::EndFrame>(this))),
      Keys(window) {
  if (Window) WindowEvents = Window->Received.Subscribe([this](const RawEvent& event) { OnEvent(event); });
}

// A slow device hears in one frame that he has clicked, and then turned or taken another thing. The click would meet
// what he aims at by then: so the rest waits for the next frame, and never longer.
void InputSystem::State::OnEvent(const RawEvent& event) {
  Held.Hear(event);
  // What is left from the frame before comes first, or this event would overtake it.
  HearDue();
  const bool isEnd = event.What == RawEvent::Kind::FocusLost || event.What == RawEvent::Kind::Minimized;
  if (isEnd) {
    // Nothing may wait beyond the loss of focus: a press heard after it would stay down, since its
    // release goes elsewhere.
    Due = std::exchange(Later, {});
    HearDue();
  } else if ((HasMetAim && IsCaptured) || !Later.empty()) {
    // Once one event waits, all later ones must too, even if the pointer has been freed meanwhile;
    // else a release could be heard before its press.
    return Later.push_back(event);
  }
  HearInOrder(event);
}

// Typing may hold an event back; it then comes through TakeWaitingKeys.
void InputSystem::State::HearInOrder(const RawEvent& event) {
  if (!Keys.KeepsWaiting(event)) Hear(event);
}

void InputSystem::State::HearDue() {
  // Goes past the test in OnEvent, so an event is put off by one frame at most. The list is
  // emptied first: a handler that leads back here does not hear it twice.
  for (const RawEvent& event : std::exchange(Due, {})) HearInOrder(event);
}

void InputSystem::State::Hear(const RawEvent& event) {
  using Kind = RawEvent::Kind;
  switch (event.What) {
    case Kind::KeyDown:
    case Kind::KeyUp:
      return OnKey(event);
    case Kind::Text:
      return Keys.OnText(event.Text);
    case Kind::Composing:
      return Keys.OnComposing(event.Text);
    case Kind::Keymap:
      // The device is the same, but labels of keys that listeners show may be out of date.
      if (Caps.Learn(event.Text)) Input::DeviceChanged.Raise(Device);
      return;
    case Kind::PointerMove:
    case Kind::PointerDown:
    case Kind::PointerUp:
    case Kind::Wheel:
      return OnPointer(event);
    case Kind::TouchDown:
      UseDevice(InputDevice::Touch);
      return Touch(event.Id, event.Position);
    case Kind::TouchMove:
      return MoveTouch(event.Id, event.Position);
    case Kind::TouchUp:
      return LiftTouch(event.Id, event.Position);
    case Kind::PadConnected:
      return Input::PadConnected.Raise(true);
    case Kind::PadGone:
      // No PadUp will come any more, so whatever was held is let go here, before listeners hear
      // that the pad is gone.
      for (uint16_t i = 0; i < PAD_BUTTONS; ++i) Release(Source::PadButton, i);
      PadAxes = {};
      UpdateValues();
      return Input::PadConnected.Raise(false);
    case Kind::PadDown:
      UseDevice(InputDevice::Pad);
      if (event.Code < PAD_BUTTONS) Press(Source::PadButton, event.Code);
      // In play B is left to the bindings; Start goes back in either case.
      if (event.Code == uint16_t(PadButton::Start) || (event.Code == uint16_t(PadButton::B) && !IsCaptured))
        Input::BackPressed.Raise();
      return;
    case Kind::PadUp:
      if (event.Code < PAD_BUTTONS) Release(Source::PadButton, event.Code);
      return;
    case Kind::PadMove:
      if (event.Code >= PAD_AXES) return;
      // A stick that drifts a little must not take over from the keyboard. At 0.3 it moves its
      // actions, but the active device stays.
      if (std::fabs(event.Value) > PRESSED_FROM) UseDevice(InputDevice::Pad);
      PadAxes[event.Code] = event.Value;
      return UpdateValues();
    case Kind::FocusLost:
    case Kind::Minimized:
      HasFocus = false;
      // Before ReleaseAll, so that keys which still wait are let go with the others.
      TakeWaitingKeys();
      // IsCaptured itself stays true: by it FocusGained knows that the pointer is to be captured
      // again.
      if (IsCaptured && Window) Window->CapturePointer(false);
      if (ITextTarget* target = Keys.Target()) target->KeepComposed();
      return ReleaseAll();
    case Kind::FocusGained:
      HasFocus = true;
      if (IsCaptured && Window) Window->CapturePointer(true);
      return;
    default:
      return;
  }
}

void InputSystem::State::TakeWaitingKeys() {
  // Calls Hear and not HearInOrder, which would ask Typing again whether to hold them back.
  Keys.TakeWaiting([this](const RawEvent& event) { Hear(event); });
}

void InputSystem::State::OnKey(const RawEvent& event) {
  if (event.Code >= Typing::KEYS) return;
  if (event.What == RawEvent::Kind::KeyUp) {
    Keys.Release(event.Code);
    return UpdateValues();
  }
  // Phones have a key that goes back, and keys on their screen while a finger has opened a field.
  const bool isOfPhone = event.Key() == Key::SystemBack || (Keys.Target() && Device == InputDevice::Touch);
  if (!isOfPhone) UseDevice(InputDevice::Keyboard);
  // Where Typing answers false the press ends here: no action is updated, and BackPressed is not
  // raised.
  if (!Keys.Press(event)) return;
  UpdateValues();
  // Comes after the update, so that listeners find the actions as they are with this key down.
  if (event.Key() == Key::Escape || event.Key() == Key::SystemBack) Input::BackPressed.Raise();
}

void InputSystem::State::OnPointer(const RawEvent& event) {
  using Kind = RawEvent::Kind;
  if (IsCaptured && !HasFocus) return;  // the desktop has the pointer back
  if (event.What == Kind::PointerMove) {
    // Adds up over the frame, as several moves may come in one; EndFrame sets it back to zero.
    PointerDelta += event.Delta;
    PointerClicks.Move(event.Delta);
    PointerPosition = event.Position;
    // While the left button is up there is no finger -1, and this does nothing.
    if (!IsCaptured) MoveTouch(-1, event.Position);
    return;
  }
  // Below the moves on purpose: only buttons and the wheel make mouse and keyboard the active
  // device.
  UseDevice(InputDevice::Keyboard);
  if (event.What == Kind::Wheel) {
    if (IsCaptured) {
      const uint16_t direction = event.Delta.y > 0 ? 0 : 1;
      // One press for each notch, so that a fast turn counts in Presses.
      for (int notches = CountNotches(event.Delta.y); notches > 0; --notches) Press(Source::Wheel, direction);
      return;
    }
    bool isTaken = false;
    Input::Scrolled.Raise(PointerPosition, event.Delta, isTaken);
    // Zooms only if no listener of Scrolled has set isTaken.
    if (!isTaken && event.Delta.y != 0) Touches.Pinch.Raise(event.Delta.y * PIXELS_PER_NOTCH);
    return;
  }
  if (event.Code >= MOUSE_BUTTONS) return;
  const bool isDown = event.What == Kind::PointerDown;
  // Clicks is told of releases in either mode, because it measures time from them.
  if (!isDown) PointerClicks.Release(event.Code);
  // A click that comes too early stops here. In play it may still count later, when BeginFrame
  // finds that it has been held on.
  if (isDown && !PointerClicks.Press(event.Code, IsCaptured)) return;
  if (!IsCaptured && event.Code == 0) {
    PointerPosition = event.Position;
    return isDown ? Touch(-1, event.Position) : LiftTouch(-1, event.Position);
  }
  if (!IsCaptured && event.Code == 2) isDown ? Input::PressedAside.Raise(event.Position) : Input::ReleasedAside.Raise();
  // With a free pointer a press is never an action, but a release goes on and clears its bit.
  if (!IsCaptured && isDown) return;
  // Before the calls below: they work out the actions from Buttons, and write only the pad's bits
  // themselves.
  Buttons[event.Code] = isDown;
  isDown ? Press(Source::Mouse, event.Code) : Release(Source::Mouse, event.Code);
}

// How many notches are full by now. Touchpads and smooth wheels tell small parts of one, which add up.
int InputSystem::State::CountNotches(float turned) {
  constexpr double BELONGS_TOGETHER = 0.5;  // s between two parts of a notch, at most
  // Ten parts of 0.1 may add up to a little less than 1, and must still make a notch.
  constexpr float ROUNDING = 0.01f;
  if (turned == 0) return 0;
  // A pause or a turn the other way drops the part that was left over.
  const bool goesOn = Time::Real() - LastTurned <= BELONGS_TOGETHER && (turned > 0) == (PartOfNotch > 0);
  PartOfNotch = (goesOn ? PartOfNotch : 0) + turned;
  LastTurned = Time::Real();
  const float whole = std::floor(std::fabs(PartOfNotch) + ROUNDING);
  // The sign is kept: after 0.7 and 0.6 one notch is counted and 0.3 stays; after -0.7 and -0.6 it
  // is -0.3.
  PartOfNotch -= std::copysign(whole, PartOfNotch);
  return int(whole);
}

void InputSystem::State::Touch(int64_t id, Vec2 position) {
  // A second press without a release in between keeps the finger as it is.
  if (std::any_of(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Id == id; })) return;
  // With fingers 0 and 2 down the next one is 1, so numbers stay small and are used again.
  int number = 0;
  while (std::any_of(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Number == number; })) ++number;
  // A finger that has just gone down has not rested yet.
  Fingers.push_back({id, number, position, position, Time::Now(), false, true});
  Touches.Down.Raise(number, position);
}

void InputSystem::State::MoveTouch(int64_t id, Vec2 position) {
  auto finger = std::find_if(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Id == id; });
  // Also the way out for a mouse that moves with no button down.
  if (finger == Fingers.end() || finger->Position == position) return;
  if (Fingers.size() == 2) {
    Vec2 other = Fingers[finger == Fingers.begin() ? 1 : 0].Position;
    // Needs the old position, so it stands before the assignment below. From 100 to 110 pixels
    // apart gives 10; a negative change means that the fingers close.
    float change = std::sqrt(SquaredLength(position - other)) - std::sqrt(SquaredLength(finger->Position - other));
    if (change != 0) Touches.Pinch.Raise(change);
  }
  // The drag events are raised from copies, since a listener may remove the finger, for instance
  // through Mouse::LetGo.
  int number = finger->Number;
  Vec2 start = finger->Start, delta = position - finger->Position;
  const bool isMouse = id == -1;
  const float density = Window ? Window->PixelsPerInch() : 96;
  // On a screen of 400 pixels per inch a finger may roll 24 pixels. The lower bound keeps coarse
  // screens from asking for less than the mouse does.
  const float rests = isMouse ? MOUSE_RESTS : std::max(MOUSE_RESTS, density * FINGER_RESTS);
  const bool begins = !finger->IsDragging && SquaredLength(position - start) > rests * rests;
  finger->Position = position;
  // Movement within the threshold counts as rest, so Stationary still comes for a trembling
  // finger. Once begun, a drag lasts until the finger is lifted.
  finger->HasMoved = finger->IsDragging = finger->IsDragging || begins;
  if (!finger->IsDragging) return;
  if (begins) Touches.DragBegin.Raise(number, position, start);
  // The view would jump by all that a finger has rolled before.
  Touches.DragMove.Raise(number, position, begins && isMouse ? position - start : delta);
}

void InputSystem::State::LiftTouch(int64_t id, Vec2 position) {
  auto at = std::find_if(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Id == id; });
  // Callers need not know whether the finger is down: Mouse::LetGo and Mouse::Capture just ask.
  if (at == Fingers.end()) return;
  Finger finger = *at;
  // Removed before the events, so that a listener which lifts it again finds nothing and Up comes
  // once.
  Fingers.erase(at);
  Touches.Up.Raise(finger.Number, position, static_cast<float>(Time::Now() - finger.Since));
  if (finger.IsDragging) Touches.DragEnd.Raise(finger.Number, position);
}

void InputSystem::State::BeginFrame() {
  // Older events first, then keys that Typing held back, then keys and clicks that count only
  // because they are still held.
  HearDue();
  TakeWaitingKeys();
  if (Keys.TakePutOff()) UpdateValues();
  for (const uint16_t button : PointerClicks.TakePutOff()) {
    // Clicks refused this press when it came, so its bit was never set; the action goes down now.
    Buttons[button] = true;
    UpdateValues();
  }
  // Listeners may change Fingers, so the resting ones are copied before the first of them is
  // called.
  std::vector<Finger> resting;
  for (Finger& finger : Fingers) {
    if (!finger.HasMoved) resting.push_back(finger);
    finger.HasMoved = false;
  }
  for (const Finger& finger : resting)
    Touches.Stationary.Raise(finger.Number, finger.Position, static_cast<float>(Time::Now() - finger.Since));
}

void InputSystem::State::EndFrame() {
  Keys.EndFrame();
  Held.EndFrame();
  // What came after an aimed press is due in the next BeginFrame, or with the next event if that
  // comes sooner.
  Due = std::exchange(Later, {});
  HasMetAim = false;
  PointerDelta = Vec2(0);
  for (ActionState& action : Actions) {
    // IsDown and Value stay, as they describe what is held and not what has happened.
    action.WentDown = action.WentUp = action.WentDownTwice = false;
    action.Presses = 0;
  }
}

void InputSystem::State::ReleaseAll() {
  Keys.ReleaseAll();
  PointerClicks.ReleaseAll();
  Buttons.reset();
  PadButtons.reset();
  PadAxes = {};
  // With all states cleared this gives each action that was down its WentUp.
  UpdateValues();
  // Tells listeners of Up and DragEnd that the fingers were not lifted by the player.
  Touches.IsTakenAway = true;
  while (!Fingers.empty()) LiftTouch(Fingers.back().Id, Fingers.back().Position);
  Touches.IsTakenAway = false;
}

void InputSystem::State::SwallowHeld() {
  for (ActionState& action : Actions) {
    // Must read WentDown before it is cleared below. An action held since an earlier frame is not
    // swallowed, and goes on.
    action.IsSwallowed = (action.IsDown && action.WentDown) || action.IsSwallowed;
    action.WentDown = action.WentDownTwice = false;
    action.Presses = 0;
  }
  // Swallowed actions now read as not held, and so report WentUp in this frame.
  UpdateValues();
}

void InputSystem::State::UseDevice(InputDevice device) {
  if (Device == device) return;
  Device = device;
  Input::DeviceChanged.Raise(device);
}

float InputSystem::State::Read(const Binding& binding) const {
  switch (binding.From) {
    case Source::Key:
      // Not the same as being down: a key that is used for typing is none of the game's.
      return Keys.IsForGame(binding.Code);
    case Source::Mouse:
      return Buttons[binding.Code];
    case Source::Wheel:
      return 0;  // a wheel only gives presses, and is never held
    case Source::PadButton:
      return PadButtons[binding.Code];
    case Source::PadAxis: {
      float value = PadAxes[binding.Code], size = std::fabs(value);
      if (size < STICK_DEAD_ZONE) return 0;
      // Stretches the rest of the way over 0..1, so that the value does not jump at the edge: 0.6
      // gives 0.5, and 1 gives 1.
      return std::copysign((size - STICK_DEAD_ZONE) / (1 - STICK_DEAD_ZONE), value);
    }
  }
  return 0;
}

// Edges are set here and not cleared, so a key that goes down and up within one frame shows both
// WentDown and WentUp.
void InputSystem::State::UpdateValues() {
  for (ActionState& action : Actions) {
    float sum = 0;
    bool isHeld = false;
    // A trigger at 0.45 stays down if it was, but does not go down. Swallowed actions use the
    // lower bound too, or trembling would end the swallowing.
    const float pressed = action.IsDown || action.IsSwallowed ? RELEASED_BELOW : PRESSED_FROM;
    for (const Binding& binding : action.Bindings) {
      float value = Read(binding);
      sum += binding.IsBackwards ? -value : value;
      // Takes the raw axis, without the dead zone's stretching, and either direction. With "-A D"
      // and both keys held the sum is 0, yet the action is down.
      isHeld = isHeld || (binding.From == Source::PadAxis ? std::fabs(PadAxes[binding.Code]) >= pressed : value > 0);
    }
    // Ends when none of the bindings is held any more; the next press then counts.
    action.IsSwallowed = action.IsSwallowed && isHeld;
    if (action.IsSwallowed) sum = 0, isHeld = false;
    action.Value = std::clamp(sum, -1.0f, 1.0f);
    // A second key of the same action adds no press while the first is held.
    if (isHeld && !action.IsDown) {
      action.WentDown = true;
      ++action.Presses;
      // From here on OnEvent puts off what follows while the pointer is captured.
      HasMetAim = HasMetAim || action.MeetsAim;
      action.WentDownTwice = Time::Now() - action.LastDown <= DOUBLE_PRESS && action.LastDown >= 0;
      // Forgets a press that was the second of a pair: of three quick ones the third starts a new
      // pair and is no double press.
      action.LastDown = action.WentDownTwice ? -1 : Time::Now();
    }
    if (!isHeld && action.IsDown) action.WentUp = true;
    action.IsDown = isHeld;
  }
}

// Mouse buttons must be set in Buttons by the caller beforehand; only the pad's are set here.
void InputSystem::State::Press(Source from, uint16_t code) {
  if (from == Source::PadButton) PadButtons[code] = true;
  if (from == Source::Wheel) {
    for (ActionState& action : Actions)
      for (const Binding& binding : action.Bindings)
        if (binding.From == from && binding.Code == code) {
          // Both edges at once, since no release will follow; IsDown and Value are untouched.
          action.WentDown = action.WentUp = true;
          ++action.Presses;
        }
    return;
  }
  UpdateValues();
}

void InputSystem::State::Release(Source from, uint16_t code) {
  if (from == Source::PadButton) PadButtons[code] = false;
  if (from != Source::Wheel) UpdateValues();
}

InputSystem::InputSystem(FrameLoop& frames, IWindow* window) {
  if (current) throw std::logic_error("There is an InputSystem already");
  _state = std::make_unique<State>(frames, window);
  // Before ResetBindings, which reaches the state through Current().
  current = _state.get();
  Input::ResetBindings();
}

InputSystem::~InputSystem() {
  // While `current` is still set, because Reset ends with Mouse::Capture, which needs it.
  Reset();
  current = nullptr;
}

// Drops listeners and all that is held, but keeps actions and their bindings, so that an ActionId
// stays valid.
void InputSystem::Reset() {
  State& state = *_state;
  TouchHub& touches = state.Touches;
  for (EventBase* event : std::initializer_list<EventBase*>{
           &touches.Down, &touches.Stationary, &touches.Up, &touches.DragBegin, &touches.DragMove, &touches.DragEnd,
           &touches.Pinch, &Input::BackPressed, &Input::Scrolled, &Input::PressedAside, &Input::ReleasedAside,
           &Input::PadConnected, &Input::DeviceChanged})
    event->Clear();
  // After the listeners are gone: none of them hears the lifted fingers.
  state.ReleaseAll();
  state.Held = {};
  state.Later.clear();
  // With Later empty this empties Due as well, and it wipes the WentUp that ReleaseAll has just
  // caused.
  state.EndFrame();
  state.Keys.Reset();
  Mouse::Capture(false);
}

namespace Mouse {

void Capture(bool on) {
  InputSystem::State& state = Current();
  if (state.IsCaptured == on) return;
  if (on) {  // lifts the finger that the left button stands for
    // Asked before the finger is lifted, as its presence is what tells that the left button is
    // down.
    state.PointerClicks.EnterPlay(std::ranges::count(state.Fingers, -1, &Finger::Id) > 0);
    state.LiftTouch(-1, state.PointerPosition);
  } else {
    // With a free pointer the release of the left button goes to a finger, and would never clear
    // its bit.
    state.Buttons.reset();
    state.PointerClicks.ReleaseAll();
    state.UpdateValues();
  }
  state.IsCaptured = on;
  // What the mouse moved before the switch must not turn the view.
  state.PointerDelta = Vec2(0);
  // Without focus the window is not asked; FocusGained does that later from IsCaptured.
  if (state.Window && state.HasFocus) state.Window->CapturePointer(on);
}

bool IsCaptured() { return Current().IsCaptured; }
bool ClicksOn() {
  const std::optional<uint16_t> button = Current().PointerClicks.GoingOn();
  // Only while the button is still held, not merely pressed last.
  return button && Current().Buttons[*button];
}
void LetGo() { Current().LiftTouch(-1, Current().PointerPosition); }
void EndPause() { Current().PointerClicks.EndPause(); }
Vec2 Delta() { return Current().PointerDelta; }
Vec2 Position() {
  PixelSize size = Screen::Size();
  // A captured pointer has no place of its own, so the middle of the screen stands for it.
  return Current().IsCaptured ? Vec2(size.Width / 2, size.Height / 2) : Current().PointerPosition;
}

}  // namespace Mouse

namespace Input {

Event<> BackPressed;
Event<Vec2, Vec2, bool&> Scrolled;
Event<Vec2> PressedAside;
Event<> ReleasedAside;
Event<bool> PadConnected;
Event<InputDevice> DeviceChanged;

// A name that is not known yet makes a new action without bindings, so code may ask before the
// file is read. The list can move when it grows: keep the id, not a reference to the state.
ActionId Action(std::string_view name) {
  auto& all = Current().Actions;
  auto found = std::find_if(all.begin(), all.end(), [&](const ActionState& a) { return a.Name == name; });
  if (found == all.end()) {
    found = all.emplace(all.end());
    found->Name = name;
  }
  return ActionId(found - all.begin());
}

bool IsDown(ActionId action) { return Current().At(action).IsDown; }
bool WentDown(ActionId action) { return Current().At(action).WentDown; }
int Presses(ActionId action) { return Current().At(action).Presses; }
bool WentDownTwice(ActionId action) { return Current().At(action).WentDownTwice; }
bool WentUp(ActionId action) { return Current().At(action).WentUp; }
float Value(ActionId action) { return Current().At(action).Value; }

std::string Bindings(ActionId action) {
  std::string text;
  for (const Binding& binding : Current().At(action).Bindings) text += (text.empty() ? "" : " ") + binding.Text;
  return text;
}

void SetBindings(ActionId action, std::string_view bindings) {
  // Parsing throws before the assignment, so after a wrong word the old bindings still hold.
  Current().At(action).Bindings = ParseBindings(bindings);
  // A key that is already held counts for its new action at once.
  Current().UpdateValues();
}

void ResetBindings() {
  std::vector<std::byte> file = Resources::ReadFile("Input/Default.xml");
  pugi::xml_document document;
  if (!document.load_buffer(file.data(), file.size())) {
    Log::Warning("Input/Default.xml is missing or broken: keys do nothing");
    return;
  }
  // The try stands inside the loop: a wrong entry is logged, and the others are still read.
  // Actions that the file does not name keep what they have.
  for (pugi::xml_node node : document.document_element().children("Action")) try {
      const ActionId action = Action(node.attribute("name").value());
      SetBindings(action, node.attribute("bindings").value());
      // False if the attribute is missing.
      Current().At(action).MeetsAim = node.attribute("meetsAim").as_bool();
    } catch (const std::invalid_argument& e) {
      Log::Error(std::string("Input/Default.xml: ") + e.what());
    }
}

char32_t LetterOn(Key key) { return Current().Caps.LetterOn(key); }
std::string KeyCap(std::string_view key) { return Current().Caps.CapOf(key); }

bool IsKeyDown(Key key) { return Current().Keys.IsDown(uint16_t(key)); }
bool WentKeyDown(Key key) { return Current().Keys.WentDown(uint16_t(key)); }
bool EnterPressed() { return WentKeyDown(Key::Return) || WentKeyDown(Key::PadEnter); }
bool IsShiftDown() { return IsKeyDown(Key::LeftShift) || IsKeyDown(Key::RightShift); }
bool IsCtrlDown() { return IsKeyDown(Key::LeftCtrl) || IsKeyDown(Key::RightCtrl); }
bool IsPressing() { return Current().Held.IsAny(); }

TouchHub& Touches() { return Current().Touches; }
InputDevice ActiveDevice() { return Current().Device; }

void SetTextTarget(ITextTarget* target) {
  // Keys may pass between typing and the game here, so the actions are worked out anew.
  if (Current().Keys.SetTarget(target)) Current().UpdateValues();
}
ITextTarget* TextTarget() { return Current().Keys.Target(); }
void HearLooseText(bool on) { Current().Keys.HearLooseText(on); }
const std::string& LooseText() { return Current().Keys.LooseText(); }
void PlaceTextInput(const Rect& caret) {
  if (Current().Window) Current().Window->PlaceTextInput(caret);
}
void DropComposed(std::string text) { Current().Keys.DropComposed(std::move(text)); }
void ResetInputMethod() {
  if (!Current().Window) return;
  // Switching text input off and on again makes the input method drop what it was composing.
  Current().Window->SetTextInput(false);
  Current().Window->SetTextInput(true);
}
void InterruptTyping() {
  if (Current().Keys.Interrupt()) Current().UpdateValues();
}

void SwallowHeld() { Current().SwallowHeld(); }
void ReleaseAll() { Current().ReleaseAll(); }

}  // namespace Input
}  // namespace Qel::Engine
