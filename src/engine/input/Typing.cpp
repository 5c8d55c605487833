#include "engine/input/Typing.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/platform/Window.h"

namespace Qel::Engine {

static bool Types(Key key) {
  return key < Key::Return || (key >= Key::Space && key < Key::CapsLock) ||
         (key >= Key::PadDivide && key <= Key::NonUsBackslash && key != Key::PadEnter);
}

// A key that an input method lets through ends what it composes, but is told first, together with what it types itself.
bool Typing::KeepsWaiting(const RawEvent& event) {
  using Kind = RawEvent::Kind;
  bool waits = event.What == Kind::KeyDown && _target && _isComposing;
  if (!_waiting.empty()) {
    const RawEvent& last = _waiting.back();
    const bool isOwnText = event.What == Kind::Text && last.What == Kind::KeyDown && Types(last.Key());
    waits = isOwnText || event.What == Kind::KeyDown || event.What == Kind::KeyUp;
  }
  if (waits) _waiting.push_back(event);
  return waits;
}

// --- Keys

bool Typing::Press(const RawEvent& key) {
  const uint16_t code = key.Code;
  if (Rests(code)) {
    if (!key.IsRepeat) _putOff.push_back({code, PressMoment::Now()});
    return false;
  }
  _down[code] = true;
  if (!key.IsRepeat) {
    _wentDown[code] = _typing[code] = true;
    _written[code] = _target && key.Key() < Key::LeftCtrl;
  }
  _isMute = !_typing[code] && Types(key.Key());
  if (!_target) return !key.IsRepeat;
  if (!_typing[code]) return false;
  _lastTyped = Time::Real();
  _dropped.clear();
  _target->OnKey(key.Key(), key.IsRepeat);
  return false;
}

void Typing::Release(uint16_t key) {
  std::erase_if(_putOff, [&](const EarlyKey& early) { return early.Code == key; });
  _down[key] = _written[key] = false;
}

void Typing::ReleaseAll() {
  _down.reset();
  _putOff.clear();
}

void Typing::EndFrame() {
  if (_hasTextInput && !HearsText()) SetTextInput(false);
  _wentDown.reset();
  _looseText.clear();
}

bool Typing::Rests(uint16_t key) const {
  return !_target && (Time::Real() < _restsUntil || std::ranges::count(_putOff, key, &EarlyKey::Code) > 0);
}

bool Typing::Interrupt() {
  const double now = Time::Real();
  if (now - _lastTyped >= TYPES_ON) return false;
  _restsUntil = now + TYPES_ON;
  for (size_t code = 0; code < _down.size(); ++code)
    if (_down[code]) _putOff.push_back({uint16_t(code), PressMoment::Now()});
  _down.reset();
  return true;
}

// Whoever holds a key for 0.3 s means it: somebody who types has each down for a shorter time.
bool Typing::TakePutOff() {
  if (Time::Real() < _restsUntil) return false;
  return std::erase_if(_putOff, [this](const EarlyKey& early) {
    if (early.At.HasJustBeen()) return false;
    _down[early.Code] = _wentDown[early.Code] = true;
    _written[early.Code] = false;
    return true;
  });
}

// --- Texts

// An input method sends a long text in pieces.
void Typing::OnText(std::string_view typed) {
  _isComposing = false;
  if (!_dropped.empty() && _dropped.starts_with(typed)) return void(_dropped.erase(0, typed.size()));
  if (std::exchange(_isMute, false)) return;
  if (!_target) return void(_looseText += _hearsLooseText ? typed : "");
  _lastTyped = Time::Real();
  _target->OnText(typed);
}

void Typing::OnComposing(std::string_view unfinished) {
  _isComposing = !unfinished.empty();
  if (_isComposing) _dropped.clear();
  _hasComposed = _hasComposed || _isComposing;
  if (!_target && _isComposing) AskForText();
  if (!_target) return;
  if (_isComposing) _lastTyped = Time::Real();
  _target->OnComposing(unfinished);
}

bool Typing::SetTarget(ITextTarget* target) {
  if (_target == target) return false;
  _target = target;
  if (target && !_looseText.empty()) _written |= _wentDown & _down;
  _typing.reset();
  _hasComposed = _hasComposed && !target;
  AskForText();
  return true;
}

// Loose text is only for those who do not compose: an input method would keep the keys from the game.
void Typing::HearLooseText(bool on) {
  if (std::exchange(_hearsLooseText, on) == on || _target) return;
  _typing.reset();
  AskForText();
}

void Typing::Reset() {
  _target = nullptr;
  _hearsLooseText = false;
}

// Text input ends with the frame. If it did at once, the letters that have come together with Return would be dropped,
// and a phone would put its keyboard away between two lines. But what is composed must not go on in the next field.
void Typing::AskForText() {
  if (HearsText() || _isComposing) SetTextInput(HearsText());
}

void Typing::SetTextInput(bool on) {
  _hasTextInput = on;
  if (_window) _window->SetTextInput(on);
}

}  // namespace Qel::Engine
