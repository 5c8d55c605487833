#include "engine/input/Clicks.h"

#include <algorithm>

#include "engine/frame/Time.h"

namespace Qel::Engine {

// Whoever has moved the mouse so far has aimed anew.
bool Clicks::HasAimedAnew() const {
  constexpr float AIMS = 60;  // pixels
  return SquaredLength(_last.Way) >= AIMS * AIMS;
}

// Whether a click follows one that has led from the world to a screen, or back, before the player can have seen that.
bool Clicks::IsTooEarly(uint16_t button, bool isInPlay) const {
  return button == _last.Button && isInPlay != _last.WasInPlay && _last.At.HasJustBeen() && !HasAimedAnew();
}

// Whether a press goes on with the clicks that have led into play: at the same place, and without a pause. The first of
// them was pressed on the screen.
bool Clicks::IsInSeries(uint16_t button, bool isInPlay) const {
  const bool didGoOn = _series.GoesOn || !_last.WasInPlay;
  return isInPlay && button == _last.Button && didGoOn && _series.At.HasJustBeen() && Time::Real() < _series.End &&
         !HasAimedAnew();
}

bool Clicks::Press(uint16_t button, bool isInPlay) {
  const bool isTooEarly = IsTooEarly(button, isInPlay);
  _series.GoesOn = IsInSeries(button, isInPlay);
  if (!isTooEarly) _last = {button, isInPlay, PressMoment::Now(), _series.GoesOn ? _last.Way : Vec2(0)};
  if (isTooEarly && isInPlay) _putOff.push_back({button, PressMoment::Now()});
  return !isTooEarly;
}

// In play clicks that come too early do not begin the pause anew: he may be attacked, and strike on and on.
void Clicks::Release(uint16_t button) {
  const bool wasPutOff = std::erase_if(_putOff, [&](const EarlyClick& early) { return early.Button == button; }) > 0;
  if (button != _last.Button) return;
  _series.At = PressMoment::Now();
  if (!wasPutOff) _last.At = PressMoment::Now();
}

// Whoever has just pressed the button, and holds it, means it.
void Clicks::EnterPlay(bool isLeftDown) {
  constexpr double SERIES = 3;  // s for which clicks may go on after one that has led into play
  if (isLeftDown && _last.At.HasJustBeen()) _putOff.push_back({0, _last.At});
  _series.End = Time::Real() + SERIES;
}

// Whoever holds a button for 0.3 s means it: in a double click it is down for a shorter time.
std::vector<uint16_t> Clicks::TakePutOff() {
  std::vector<uint16_t> buttons;
  std::erase_if(_putOff, [&](const EarlyClick& early) {
    if (early.At.HasJustBeen()) return false;
    buttons.push_back(early.Button);
    _last = {early.Button, true, PressMoment::Now()};
    _series.GoesOn = false;
    return true;
  });
  return buttons;
}

}  // namespace Qel::Engine
