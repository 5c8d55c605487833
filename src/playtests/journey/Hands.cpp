/*
 * Turns a player's deeds into raw events and runs frames so that the game can take them up. Deeds
 * such as Click, Scroll and Turn choose by _device between mouse, fingers and pad, and the pad
 * often reaches the same end by another path, such as leading a mark from control to control.
 * Events leave through Raise, and time passes in Wait. The setters for keys, buttons, fingers and
 * axes raise events without running a frame, so what they press stays down until the opposite
 * call, and the caller has to let time pass.
 */
#include "playtests/journey/Hands.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/frame/Time.h"
#include "engine/input/Mouse.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/ui/InputField.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Ui.h"
#include "items/Hotbar.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/MarkWay.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestUtils.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Key;
using Engine::PadAxis;
using Engine::PadButton;
using Engine::RawEvent;
using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

namespace {

// Different numbers let one finger hold on to digging while another turns the view.
constexpr int DIGGING_FINGER = 1, LOOKING_FINGER = 2, CLICKING_FINGER = 3;
constexpr double TAP = 0.06;  // s
constexpr Vec2 ROLL(5, 0);    // pixels that a finger rolls: 1.3 mm
constexpr Vec2 SLIP(9, 0);    // pixels that the mouse moves during a click
constexpr float TREMBLE = 0.1f;

// Empty for a key without a button. Press then tries the digits, and after them sends the key
// itself, even from a player with a pad.
std::optional<PadButton> ButtonFor(Key key) {
  switch (key) {
    case Key::E:
      return PadButton::Y;
    case Key::F:
      return PadButton::X;
    case Key::Q:
      return PadButton::Down;
    case Key::Space:
      return PadButton::A;
    case Key::Escape:
      return Engine::Mouse::IsCaptured() ? PadButton::Start : PadButton::B;  // in the world, on a screen
    default:
      return {};
  }
}

}  // namespace

void Hands::Raise(const RawEvent& event) { PlaySession::Current().App().Window()->Received.Raise(event); }

// Runs at least one frame, so Wait(0) means exactly one: enough to let the game see a press before
// its release.
void Hands::Wait(double seconds) {
  const double end = Engine::Time::Now() + seconds;
  do {
    if (_hasPad) {
      // The left stick swings between 0.1 and -0.1 from frame to frame. This begins once the first
      // pad event has set _hasPad.
      _tremblesUp = !_tremblesUp;
      for (const PadAxis axis : {PadAxis::LeftX, PadAxis::LeftY}) SetAxis(axis, _tremblesUp ? TREMBLE : -TREMBLE);
    }
    PlaySession::Current().RunFrame();
  } while (Engine::Time::Now() < end);
}

Vec2 Hands::Middle() {
  const Engine::PixelSize size = Engine::Screen::Size();
  return {float(size.Width) / 2, float(size.Height) / 2};
}

void Hands::SetKey(Key key, bool isDown) {
  Raise({.What = isDown ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(key)});
}

void Hands::Press(Key key, double seconds) {
  if (_device == Device::Pad) {
    if (const auto button = ButtonFor(key)) return PressPad(*button, seconds);
    if (key >= Key::Digit1 && key <= Key::Digit9) {
      const Hotbar& slots = *PlayTestUtils::Player().Hotbar();
      // The shoulder buttons move by one slot, so he presses them as often as the slots lie apart:
      // for Digit5 with slot 1 selected, 4 - 1 = 3 times to the right. With the slot selected
      // already he presses nothing.
      const int steps = int(key) - int(Key::Digit1) - slots.SelectedSlot();
      for (int i = 0; i < std::abs(steps); ++i)
        PressPad(steps > 0 ? PadButton::RightShoulder : PadButton::LeftShoulder);
      return;
    }
  }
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
  if (!isDown) return Raise({.What = Kind::TouchUp, .Id = finger, .Position = pixel});
  // The finger lands 5 pixels to the left and rolls onto the pixel, both before the next frame.
  Raise({.What = Kind::TouchDown, .Id = finger, .Position = pixel - ROLL});
  Raise({.What = Kind::TouchMove, .Id = finger, .Position = pixel, .Delta = ROLL});
}

void Hands::Click(Vec2 pixel, double seconds) {
  if (_device == Device::Pad) return MarkAndPress(pixel);
  if (UsesFingers()) {
    Wait(0);
    SetFinger(CLICKING_FINGER, true, pixel);
    Wait(seconds);
    SetFinger(CLICKING_FINGER, false, pixel);
  } else {
    // The slip lies evenly round the target: for x = 100 he presses at 95.5 and lets go at 104.5.
    const Vec2 start = pixel - SLIP / 2.0f, end = start + SLIP;
    Raise({.What = Kind::PointerMove, .Position = start});
    Wait(0);
    SetButton(0, true, start);
    Wait(seconds);
    Raise({.What = Kind::PointerMove, .Position = end, .Delta = SLIP});
    SetButton(0, false, end);
  }
  Wait(0);
}

void Hands::Scroll(Vec2 pixel, float notches) {
  if (_device == Device::Pad) {
    StepInList(pixel, notches);
  } else if (UsesFingers()) {
    constexpr float PIXELS = 40;  // of scrolling, for each notch of the wheel
    SetFinger(CLICKING_FINGER, true, pixel);
    Wait(0);
    // The finger drags against the sign of the notches: 3 notches move it by -120 pixels.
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
  if (_device == Device::Pad) {
    TurnByStick(pixels);
  } else if (UsesFingers()) {
    constexpr Vec2 DETOUR(12, 0);                  // a drag begins only after a longer move
    const Vec2 start = Middle() + Vec2(150, 100);  // a place without a button
    SetFinger(LOOKING_FINGER, true, start);
    Wait(0);
    // The first move gets the drag going and the second takes the detour back out, so that both
    // add up to what was asked: 40 pixels go as 12 and 28.
    for (const auto& [place, step] : {std::pair(start + DETOUR, DETOUR), {start + pixels, pixels - DETOUR}}) {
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
  if (_device == Device::Pad) return SetAxis(PadAxis::RightTrigger, on ? 1.0f : 0.0f);
  UsesFingers() ? SetFinger(DIGGING_FINGER, on, Middle()) : SetButton(0, on, Middle());
}

void Hands::UseOnce() {
  SetUsing(true);
  Wait(TAP);
  SetUsing(false);
  Wait(0);
}

// With fingers this raises the very same touch as SetDigging, so the two cannot be held at once.
void Hands::SetUsing(bool on) {
  if (_device == Device::Pad) return SetAxis(PadAxis::LeftTrigger, on ? 1.0f : 0.0f);
  UsesFingers() ? SetFinger(DIGGING_FINGER, on, Middle()) : SetButton(2, on, Middle());
}

// --- With a pad

void Hands::SetPad(PadButton button, bool isDown) {
  // The pad announces itself once, before its first event, whether that is a button or an axis.
  if (!std::exchange(_hasPad, true)) Raise({.What = Kind::PadConnected, .Id = 1});
  Raise({.What = isDown ? Kind::PadDown : Kind::PadUp, .Code = uint16_t(button), .Id = 1});
}

void Hands::SetAxis(PadAxis axis, float value) {
  if (!std::exchange(_hasPad, true)) Raise({.What = Kind::PadConnected, .Id = 1});
  Raise({.What = Kind::PadMove, .Code = uint16_t(axis), .Id = 1, .Value = value});
}

void Hands::PressPad(PadButton button, double seconds) {
  SetPad(button, true);
  Wait(seconds);
  SetPad(button, false);
  Wait(0);
}

// One press goes one way: x comes before y, and a zero vector means down.
void Hands::StepMark(Vec2 way) {
  PressPad(way.x > 0 ? PadButton::Right : way.x < 0 ? PadButton::Left : way.y > 0 ? PadButton::Up : PadButton::Down);
}

// A pad does not type: for a text field he takes the mouse.
void Hands::MarkAndPress(Vec2 pixel) {
  const Engine::Ref<Engine::Control> control = Engine::Ui::ControlAt(pixel);
  if (!control) return;
  // The device of a Hands cannot change, so a short-lived second one does the click.
  if (dynamic_cast<Engine::InputField*>(control.Get())) return Hands(Device::Mouse).Click(pixel);
  if (!LeadMarkTo(Engine::ObjectRef(&control->Object()), [this](Vec2 way) { StepMark(way); })) return;
  auto* slider = dynamic_cast<Engine::Slider*>(control.Get());
  if (!slider) return PressPad(PadButton::A);
  const Engine::Rect bar = Engine::RectNode::Of(control->Object()).PixelRect();
  // The pixel becomes a value by its share of the bar: on a bar from 100 to 300 with values 0 to
  // 1, x = 234 asks for 0.67.
  const float wanted = slider->Min() + (slider->Max() - slider->Min()) * (pixel.x - bar.X) / bar.Width;
  // Steps while each step brings him nearer. With steps of 0.1 and 0.67 wanted, he goes from 0.6
  // to 0.7, tries 0.6 again, finds it worse, steps back to 0.7 and stops, as the error has not
  // shrunk.
  for (float error = INFINITY; std::abs(wanted - slider->Value()) < error;) {
    const Vec2 way(std::copysign(1.0f, wanted - slider->Value()), 0);
    error = std::abs(wanted - slider->Value());
    StepMark(way);
    if (std::abs(wanted - slider->Value()) > error) StepMark(way * -1.0f);
  }
}

// The list scrolls as the mark goes through it.
void Hands::StepInList(Vec2 pixel, float rows) {
  const auto listOf = [](const Engine::ObjectRef& part) {
    return part ? part->FindAbove<Engine::ScrollView>() : nullptr;
  };
  const auto marked = [] {
    const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
    return mark ? mark->Parent() : nullptr;
  };
  const Engine::Ref<Engine::Control> there = Engine::Ui::ControlAt(pixel);
  const auto list = there ? listOf(Engine::ObjectRef(&there->Object())) : nullptr;
  if (!list) return;
  const auto step = [this](Vec2 way) { StepMark(way); };
  // The mark must be in the list before it can step through it. If the pixel hits the list itself
  // and no row, there is no row to lead it to.
  if (listOf(marked()) != list && there != list) LeadMarkTo(Engine::ObjectRef(&there->Object()), step);
  const Vec2 way(0, std::copysign(1.0f, rows));
  for (int i = 0; i < int(std::abs(rows)); ++i) {
    step(way);
    // Past the last row the mark leaves the list, so he takes that step back and stops early.
    if (listOf(marked()) != list) return step(way * -1.0f);
  }
}

// For so many frames that the stick turns him as far as the mouse would.
void Hands::TurnByStick(Vec2 pixels) {
  constexpr float MOST = 240 * PlaySession::FRAME / 0.25f;  // pixels that a stick at its end is worth in a frame
  constexpr float DEAD_ZONE = 0.2f;
  // So many frames that no frame needs more than a full push: 2.5 times MOST takes 3 frames.
  const int frames = int(std::ceil(std::max(std::abs(pixels.x), std::abs(pixels.y)) / MOST));
  const auto push = [&](float share) {
    if (share == 0) return 0.0f;
    share *= _tremblesUp ? 1 : 1 - TREMBLE;
    // The push starts beyond the dead zone, so half a share becomes 0.2 + 0.8 * 0.5 = 0.6. Zero is
    // answered earlier, or an idle axis would turn him too.
    return std::copysign(DEAD_ZONE + (1 - DEAD_ZONE) * std::abs(share), share);
  };
  for (int i = 0; i < frames; ++i) {
    SetAxis(PadAxis::RightX, push(pixels.x / MOST / float(frames)));
    SetAxis(PadAxis::RightY, push(pixels.y / MOST / float(frames)));
    Wait(0);
  }
  // A stick keeps its last value until another event comes, so without this he would go on
  // turning.
  SetAxis(PadAxis::RightX, 0);
  SetAxis(PadAxis::RightY, 0);
}

}  // namespace Qel::Quarvo::PlayTests
