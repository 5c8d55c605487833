// The HUD and the screens of a world, used four times: with fingers, with the mouse, with keys alone and with a pad.
#include <gtest/gtest.h>

#include "engine/platform/Key.h"
#include "engine/platform/Window.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"
#include "tests/ui/Hands.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Walks through the same screens with each kind of hand, then checks how screens that appear
// unasked deal with presses meant for the game. Use goes from the HUD through menu, effects,
// sleep, questions and death and back to the HUD. The other tests raise raw window events, because
// there the frame in which a press falls decides the outcome; 20 frames make a second. Deaths are
// caused by setting the health to 0 and waiting for their panel.
class DevicesTest : public SurvivalTest {
 protected:
  DevicesTest() { Game.Locator().GameSettings()->SetDifficulty(LevelDifficulty::Peaceful); }  // a blow closes screens
  static PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }
  // Searches the active panel only, so "Ok" is the button of whatever screen is on top.
  static Engine::ObjectRef Part(std::string_view name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  }

  // Each part starts on the HUD, so the way back there is asserted: after a failure, presses on
  // the wrong screen would tell nothing about this hand.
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
    // Closes the dialog by going back, which must not count as a refusal too, or the answers would
    // read "yes no no ".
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
    // The death panel is active before it takes presses, so a press right after the first wait
    // would be lost.
    Game.RunUntil([] { return UIManager::Instance().ActivePanel()->Answers(); }, 400);
    hand.Press(Part("Ok"));
    Game.RunUntil([this] { return Player().PlayerStats()->Health() > 0; }, 400);
    Game.Run(20);
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);
  }
};

TEST_F(DevicesTest, NoControlIsOutOfReach) {
  WithEachHand(Game, [this](Hand& hand) { Use(hand); });
}

// He fights, digs or drowns, and his next presses are still meant for that.
TEST_F(DevicesTest, WhatComesByItselfIsNotPressedAwayUnread) {
  struct Case {
    const char* Name;
    Kind Down, Up;
    uint16_t Code;
  };
  constexpr Case CASES[] = {{"finger", Kind::TouchDown, Kind::TouchUp, 0},
                            {"mouse", Kind::PointerDown, Kind::PointerUp, 0},
                            {"Return", Kind::KeyDown, Kind::KeyUp, uint16_t(Key::Return)},
                            {"Escape", Kind::KeyDown, Kind::KeyUp, uint16_t(Key::Escape)},
                            {"pad", Kind::PadDown, Kind::PadUp, uint16_t(PadButton::A)},
                            {"pad, back", Kind::PadDown, Kind::PadUp, uint16_t(PadButton::B)}};
  constexpr int HALF_A_SECOND = 10, REST = 31;  // frames
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const auto press = [&](int frames) {
      const Vec2 place = Engine::RectNode::Of(*Part("Ok")).PixelRect().Center();
      for (const Kind what : {c.Down, c.Up}) {
        Game.App().Window()->Received.Raise({.What = what, .Code = c.Code, .Position = place});
        Game.Run(frames);
      }
    };
    OneButtonPanelOptions message;
    message.OkButtonText = "Close";
    message.ComesByItself = true;
    UIManager::Instance().Show(PanelType::DialogPanel, message);
    Game.Run();
    // Each press is 5 frames down and 5 up, so the hands do not rest for half a second between two
    // of them and the dialog has to stay.
    for (int i = 0; i < 10; ++i) press(HALF_A_SECOND / 2);
    press(REST);  // holds it as long
    ASSERT_EQ(Active(), PanelType::DialogPanel);
    Game.Run(REST);
    // The hands have been still since the release, and now a single short press is enough, with
    // Escape and the pad's back button as well.
    press(1);
    EXPECT_EQ(Active(), PanelType::PlayerHUDPanel);
    Game.Run(HALF_A_SECOND);
  }
}

// The other screens that come by themselves wait for his hands; a death he has seen after two seconds.
TEST_F(DevicesTest, WhoPressesRespawnAgainAndAgainLivesWithinThreeSeconds) {
  struct Case {
    const char* Name;
    Kind Down, Up;
    uint16_t Code;
  };
  constexpr Case CASES[] = {{"finger", Kind::TouchDown, Kind::TouchUp, 0},
                            {"mouse", Kind::PointerDown, Kind::PointerUp, 0},
                            {"Return", Kind::KeyDown, Kind::KeyUp, uint16_t(Key::Return)},
                            {"pad", Kind::PadDown, Kind::PadUp, uint16_t(PadButton::A)}};
  constexpr int SECOND = 20;  // frames
  for (const Case& c : CASES)
    for (const int rhythm : {SECOND * 2 / 3, SECOND / 8}) {
      SCOPED_TRACE(c.Name + std::string(" every ") + std::to_string(rhythm) + " frames");
      Player().PlayerStats()->SetHealth(0);
      Game.RunUntil([] { return Active() == PanelType::DeathPanel; }, 400);
      const Vec2 place = Engine::RectNode::Of(*Part("Ok")).PixelRect().Center();
      int frames = 0;
      // Gives up after 200 frames, so that a panel which takes no press fails the upper bound
      // below and does not hang the test.
      for (; Player().PlayerStats()->Health() <= 0 && frames < 10 * SECOND; ++frames) {
        const int step = frames % rhythm;
        if (step < 2)
          Game.App().Window()->Received.Raise({.What = step ? c.Up : c.Down, .Code = c.Code, .Position = place});
        Game.Run();
      }
      // The loop may end right after a press; this release keeps the button from being held into
      // the next round.
      Game.App().Window()->Received.Raise({.What = c.Up, .Code = c.Code, .Position = place});
      EXPECT_GT(frames, SECOND) << "he has read of what he died";
      EXPECT_LE(frames, 3 * SECOND);
      Game.RunUntil([] { return Active() == PanelType::PlayerHUDPanel; }, 400);
      Game.Run(SECOND);
    }
}

// The way out of the world lies where he may have fought: he sees first that only Respawn is lit.
TEST_F(DevicesTest, WhoFightsOnAfterHisDeathDoesNotLeaveTheWorldUnread) {
  constexpr int SECOND = 20;  // frames
  Player().PlayerStats()->SetHealth(0);
  Game.RunUntil([] { return Active() == PanelType::DeathPanel; }, 400);
  const Vec2 place = Engine::RectNode::Of(*Part("Cancel")).PixelRect().Center();
  const auto isLit = [](std::string_view button) { return Part(button)->Find<Engine::Control>()->IsInteractable(); };
  const Panel* death = UIManager::Instance().ActivePanel();
  int frames = 0;
  for (; UIManager::Instance().ActivePanel() == death && frames < 10 * SECOND; ++frames) {
    // Looks at the buttons in frame 60 only, three seconds in; in other frames the first half is
    // true already.
    EXPECT_TRUE(frames != 3 * SECOND || (isLit("Ok") && !isLit("Cancel")));
    // One frame presses and the two after it release, so the presses go on without a rest. Cancel
    // still has to take one between 4 and 6 seconds, frames 80 and 120.
    Game.App().Window()->Received.Raise(
        {.What = frames % 3 ? Kind::PointerUp : Kind::PointerDown, .Code = 0, .Position = place});
    Game.Run();
  }
  EXPECT_GT(frames, 4 * SECOND);
  EXPECT_LT(frames, 6 * SECOND) << "whoever presses there again and again means it";
}

TEST_F(DevicesTest, WhoClosesAQuestionOverHisDeathNeedNotWaitAgain) {
  Player().PlayerStats()->SetHealth(0);
  Game.RunUntil([] { return Active() == PanelType::DeathPanel; }, 400);
  EXPECT_FALSE(Part("Ok")->Find<Engine::Control>()->IsInteractable());
  Game.RunUntil([] { return UIManager::Instance().ActivePanel()->Answers(); }, 400);
  // Lies over the death panel after its wait has run out. The wait belongs to the death and not to
  // each showing, so Ok is lit as soon as the question closes, without another frame.
  UIManager::Instance().Show(PanelType::DialogPanel, OneButtonPanelOptions());
  UIManager::Instance().RaiseBackClicked();
  ASSERT_EQ(Active(), PanelType::DeathPanel);
  EXPECT_TRUE(Part("Ok")->Find<Engine::Control>()->IsInteractable());
}

}  // namespace
}  // namespace Qel::Quarvo
