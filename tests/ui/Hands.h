// Four ways to use a screen: with a finger, the mouse, keys alone and a pad. Each finds its own way to a control. None
// is steady: a finger rolls while it presses, and a click slips.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>

#include "engine/input/Input.h"
#include "engine/platform/Window.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "playtests/framework/MarkWay.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

using Engine::Key;
using Engine::PadButton;
using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

class Hand {
 public:
  explicit Hand(TestGame& game) : _game(game) {}
  virtual ~Hand() = default;
  virtual void Press(const Engine::ObjectRef& control) = 0;
  virtual void HoldDown(const Engine::ObjectRef& control) = 0;  // long enough to move a whole stack
  virtual void GoBack() = 0;
  virtual bool Write(const Engine::ObjectRef& field, const char* text) {  // false: this hand cannot
    if (!Engine::Input::TextTarget()) Press(field);
    Engine::Input::TextTarget()->OnText(text);
    return true;
  }
  virtual void ReachForHud() {}  // called before it presses buttons of the HUD
  virtual void LeaveHud() {}

 protected:
  void Send(Engine::RawEvent event) {
    _game.App().Window()->Received.Raise(event);
    _game.Run();
  }
  void Wait(int frames) { _game.Run(frames); }
  static Vec2 Middle(const Engine::ObjectRef& control) { return Engine::RectNode::Of(*control).PixelRect().Center(); }

 private:
  TestGame& _game;
};

class Finger final : public Hand {
 public:
  using Hand::Hand;
  void Press(const Engine::ObjectRef& control) override { Press(control, 0); }
  void HoldDown(const Engine::ObjectRef& control) override { Press(control, 40); }
  void GoBack() override { Press(Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Back")); }

 private:
  void Press(const Engine::ObjectRef& control, int frames) {
    constexpr Vec2 ROLL(5, 0);  // 1.3 mm
    const Vec2 place = Middle(control) - ROLL / 2.0f;
    Send({.What = Kind::TouchDown, .Id = 1, .Position = place});
    Send({.What = Kind::TouchMove, .Id = 1, .Position = place + ROLL});
    Wait(frames);
    Send({.What = Kind::TouchUp, .Id = 1, .Position = place + ROLL});
  }
};

class Mouse final : public Hand {
 public:
  using Hand::Hand;
  void Press(const Engine::ObjectRef& control) override {
    constexpr Vec2 SLIP(9, 0);
    const Vec2 place = Middle(control) - SLIP / 2.0f;
    Send({.What = Kind::PointerMove, .Position = place, .Delta = {1, 1}});
    Send({.What = Kind::PointerDown, .Position = place});
    Send({.What = Kind::PointerMove, .Position = place + SLIP, .Delta = SLIP});
    Send({.What = Kind::PointerUp, .Position = place + SLIP});
  }
  void HoldDown(const Engine::ObjectRef& control) override {  // the right mouse button moves a whole stack at once
    const Vec2 place = Middle(control);
    Send({.What = Kind::PointerMove, .Position = place, .Delta = {1, 1}});
    Send({.What = Kind::PointerDown, .Code = 2, .Position = place});
    Send({.What = Kind::PointerUp, .Code = 2, .Position = place});
  }
  void GoBack() override { Press(Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Back")); }
  void ReachForHud() override { Send({.What = Kind::KeyDown, .Code = uint16_t(Key::LeftAlt)}); }
  void LeaveHud() override { Send({.What = Kind::KeyUp, .Code = uint16_t(Key::LeftAlt)}); }
};

// Keys and pads: the mark is led to the control, always the way that it lies.
class Marker : public Hand {
 public:
  using Hand::Hand;
  void Press(const Engine::ObjectRef& control) override {
    if (Reach(control)) Push();
  }
  void HoldDown(const Engine::ObjectRef& control) override {
    if (Reach(control)) PushWhole();
  }

 protected:
  virtual void Step(Vec2 way) = 0;
  virtual void Push() = 0;
  virtual void PushWhole() = 0;

 private:
  bool Reach(const Engine::ObjectRef& control) {
    if (PlayTests::LeadMarkTo(control, [this](Vec2 way) { Step(way); })) return true;
    ADD_FAILURE() << "The mark does not reach " << control->Name;
    return false;
  }
};

class Keys final : public Marker {
 public:
  using Marker::Marker;
  bool Write(const Engine::ObjectRef& field, const char* text) override {
    Marker::Write(field, text);
    Type(Key::Tab);  // leaves the field: until then keys only type
    return true;
  }
  void GoBack() override { Type(Key::Escape); }
  void ReachForHud() override { Type(Key::Tab); }

 private:
  void Type(Key key) {
    Send({.What = Kind::KeyDown, .Code = uint16_t(key)});
    Send({.What = Kind::KeyUp, .Code = uint16_t(key)});
  }
  void Step(Vec2 way) override {
    Type(way.x > 0 ? Key::Right : way.x < 0 ? Key::Left : way.y > 0 ? Key::Up : Key::Down);
  }
  void Push() override { Type(Key::Return); }
  void PushWhole() override {
    Send({.What = Kind::KeyDown, .Code = uint16_t(Key::LeftShift)});
    Push();
    Send({.What = Kind::KeyUp, .Code = uint16_t(Key::LeftShift)});
  }
};

class Pad final : public Marker {
 public:
  using Marker::Marker;
  bool Write(const Engine::ObjectRef&, const char*) override { return false; }
  void GoBack() override { Type(PadButton::B); }
  void ReachForHud() override { Type(PadButton::Back); }

 private:
  void Type(PadButton button) {
    Send({.What = Kind::PadDown, .Code = uint16_t(button)});
    Send({.What = Kind::PadUp, .Code = uint16_t(button)});
  }
  void Step(Vec2 way) override {
    Type(way.x > 0 ? PadButton::Right : way.x < 0 ? PadButton::Left : way.y > 0 ? PadButton::Up : PadButton::Down);
  }
  void Push() override { Type(PadButton::A); }
  void PushWhole() override { Type(PadButton::X); }
};

// Types small letters, blanks, "\n" for Return and "\x1b" for Escape as quick people do: a key is let go only when the
// next ones are down.
struct QuickTyping {
  int FramesApart, KeysDown;  // 0 frames apart: the device is slow, and hears of all in one frame

  void Write(TestGame& game, std::string_view text) const {
    const auto send = [&](Engine::RawEvent event) { game.App().Window()->Received.Raise(event); };
    const auto keyOf = [](char letter) {
      return letter == ' '      ? Key::Space
             : letter == '\n'   ? Key::Return
             : letter == '\x1b' ? Key::Escape
                                : Key(int(Key::A) + letter - 'a');
    };
    for (size_t i = 0; i < text.size() + size_t(KeysDown); ++i) {
      if (i < text.size()) {
        send({.What = Kind::KeyDown, .Code = uint16_t(keyOf(text[i]))});
        if (text[i] >= ' ') send({.What = Kind::Text, .Text = std::string(1, text[i])});
        if (FramesApart > 0) game.Run(FramesApart);
      }
      if (i >= size_t(KeysDown)) send({.What = Kind::KeyUp, .Code = uint16_t(keyOf(text[i - size_t(KeysDown)]))});
    }
    game.Run(2);
  }
};
constexpr QuickTyping QUICK_TYPISTS[] = {{0, 1}, {0, 3}, {1, 1}, {1, 2}, {2, 1}};

// Runs `use` once with each device, until one of them fails for good.
template <class Use>
void WithEachHand(TestGame& game, Use use) {
  Finger finger(game);
  Mouse mouse(game);
  Keys keys(game);
  Pad pad(game);
  const std::pair<const char*, Hand*> hands[] = {
      {"fingers", &finger}, {"mouse", &mouse}, {"keys", &keys}, {"pad", &pad}};
  for (const auto& [name, hand] : hands) {
    SCOPED_TRACE(name);
    use(*hand);
    if (testing::Test::HasFatalFailure()) return;
  }
}

}  // namespace Qel::Quarvo
