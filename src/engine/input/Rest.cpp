/*
 * Waits until the player's hands have been still for a while, and keeps the set of what he holds
 * down, fed by raw events.
 */
#include "engine/input/Rest.h"

#include <cmath>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"

namespace Qel::Engine {

Routine HandsRest(float longest) {
  constexpr float REST = 1.5f;  // s
  // Both times are tested before the first wait, so a `longest` of 0 ends at once.
  for (float rest = 0, waited = 0; rest < REST && waited < longest; waited += Time::Delta()) {
    co_await NextFrame();
    rest = Input::IsPressing() ? 0 : rest + Time::Delta();
  }
}

void HeldKeys::Hear(const RawEvent& event) {
  using Kind = RawEvent::Kind;
  constexpr float PRESSED_FROM = 0.5f;  // of sticks and triggers
  // Both halves of a press use the kind of its beginning, so that letting go finds the entry.
  const auto press = [&](Kind how, int64_t what, bool isDown) {
    if (isDown)
      _held.insert({how, what});
    else
      _held.erase({how, what});
    _hasPressed |= isDown;
  };
  switch (event.What) {
    case Kind::KeyDown:
    case Kind::KeyUp:
      return press(Kind::KeyDown, event.Code, event.What == Kind::KeyDown);
    case Kind::PointerDown:
    case Kind::PointerUp:
      return press(Kind::PointerDown, event.Code, event.What == Kind::PointerDown);
    case Kind::TouchDown:
    case Kind::TouchUp:
      return press(Kind::TouchDown, event.Id, event.What == Kind::TouchDown);
    case Kind::PadDown:
    case Kind::PadUp:
      return press(Kind::PadDown, event.Code, event.What == Kind::PadDown);
    case Kind::PadMove:
      // The sign does not matter: a stick at -0.7 is held, at 0.4 let go.
      return press(Kind::PadMove, event.Code, std::fabs(event.Value) >= PRESSED_FROM);
    case Kind::PadGone:
    case Kind::FocusLost:
    case Kind::Minimized:
      return _held.clear();  // nobody reports any more that they are let go
    default:
      return;
  }
}

}  // namespace Qel::Engine
