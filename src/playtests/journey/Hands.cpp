#include "playtests/journey/Hands.h"

#include "engine/frame/Time.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "playtests/framework/PlaySession.h"

namespace Qel::Quarvo::PlayTests {

using Engine::RawEvent;
using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

namespace {

constexpr int DIGGING_FINGER = 1, LOOKING_FINGER = 2, CLICKING_FINGER = 3;
constexpr double TAP = 0.06;  // s

void Wait(double seconds) {
  const double end = Engine::Time::Now() + seconds;
  do PlaySession::Current().RunFrame();
  while (Engine::Time::Now() < end);
}

}  // namespace

void Hands::Raise(const RawEvent& event) { PlaySession::Current().App().Window()->Received.Raise(event); }

Vec2 Hands::Middle() {
  const Engine::PixelSize size = Engine::Screen::Size();
  return {float(size.Width) / 2, float(size.Height) / 2};
}

void Hands::SetKey(Engine::Key key, bool isDown) {
  Raise({.What = isDown ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(key)});
}

void Hands::Press(Engine::Key key, double seconds) {
  SetKey(key, true);
  Wait(seconds);
  SetKey(key, false);
  Wait(0);
}

void Hands::Type(std::string_view text) {
  Raise({.What = Kind::Text, .Text = std::string(text)});
  Wait(0);
}

void Hands::SetButton(int button, bool isDown, Vec2 pixel) {
  Raise({.What = isDown ? Kind::PointerDown : Kind::PointerUp, .Code = uint16_t(button), .Position = pixel});
}

void Hands::SetFinger(int finger, bool isDown, Vec2 pixel) {
  Raise({.What = isDown ? Kind::TouchDown : Kind::TouchUp, .Id = finger, .Position = pixel});
}

void Hands::Click(Vec2 pixel, double seconds) {
  const auto set = [&](bool isDown) {
    UsesFingers() ? SetFinger(CLICKING_FINGER, isDown, pixel) : SetButton(0, isDown, pixel);
  };
  if (!UsesFingers()) Raise({.What = Kind::PointerMove, .Position = pixel});
  Wait(0);
  set(true);
  Wait(seconds);
  set(false);
  Wait(0);
}

void Hands::Scroll(Vec2 pixel, float notches) {
  if (UsesFingers()) {
    constexpr float PIXELS = 40;  // of scrolling, for each notch of the wheel
    SetFinger(CLICKING_FINGER, true, pixel);
    Wait(0);
    const Vec2 way(0, -notches * PIXELS);
    Raise({.What = Kind::TouchMove, .Id = CLICKING_FINGER, .Position = pixel + way, .Delta = way});
    Wait(0);
    SetFinger(CLICKING_FINGER, false, pixel + way);
  } else {
    Raise({.What = Kind::PointerMove, .Position = pixel});
    Raise({.What = Kind::Wheel, .Delta = {0, notches}});
  }
  Wait(0.1);
}

void Hands::Turn(Vec2 pixels) {
  if (UsesFingers()) {
    constexpr Vec2 DETOUR(12, 0);                  // a drag begins only after a longer move
    const Vec2 start = Middle() + Vec2(150, 100);  // a place without a button
    SetFinger(LOOKING_FINGER, true, start);
    Wait(0);
    for (const auto& [place, step] : {std::pair(start + pixels + DETOUR, pixels + DETOUR), {start + pixels, -DETOUR}}) {
      Raise({.What = Kind::TouchMove, .Id = LOOKING_FINGER, .Position = place, .Delta = step});
      Wait(0);
    }
    SetFinger(LOOKING_FINGER, false, start + pixels);
  } else {
    Raise({.What = Kind::PointerMove, .Position = Middle(), .Delta = pixels});
  }
  Wait(0);
}

void Hands::SetDigging(bool on) {
  UsesFingers() ? SetFinger(DIGGING_FINGER, on, Middle()) : SetButton(0, on, Middle());
}

void Hands::UseOnce() {
  SetUsing(true);
  Wait(TAP);
  SetUsing(false);
  Wait(0);
}

void Hands::SetUsing(bool on) { UsesFingers() ? SetFinger(DIGGING_FINGER, on, Middle()) : SetButton(2, on, Middle()); }

}  // namespace Qel::Quarvo::PlayTests
