// The HUD and the screens of a world, used four times: with fingers, with the mouse, with keys alone and with a pad.
#include <gtest/gtest.h>

#include "engine/input/Input.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "tests/support/TestGame.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Key;
using Engine::PadButton;
using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

class Hand {
 public:
  explicit Hand(TestGame& game) : _game(game) {}
  virtual ~Hand() = default;
  virtual void Press(const Engine::ObjectRef& control) = 0;
  virtual void GoBack() = 0;
  virtual void ReachForHud() {}  // so that its buttons can be pressed
  virtual void LeaveHud() {}

 protected:
  void Send(Engine::RawEvent event) {
    _game.App().Window()->Received.Raise(event);
    _game.Run();
  }
  static Vec2 Middle(const Engine::ObjectRef& control) { return Engine::RectNode::Of(*control).PixelRect().Center(); }

 private:
  TestGame& _game;
};

class Finger final : public Hand {
 public:
  using Hand::Hand;
  void Press(const Engine::ObjectRef& control) override {
    const Vec2 place = Middle(control);
    Send({.What = Kind::TouchDown, .Id = 1, .Position = place});
    Send({.What = Kind::TouchUp, .Id = 1, .Position = place});
  }
  void GoBack() override { Press(Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Back")); }
};

class Mouse final : public Hand {
 public:
  using Hand::Hand;
  void Press(const Engine::ObjectRef& control) override {
    const Vec2 place = Middle(control);
    Send({.What = Kind::PointerMove, .Position = place, .Delta = {1, 1}});
    Send({.What = Kind::PointerDown, .Position = place});
    Send({.What = Kind::PointerUp, .Position = place});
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
    for (int step = 0; step < 40; ++step) {
      const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
      const Engine::ObjectRef now = mark ? mark->Parent() : nullptr;
      if (now == control) return Push();
      const Vec2 way = now ? Middle(control) - Middle(now) : Vec2(0, -1);
      const bool isAcross = std::abs(way.x) > std::abs(way.y);
      Step(isAcross ? Vec2(std::copysign(1.0f, way.x), 0) : Vec2(0, std::copysign(1.0f, way.y)));
      if (now && mark->Parent() == now)
        Step(isAcross ? Vec2(0, std::copysign(1.0f, way.y)) : Vec2(std::copysign(1.0f, way.x), 0));
    }
    ADD_FAILURE() << "The mark does not reach " << control->Name;
  }

 protected:
  virtual void Step(Vec2 way) = 0;
  virtual void Push() = 0;
};

class Keys final : public Marker {
 public:
  using Marker::Marker;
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
};

class Pad final : public Marker {
 public:
  using Marker::Marker;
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
};

class DevicesTest : public SurvivalTest {
 protected:
  static PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }
  static Engine::ObjectRef Part(std::string_view name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  }

  void Use(Hand& hand) {
    UIManager& screens = UIManager::Instance();
    hand.ReachForHud();
    hand.Press(Part("Menu"));
    hand.LeaveHud();
    ASSERT_EQ(Active(), PanelType::GameMenuPanel);
    hand.Press(Part("Options"));
    ASSERT_EQ(Active(), PanelType::SettingsPanel);
    hand.GoBack();
    ASSERT_EQ(Active(), PanelType::GameMenuPanel);
    hand.Press(Part("Resume"));
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);

    EffectsPanelOptions effects;
    effects.Effects = Player().PlayerMob()->Effects();
    screens.Show(PanelType::EffectsPanel, std::move(effects));
    Game.Run(2);
    hand.GoBack();
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);

    screens.Show(PanelType::SleepPanel);
    Game.Run(2);
    hand.Press(Part("GetUp"));
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);

    std::string answers;
    TwoButtonPanelOptions question;
    question.OkButtonAction = [&] {
      answers += "yes ";
      screens.RaiseBackClicked();
    };
    question.CancelButtonAction = [&] { answers += "no "; };
    for (const char* button : {"Ok", "Cancel"}) {
      screens.Show(PanelType::DialogPanel, question);
      Game.Run(2);
      hand.Press(Part(button));
    }
    EXPECT_EQ(answers, "yes no ");

    Player().PlayerStats()->SetHealth(0);
    Game.RunUntil([] { return Active() == PanelType::DeathPanel; }, 400);
    Game.Run(2);
    hand.Press(Part("Ok"));
    Game.RunUntil([this] { return Player().PlayerStats()->Health() > 0; }, 400);
    Game.Run(20);
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);
  }
};

TEST_F(DevicesTest, NoControlIsOutOfReach) {
  Finger finger(Game);
  Mouse mouse(Game);
  Keys keys(Game);
  Pad pad(Game);
  const std::pair<const char*, Hand*> hands[] = {
      {"fingers", &finger}, {"mouse", &mouse}, {"keys", &keys}, {"pad", &pad}};
  for (const auto& [name, hand] : hands) {
    SCOPED_TRACE(name);
    Use(*hand);
    if (HasFatalFailure()) return;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
