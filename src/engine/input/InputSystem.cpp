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
#include "engine/base/Numbers.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/input/PressMoment.h"
#include "engine/input/Rest.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"

namespace Qel::Engine {
namespace {

constexpr double TYPES_ON = 1;  // s for which somebody who types does not notice that his field has gone
constexpr float STICK_DEAD_ZONE = 0.2f;
constexpr float PRESSED_FROM = 0.5f, RELEASED_BELOW = 0.4f;  // hysteresis: a trembling trigger counts as one press
constexpr float PIXELS_PER_NOTCH = 40;
constexpr float MOUSE_RESTS = 4;       // pixels that it may move before it drags
constexpr float MOUSE_AIMS = 60;       // pixels after which its next click has been aimed anew
constexpr double SERIES = 2;           // s for which clicks may go on after one that has led into play
constexpr float FINGER_RESTS = 0.06f;  // inch that a pressing finger may move before it drags
constexpr int MOUSE_BUTTONS = 8, PAD_BUTTONS = 16, PAD_AXES = 8;

enum class Source : uint8_t { Key, Mouse, Wheel, PadButton, PadAxis };

struct Binding {
  Source From;
  uint16_t Code;
  bool IsBackwards = false;  // for wheels and axes that are read as buttons: the other direction
  std::string Text;
};

struct ActionState {
  std::string Name;
  std::vector<Binding> Bindings;
  float Value = 0;
  bool IsDown = false, WentDown = false, WentUp = false, WentDownTwice = false;
  int Presses = 0;           // in this frame
  bool IsSwallowed = false;  // ignored until it is let go and pressed again
  double LastDown = -1;
};

struct Finger {
  int64_t Id;  // of the device; -1 = the mouse
  int Number;
  Vec2 Start, Position;
  double Since;
  bool IsDragging = false, HasMoved = false;
};

struct EarlyPress {
  Source From;
  uint16_t Code;
  PressMoment At;
};

constexpr std::pair<const char*, Key> KEY_NAMES[] = {{"Return", Key::Return},
                                                     {"Escape", Key::Escape},
                                                     {"Backspace", Key::Backspace},
                                                     {"Tab", Key::Tab},
                                                     {"Space", Key::Space},
                                                     {"Minus", Key::Minus},
                                                     {"Equals", Key::Equals},
                                                     {"LeftBracket", Key::LeftBracket},
                                                     {"RightBracket", Key::RightBracket},
                                                     {"Backslash", Key::Backslash},
                                                     {"Semicolon", Key::Semicolon},
                                                     {"Apostrophe", Key::Apostrophe},
                                                     {"Grave", Key::Grave},
                                                     {"Comma", Key::Comma},
                                                     {"Period", Key::Period},
                                                     {"Slash", Key::Slash},
                                                     {"CapsLock", Key::CapsLock},
                                                     {"PrintScreen", Key::PrintScreen},
                                                     {"Insert", Key::Insert},
                                                     {"Home", Key::Home},
                                                     {"PageUp", Key::PageUp},
                                                     {"Delete", Key::Delete},
                                                     {"End", Key::End},
                                                     {"PageDown", Key::PageDown},
                                                     {"Right", Key::Right},
                                                     {"Left", Key::Left},
                                                     {"Down", Key::Down},
                                                     {"Up", Key::Up},
                                                     {"PadDivide", Key::PadDivide},
                                                     {"PadMultiply", Key::PadMultiply},
                                                     {"PadMinus", Key::PadMinus},
                                                     {"PadPlus", Key::PadPlus},
                                                     {"PadEnter", Key::PadEnter},
                                                     {"PadPeriod", Key::PadPeriod},
                                                     {"Menu", Key::Menu},
                                                     {"LeftCtrl", Key::LeftCtrl},
                                                     {"LeftShift", Key::LeftShift},
                                                     {"LeftAlt", Key::LeftAlt},
                                                     {"RightCtrl", Key::RightCtrl},
                                                     {"RightShift", Key::RightShift},
                                                     {"RightAlt", Key::RightAlt},
                                                     {"SystemBack", Key::SystemBack}};

constexpr const char* PAD_BUTTON_NAMES[] = {
    "A",  "B",    "X",    "Y",    "Back", "Guide", "Start", "LeftStick", "RightStick", "LeftShoulder", "RightShoulder",
    "Up", "Down", "Left", "Right"};
constexpr const char* PAD_AXIS_NAMES[] = {"LeftX", "LeftY", "RightX", "RightY", "LeftTrigger", "RightTrigger"};

Key FindKey(std::string_view name) {
  if (name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z') return Key(int(Key::A) + name[0] - 'A');
  if (name.size() == 1 && name[0] >= '1' && name[0] <= '9') return Key(int(Key::Digit1) + name[0] - '1');
  if (name == "0") return Key::Digit0;
  if (name.size() >= 2 && name[0] == 'F')
    if (int number = ReadNumber<int>(name.substr(1)).value_or(0); number >= 1 && number <= 12)
      return Key(int(Key::F1) + number - 1);
  for (auto& [known, key] : KEY_NAMES)
    if (name == known) return key;
  return Key::None;
}

bool Types(Key key) {
  return key < Key::Return || (key >= Key::Space && key < Key::CapsLock) ||
         (key >= Key::PadDivide && key <= Key::NonUsBackslash && key != Key::PadEnter);
}

template <size_t N>
int FindName(const char* const (&names)[N], std::string_view name) {
  for (size_t i = 0; i < N; ++i)
    if (name == names[i]) return static_cast<int>(i);
  return -1;
}

Binding Parse(std::string_view word) {
  Binding binding{Source::Key, 0, word.starts_with('-') && word.size() > 1, std::string(word)};
  std::string_view name = word.substr(binding.IsBackwards ? 1 : 0);
  int code = -1;
  if (name.starts_with("mouse:")) {
    binding.From = Source::Mouse;
    constexpr const char* BUTTONS[] = {"left", "middle", "right"};
    code = FindName(BUTTONS, name.substr(6));
  } else if (name.starts_with("wheel:")) {
    binding.From = Source::Wheel;
    constexpr const char* DIRECTIONS[] = {"up", "down"};
    code = FindName(DIRECTIONS, name.substr(6));
  } else if (name.starts_with("pad:")) {
    binding.From = Source::PadButton;
    code = FindName(PAD_BUTTON_NAMES, name.substr(4));
    if (code < 0) {
      binding.From = Source::PadAxis;
      code = FindName(PAD_AXIS_NAMES, name.substr(4));
    }
  } else if (Key key = FindKey(name); key != Key::None) {
    code = static_cast<int>(key);
  }
  if (code < 0) throw std::invalid_argument("Nothing is called \"" + std::string(word) + "\"");
  binding.Code = static_cast<uint16_t>(code);
  return binding;
}

std::vector<Binding> ParseAll(std::string_view text) {
  std::vector<Binding> all;
  for (std::string_view word : Words(text)) all.push_back(Parse(word));
  return all;
}

}  // namespace

struct InputSystem::State {
  State(FrameLoop& frames, IWindow* window);

  void OnEvent(const RawEvent& event);
  bool IsEarly(const RawEvent& event) const;
  void TakeEarlyKeys();
  void OnKey(const RawEvent& event);
  void OnText(std::string_view typed);
  bool HearsText() const;
  void AskForText();
  void SetTextInput(bool on);
  void OnKeymap(std::string_view letters);
  void OnPointer(const RawEvent& event);
  int CountNotches(float turned);
  bool IsTooEarly(uint16_t button) const;
  bool IsInSeries(uint16_t button) const;
  bool IsPutOff(Source from, uint16_t code) const;
  void Forget(Source from, uint16_t code);
  void TakePutOff();
  bool RestsNow(uint16_t key) const;
  void InterruptTyping();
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
  std::bitset<512> Keys, KeysWentDown;
  std::bitset<MOUSE_BUTTONS> Buttons;
  std::bitset<PAD_BUTTONS> PadButtons;
  std::array<float, PAD_AXES> PadAxes{};
  HeldKeys Held;

  TouchHub Touches;
  std::vector<Finger> Fingers;
  Vec2 PointerPosition{0}, PointerDelta{0};
  bool IsCaptured = false, HasFocus = true;
  struct {
    uint16_t Button = 0;
    bool WasCaptured = false;  // the pointer, as it is in play
    PressMoment At;            // of its release, or of the press while it is down
    Vec2 Way{0};               // pixels that the mouse has moved since the press
  } LastClick;
  struct {
    double End = -1;      // real time
    PressMoment At;       // when one of its clicks was let go last
    bool GoesOn = false;  // with the last press
  } Series;               // of clicks after one that has led into play
  float PartOfNotch = 0;  // that the wheel has turned since the last whole one
  double LastTurned = -1;
  InputDevice Device = InputDevice::Keyboard;
  ITextTarget* Target = nullptr;
  bool HearsLooseText = false, HasTextInput = false;
  std::string LooseText;            // typed in this frame without a target
  std::bitset<512> TypingKeys;      // pressed since somebody hears text: others type nothing until they are let go
  bool IsMute = false;              // the next text comes from such a key
  std::bitset<512> WrittenKeys;     // went to a target: they are no actions until they are let go
  bool HasComposed = false;         // whether the last who typed has used an input method
  bool IsComposing = false;         // whether the input method has unfinished text in the target
  std::vector<RawEvent> EarlyKeys;  // keys pressed while composing, which wait for the input method's finished text
  std::string Dropped;              // composed text that the target has already: ignored when the input method sends it
  double LastTyped = -TYPES_ON, KeysRestUntil = -1;  // real time
  std::vector<EarlyPress> PutOff;                    // clicks and keys that came too early
  std::u32string Letters;                            // on the keys from Key::A on; empty: as on an English keyboard
};

namespace {

InputSystem::State* current = nullptr;

InputSystem::State& Current() {
  if (!current) throw std::logic_error("There is no input: nobody has made an InputSystem");
  return *current;
}

}  // namespace

InputSystem::State::State(FrameLoop& frames, IWindow* window)
    : Window(window),
      FrameBegin(frames.AddHook(Step::Events, Delegate<>::Bind<&State::BeginFrame>(this))),
      FrameEnd(frames.AddHook(Step::Sweep, Delegate<>::Bind<&State::EndFrame>(this))) {
  if (Window) WindowEvents = Window->Received.Subscribe([this](const RawEvent& event) { OnEvent(event); });
}

// A key that an input method lets through ends what it composes, but is told first, together with what it types itself.
// Such a key waits for the finished text.
bool InputSystem::State::IsEarly(const RawEvent& event) const {
  using Kind = RawEvent::Kind;
  if (EarlyKeys.empty()) return event.What == Kind::KeyDown && Target && IsComposing;
  const RawEvent& last = EarlyKeys.back();
  const bool isOwnText = event.What == Kind::Text && last.What == Kind::KeyDown && Types(last.Key());
  return isOwnText || event.What == Kind::KeyDown || event.What == Kind::KeyUp;
}

void InputSystem::State::TakeEarlyKeys() {
  const bool goesOn = std::exchange(IsComposing, false);
  for (const RawEvent& event : std::exchange(EarlyKeys, {})) OnEvent(event);
  IsComposing = goesOn;
}

void InputSystem::State::OnEvent(const RawEvent& event) {
  using Kind = RawEvent::Kind;
  Held.Hear(event);
  if (IsEarly(event)) return EarlyKeys.push_back(event);
  switch (event.What) {
    case Kind::KeyDown:
    case Kind::KeyUp:
      return OnKey(event);
    case Kind::Text:
      OnText(event.Text);
      IsComposing = false;
      return TakeEarlyKeys();
    case Kind::Composing:
      IsComposing = !event.Text.empty();
      if (IsComposing) Dropped.clear();
      HasComposed = HasComposed || IsComposing;
      if (!Target && IsComposing) AskForText();
      if (!Target) return;
      if (!event.Text.empty()) LastTyped = Time::Real();
      return Target->OnComposing(event.Text);
    case Kind::Keymap:
      return OnKeymap(event.Text);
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
      for (uint16_t i = 0; i < PAD_BUTTONS; ++i) Release(Source::PadButton, i);
      PadAxes = {};
      UpdateValues();
      return Input::PadConnected.Raise(false);
    case Kind::PadDown:
      UseDevice(InputDevice::Pad);
      if (event.Code < PAD_BUTTONS) Press(Source::PadButton, event.Code);
      if (event.Code == uint16_t(PadButton::Start) || (event.Code == uint16_t(PadButton::B) && !IsCaptured))
        Input::BackPressed.Raise();
      return;
    case Kind::PadUp:
      if (event.Code < PAD_BUTTONS) Release(Source::PadButton, event.Code);
      return;
    case Kind::PadMove:
      if (event.Code >= PAD_AXES) return;
      if (std::fabs(event.Value) > PRESSED_FROM) UseDevice(InputDevice::Pad);
      PadAxes[event.Code] = event.Value;
      return UpdateValues();
    case Kind::FocusLost:
    case Kind::Minimized:
      HasFocus = false;
      TakeEarlyKeys();
      if (IsCaptured && Window) Window->CapturePointer(false);
      if (Target) Target->KeepComposed();
      return ReleaseAll();
    case Kind::FocusGained:
      HasFocus = true;
      if (IsCaptured && Window) Window->CapturePointer(true);
      return;
    default:
      return;
  }
}

void InputSystem::State::OnKey(const RawEvent& event) {
  if (event.Code >= Keys.size()) return;
  if (event.What == RawEvent::Kind::KeyUp) {
    Forget(Source::Key, event.Code);
    Keys[event.Code] = WrittenKeys[event.Code] = false;
    return Release(Source::Key, event.Code);
  }
  // Phones have a key that goes back, and keys on their screen while a finger has opened a field.
  const bool isOfPhone = event.Key() == Key::SystemBack || (Target && Device == InputDevice::Touch);
  if (!isOfPhone) UseDevice(InputDevice::Keyboard);
  if (RestsNow(event.Code)) {
    if (!event.IsRepeat) PutOff.push_back({Source::Key, event.Code, PressMoment::Now()});
    return;
  }
  Keys[event.Code] = true;
  if (!event.IsRepeat) KeysWentDown[event.Code] = true;
  if (!event.IsRepeat) TypingKeys[event.Code] = true;
  IsMute = !TypingKeys[event.Code] && Types(event.Key());
  if (!event.IsRepeat) WrittenKeys[event.Code] = Target && event.Key() < Key::LeftCtrl;  // Shift writes nothing itself
  if (Target) {
    if (!TypingKeys[event.Code]) return;
    LastTyped = Time::Real();
    Dropped.clear();
    return Target->OnKey(event.Key(), event.IsRepeat);
  }
  if (event.IsRepeat) return;
  Press(Source::Key, event.Code);
  if (event.Key() == Key::Escape || event.Key() == Key::SystemBack) Input::BackPressed.Raise();
}

// An input method sends a long text in pieces.
void InputSystem::State::OnText(std::string_view typed) {
  if (!Dropped.empty() && Dropped.starts_with(typed)) return void(Dropped.erase(0, typed.size()));
  if (std::exchange(IsMute, false)) return;
  if (!Target) return void(LooseText += HearsLooseText ? typed : "");
  LastTyped = Time::Real();
  Target->OnText(typed);
}

// Loose text is only for those who do not compose: an input method would keep the keys from the game.
bool InputSystem::State::HearsText() const { return Target || (HearsLooseText && !HasComposed); }

// Text input ends with the frame. If it did at once, the letters that have come together with Return would be dropped,
// and a phone would put its keyboard away between two lines. But what is composed must not go on in the next field.
void InputSystem::State::AskForText() {
  if (HearsText() || IsComposing) SetTextInput(HearsText());
}

void InputSystem::State::SetTextInput(bool on) {
  HasTextInput = on;
  if (Window) Window->SetTextInput(on);
}

void InputSystem::State::OnKeymap(std::string_view letters) {
  std::u32string now;
  for (size_t at = 0; at < letters.size();) now.push_back(TakeLetter(letters, at));
  if (now.find(U'E') == now.npos) now.clear();  // not a Latin keyboard: each of those has an E
  if (now == Letters) return;
  Letters = std::move(now);
  Input::DeviceChanged.Raise(Device);
}

void InputSystem::State::OnPointer(const RawEvent& event) {
  using Kind = RawEvent::Kind;
  if (IsCaptured && !HasFocus) return;  // the desktop has the pointer back
  if (event.What == Kind::PointerMove) {
    PointerDelta += event.Delta;
    LastClick.Way += event.Delta;
    PointerPosition = event.Position;
    if (!IsCaptured) MoveTouch(-1, event.Position);
    return;
  }
  UseDevice(InputDevice::Keyboard);
  if (event.What == Kind::Wheel) {
    if (IsCaptured) {
      const uint16_t direction = event.Delta.y > 0 ? 0 : 1;
      for (int notches = CountNotches(event.Delta.y); notches > 0; --notches) Press(Source::Wheel, direction);
      return;
    }
    bool isTaken = false;
    Input::Scrolled.Raise(PointerPosition, event.Delta, isTaken);
    if (!isTaken && event.Delta.y != 0) Touches.Pinch.Raise(event.Delta.y * PIXELS_PER_NOTCH);
    return;
  }
  if (event.Code >= MOUSE_BUTTONS) return;
  const bool isDown = event.What == Kind::PointerDown, isTooEarly = isDown && IsTooEarly(event.Code);
  if (isDown) Series.GoesOn = IsInSeries(event.Code);
  if (isDown && !isTooEarly)
    LastClick = {event.Code, IsCaptured, PressMoment::Now(), Series.GoesOn ? LastClick.Way : Vec2(0)};
  if (!isDown && event.Code == LastClick.Button) Series.At = PressMoment::Now();
  // In play clicks that come too early do not begin the pause anew: he may be attacked, and strike on and on.
  const bool isPutOff = IsPutOff(Source::Mouse, event.Code);
  if (!isDown && !isPutOff && event.Code == LastClick.Button) LastClick.At = PressMoment::Now();
  if (!isDown) Forget(Source::Mouse, event.Code);
  if (isTooEarly) {
    if (IsCaptured) PutOff.push_back({Source::Mouse, event.Code, PressMoment::Now()});
    return;
  }
  if (!IsCaptured && event.Code == 0) {
    PointerPosition = event.Position;
    return isDown ? Touch(-1, event.Position) : LiftTouch(-1, event.Position);
  }
  if (!IsCaptured && event.Code == 2) isDown ? Input::PressedAside.Raise(event.Position) : Input::ReleasedAside.Raise();
  if (!IsCaptured && isDown) return;
  Buttons[event.Code] = isDown;
  isDown ? Press(Source::Mouse, event.Code) : Release(Source::Mouse, event.Code);
}

// How many notches are full by now. Touchpads and smooth wheels tell small parts of one, which add up.
int InputSystem::State::CountNotches(float turned) {
  constexpr double BELONGS_TOGETHER = 0.5;  // s between two parts of a notch, at most
  constexpr float ROUNDING = 0.01f;
  if (turned == 0) return 0;
  const bool goesOn = Time::Real() - LastTurned <= BELONGS_TOGETHER && (turned > 0) == (PartOfNotch > 0);
  PartOfNotch = (goesOn ? PartOfNotch : 0) + turned;
  LastTurned = Time::Real();
  const float whole = std::floor(std::fabs(PartOfNotch) + ROUNDING);
  PartOfNotch -= std::copysign(whole, PartOfNotch);
  return int(whole);
}

void InputSystem::State::Touch(int64_t id, Vec2 position) {
  if (std::any_of(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Id == id; })) return;
  int number = 0;
  while (std::any_of(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Number == number; })) ++number;
  // A finger that has just gone down has not rested yet.
  Fingers.push_back({id, number, position, position, Time::Now(), false, true});
  Touches.Down.Raise(number, position);
}

void InputSystem::State::MoveTouch(int64_t id, Vec2 position) {
  auto finger = std::find_if(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Id == id; });
  if (finger == Fingers.end() || finger->Position == position) return;
  if (Fingers.size() == 2) {
    Vec2 other = Fingers[finger == Fingers.begin() ? 1 : 0].Position;
    float change = std::sqrt(SquaredLength(position - other)) - std::sqrt(SquaredLength(finger->Position - other));
    if (change != 0) Touches.Pinch.Raise(change);
  }
  int number = finger->Number;
  Vec2 start = finger->Start, delta = position - finger->Position;
  const bool isMouse = id == -1;
  const float density = Window ? Window->PixelsPerInch() : 96;
  const float rests = isMouse ? MOUSE_RESTS : std::max(MOUSE_RESTS, density * FINGER_RESTS);
  const bool begins = !finger->IsDragging && SquaredLength(position - start) > rests * rests;
  finger->Position = position;
  finger->HasMoved = finger->IsDragging = finger->IsDragging || begins;
  if (!finger->IsDragging) return;
  if (begins) Touches.DragBegin.Raise(number, position, start);
  // The view would jump by all that a finger has rolled before.
  Touches.DragMove.Raise(number, position, begins && isMouse ? position - start : delta);
}

void InputSystem::State::LiftTouch(int64_t id, Vec2 position) {
  auto at = std::find_if(Fingers.begin(), Fingers.end(), [&](const Finger& f) { return f.Id == id; });
  if (at == Fingers.end()) return;
  Finger finger = *at;
  Fingers.erase(at);
  Touches.Up.Raise(finger.Number, position, static_cast<float>(Time::Now() - finger.Since));
  if (finger.IsDragging) Touches.DragEnd.Raise(finger.Number, position);
}

// --- Presses that come too early

// Whether a click follows one that has led from the world to a screen, or back, before the player can have seen that.
bool InputSystem::State::IsTooEarly(uint16_t button) const {
  return button == LastClick.Button && IsCaptured != LastClick.WasCaptured && LastClick.At.HasJustBeen() &&
         SquaredLength(LastClick.Way) < MOUSE_AIMS * MOUSE_AIMS;
}

// Whether a press goes on with the clicks that have led into play: at the same place, and without a pause.
bool InputSystem::State::IsInSeries(uint16_t button) const {
  return IsCaptured && button == LastClick.Button && Series.At.HasJustBeen() && Time::Real() < Series.End &&
         SquaredLength(LastClick.Way) < MOUSE_AIMS * MOUSE_AIMS;
}

bool InputSystem::State::RestsNow(uint16_t key) const {
  return !Target && (Time::Real() < KeysRestUntil || IsPutOff(Source::Key, key));
}

bool InputSystem::State::IsPutOff(Source from, uint16_t code) const {
  return std::ranges::any_of(PutOff, [&](const EarlyPress& p) { return p.From == from && p.Code == code; });
}

void InputSystem::State::Forget(Source from, uint16_t code) {
  std::erase_if(PutOff, [&](const EarlyPress& press) { return press.From == from && press.Code == code; });
}

void InputSystem::State::InterruptTyping() {
  const double now = Time::Real();
  if (now - LastTyped >= TYPES_ON) return;
  KeysRestUntil = now + TYPES_ON;
  for (size_t code = 0; code < Keys.size(); ++code)
    if (Keys[code]) PutOff.push_back({Source::Key, uint16_t(code), PressMoment::Now()});
  Keys.reset();
  UpdateValues();
}

// Whoever holds a key or button for 0.3 s means it. In a double click, and while somebody types, each is down for a
// shorter time.
void InputSystem::State::TakePutOff() {
  for (size_t i = 0; i < PutOff.size();) {
    const auto [from, code, at] = PutOff[i];
    const bool isKey = from == Source::Key;
    if ((isKey && Time::Real() < KeysRestUntil) || at.HasJustBeen()) {
      ++i;
      continue;
    }
    PutOff.erase(PutOff.begin() + ptrdiff_t(i));
    if (isKey) {
      Keys[code] = KeysWentDown[code] = true;
      WrittenKeys[code] = false;
    } else {
      Buttons[code] = true;
      LastClick = {code, true, PressMoment::Now()};
      Series.GoesOn = false;
    }
    Press(from, code);
  }
}

void InputSystem::State::BeginFrame() {
  TakeEarlyKeys();  // keys held back in the last frame that ended no composing, such as Shift
  TakePutOff();
  std::vector<Finger> resting;
  for (Finger& finger : Fingers) {
    if (!finger.HasMoved) resting.push_back(finger);
    finger.HasMoved = false;
  }
  for (const Finger& finger : resting)
    Touches.Stationary.Raise(finger.Number, finger.Position, static_cast<float>(Time::Now() - finger.Since));
}

void InputSystem::State::EndFrame() {
  if (HasTextInput && !HearsText()) SetTextInput(false);
  KeysWentDown.reset();
  LooseText.clear();
  Held.EndFrame();
  PointerDelta = Vec2(0);
  for (ActionState& action : Actions) {
    action.WentDown = action.WentUp = action.WentDownTwice = false;
    action.Presses = 0;
  }
}

void InputSystem::State::ReleaseAll() {
  Keys.reset();
  Buttons.reset();
  PutOff.clear();
  PadButtons.reset();
  PadAxes = {};
  UpdateValues();
  Touches.IsTakenAway = true;
  while (!Fingers.empty()) LiftTouch(Fingers.back().Id, Fingers.back().Position);
  Touches.IsTakenAway = false;
}

void InputSystem::State::SwallowHeld() {
  for (ActionState& action : Actions) {
    action.IsSwallowed = (action.IsDown && action.WentDown) || action.IsSwallowed;
    action.WentDown = action.WentDownTwice = false;
    action.Presses = 0;
  }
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
      return Keys[binding.Code] && !Target && !WrittenKeys[binding.Code];
    case Source::Mouse:
      return Buttons[binding.Code];
    case Source::Wheel:
      return 0;  // a wheel only gives presses, and is never held
    case Source::PadButton:
      return PadButtons[binding.Code];
    case Source::PadAxis: {
      float value = PadAxes[binding.Code], size = std::fabs(value);
      if (size < STICK_DEAD_ZONE) return 0;
      return std::copysign((size - STICK_DEAD_ZONE) / (1 - STICK_DEAD_ZONE), value);
    }
  }
  return 0;
}

void InputSystem::State::UpdateValues() {
  for (ActionState& action : Actions) {
    float sum = 0;
    bool isHeld = false;
    const float pressed = action.IsDown || action.IsSwallowed ? RELEASED_BELOW : PRESSED_FROM;
    for (const Binding& binding : action.Bindings) {
      float value = Read(binding);
      sum += binding.IsBackwards ? -value : value;
      isHeld = isHeld || (binding.From == Source::PadAxis ? std::fabs(PadAxes[binding.Code]) >= pressed : value > 0);
    }
    action.IsSwallowed = action.IsSwallowed && isHeld;
    if (action.IsSwallowed) sum = 0, isHeld = false;
    action.Value = std::clamp(sum, -1.0f, 1.0f);
    if (isHeld && !action.IsDown) {
      action.WentDown = true;
      ++action.Presses;
      action.WentDownTwice = Time::Now() - action.LastDown <= DOUBLE_PRESS && action.LastDown >= 0;
      action.LastDown = action.WentDownTwice ? -1 : Time::Now();
    }
    if (!isHeld && action.IsDown) action.WentUp = true;
    action.IsDown = isHeld;
  }
}

void InputSystem::State::Press(Source from, uint16_t code) {
  if (from == Source::PadButton) PadButtons[code] = true;
  if (from == Source::Wheel) {
    for (ActionState& action : Actions)
      for (const Binding& binding : action.Bindings)
        if (binding.From == from && binding.Code == code) {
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
  current = _state.get();
  Input::ResetBindings();
}

InputSystem::~InputSystem() {
  Reset();
  current = nullptr;
}

void InputSystem::Reset() {
  State& state = *_state;
  TouchHub& touches = state.Touches;
  for (EventBase* event : std::initializer_list<EventBase*>{
           &touches.Down, &touches.Stationary, &touches.Up, &touches.DragBegin, &touches.DragMove, &touches.DragEnd,
           &touches.Pinch, &Input::BackPressed, &Input::Scrolled, &Input::PressedAside, &Input::ReleasedAside,
           &Input::PadConnected, &Input::DeviceChanged})
    event->Clear();
  state.ReleaseAll();
  state.Held = {};
  state.EndFrame();
  state.Target = nullptr;
  state.HearsLooseText = false;
  Mouse::Capture(false);
}

namespace Mouse {

void Capture(bool on) {
  InputSystem::State& state = Current();
  if (state.IsCaptured == on) return;
  if (on) {  // lifts the finger that the left button stands for; whoever has just pressed it, and holds it, means it
    const bool isHeld = std::ranges::count(state.Fingers, -1, &Finger::Id) > 0;
    if (isHeld && state.LastClick.At.HasJustBeen()) state.PutOff.push_back({Source::Mouse, 0, state.LastClick.At});
    state.LiftTouch(-1, state.PointerPosition);
    state.Series.End = Time::Real() + SERIES;
  } else {
    state.Buttons.reset();
    std::erase_if(state.PutOff, [](const EarlyPress& press) { return press.From == Source::Mouse; });
    state.UpdateValues();
  }
  state.IsCaptured = on;
  state.PointerDelta = Vec2(0);
  if (state.Window && state.HasFocus) state.Window->CapturePointer(on);
}

bool IsCaptured() { return Current().IsCaptured; }
bool ClicksOn() { return Current().Series.GoesOn && Current().Buttons[Current().LastClick.Button]; }
void EndPause() { Current().LastClick.Button = MOUSE_BUTTONS; }  // which is none
Vec2 Delta() { return Current().PointerDelta; }
Vec2 Position() {
  PixelSize size = Screen::Size();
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
  Current().At(action).Bindings = ParseAll(bindings);
  Current().UpdateValues();
}

void ResetBindings() {
  std::vector<std::byte> file = Resources::ReadFile("Input/Default.xml");
  pugi::xml_document document;
  if (!document.load_buffer(file.data(), file.size())) {
    Log::Warning("Input/Default.xml is missing or broken: keys do nothing");
    return;
  }
  for (pugi::xml_node node : document.document_element().children("Action")) try {
      SetBindings(Action(node.attribute("name").value()), node.attribute("bindings").value());
    } catch (const std::invalid_argument& e) {
      Log::Error(std::string("Input/Default.xml: ") + e.what());
    }
}

char32_t LetterOn(Key key) {
  const std::u32string& letters = Current().Letters;
  const size_t index = size_t(key) - size_t(Key::A);
  if (key < Key::A || key > Key::Slash) return 0;
  if (index < letters.size()) return letters[index] == ' ' ? 0 : letters[index];
  return key <= Key::Z ? U'A' + char32_t(index) : 0;
}

std::string KeyCap(std::string_view key) {
  std::string cap;
  if (key.size() == 1 && key[0] >= 'A' && key[0] <= 'Z')
    if (const char32_t letter = LetterOn(FindKey(key))) AddLetter(cap, letter);
  return cap.empty() ? std::string(key) : cap;
}

bool IsKeyDown(Key key) { return Current().Keys[static_cast<size_t>(key)]; }
bool WentKeyDown(Key key) { return Current().KeysWentDown[static_cast<size_t>(key)]; }
bool EnterPressed() { return WentKeyDown(Key::Return) || WentKeyDown(Key::PadEnter); }
bool IsShiftDown() { return IsKeyDown(Key::LeftShift) || IsKeyDown(Key::RightShift); }
bool IsCtrlDown() { return IsKeyDown(Key::LeftCtrl) || IsKeyDown(Key::RightCtrl); }
bool IsPressing() { return Current().Held.IsAny(); }

TouchHub& Touches() { return Current().Touches; }
InputDevice ActiveDevice() { return Current().Device; }

void SetTextTarget(ITextTarget* target) {
  InputSystem::State& state = Current();
  if (state.Target == target) return;
  state.Target = target;
  if (target && !state.LooseText.empty()) state.WrittenKeys |= state.KeysWentDown & state.Keys;
  state.TypingKeys.reset();
  state.HasComposed = state.HasComposed && !target;
  state.UpdateValues();
  state.AskForText();
}
ITextTarget* TextTarget() { return Current().Target; }
void HearLooseText(bool on) {
  InputSystem::State& state = Current();
  if (std::exchange(state.HearsLooseText, on) == on || state.Target) return;
  state.TypingKeys.reset();
  state.AskForText();
}
const std::string& LooseText() { return Current().LooseText; }
void PlaceTextInput(const Rect& caret) {
  if (Current().Window) Current().Window->PlaceTextInput(caret);
}
void DropComposed(std::string text) { Current().Dropped = std::move(text); }
void ResetInputMethod() {
  if (!Current().Window) return;
  Current().Window->SetTextInput(false);
  Current().Window->SetTextInput(true);
}
void InterruptTyping() { Current().InterruptTyping(); }

void SwallowHeld() { Current().SwallowHeld(); }
void ReleaseAll() { Current().ReleaseAll(); }

}  // namespace Input
}  // namespace Qel::Engine
