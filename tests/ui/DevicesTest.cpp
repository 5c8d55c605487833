// The HUD and the screens of a world, used four times: with fingers, with the mouse, with keys alone and with a pad.
#include <gtest/gtest.h>

#include "engine/frame/Time.h"
#include "engine/platform/Key.h"
#include "engine/platform/Window.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "tests/ui/Hands.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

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
    Game.RunUntil([] { return UIManager::Instance().ActivePanel()->HearsKeys(); }, 400);
    hand.Press(Part("Ok"));
    Game.RunUntil([this] { return Player().PlayerStats()->Health() > 0; }, 400);
    Game.Run(20);
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);
  }
};

TEST_F(DevicesTest, NoControlIsOutOfReach) {
  WithEachHand(Game, [this](Hand& hand) { Use(hand); });
}

// He drowns, and goes on pressing the key for "up".
TEST_F(DevicesTest, KeysOfTheFightDoNotAnswerADeath) {
  const auto press = [this] {
    for (const auto what : {Engine::RawEvent::Kind::KeyDown, Engine::RawEvent::Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::Space)});
      Game.Run();
    }
  };
  Player().PlayerStats()->SetHealth(0);
  Game.RunUntil([] { return Active() == PanelType::DeathPanel; }, 400);
  const double shown = Engine::Time::Now();
  while (Engine::Time::Now() < shown + 0.8) press();
  EXPECT_EQ(Active(), PanelType::DeathPanel);
  while (Engine::Time::Now() < shown + 1) Game.Run();
  press();
  Game.RunUntil([this] { return Player().PlayerStats()->Health() > 0; }, 400);
}

}  // namespace
}  // namespace Qel::Quarvo
