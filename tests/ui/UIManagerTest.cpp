// The real manager with the real screens: single rules, and thousands of random calls after which all must still fit.
#include <gtest/gtest.h>

#include "engine/base/Random.h"
#include "engine/platform/Window.h"
#include "engine/ui/Backdrop.h"
#include "engine/ui/Button.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/ILoadingScreen.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Screens for this test beside the real ones: they note what happens to them.
std::string seen;

// Writes "+" after the base class has opened and "-" before it closes. A page inside a screen is
// handled by the base class, so it appears before its screen when opening, as in "+8 +7", and
// after it when closing, as in "-7 -8".
template <PanelType TYPE_, bool IS_OVERLAY = false, bool IS_INNER = false>
class Plain : public Panel {
 public:
  static constexpr PanelType TYPE = TYPE_;
  PanelType Type() const override { return TYPE; }
  bool CanOverlay() const override { return IS_OVERLAY; }
  bool IsInnerPanel() const override { return IS_INNER; }
  void Open(PanelParams options) override {
    Panel::Open(std::move(options));
    seen += "+" + std::to_string(int(TYPE)) + " ";
  }
  void Close(bool bySystemButton) override {
    // Closing a screen that is not open leaves no trace, so the text shows real changes and not
    // the number of calls.
    if (IsOpen()) seen += "-" + std::to_string(int(TYPE)) + " ";
    Panel::Close(bySystemButton);
  }
};
using Settings = Plain<PanelType::SettingsPanel>;                  // number 7 in the expected texts
using Wiki = Plain<PanelType::WikiPanel>;                          // number 64
using Journal = Plain<PanelType::QuestCompletedPanel, true>;       // number 57; covers others
using Page = Plain<PanelType::GameSettingsSubPanel, false, true>;  // number 8; lies in the settings

// Hangs the page into the settings as an inner panel, so that it opens and closes with them and
// has no place of its own in the history.
struct SettingsWithPage : Settings {
  void OnCreate() override { InnerPanels.emplace_back(PanelType::GameSettingsSubPanel, InnerPanelContainer()); }
};

// Throws only while it is open, and before the base class has a chance to close it. Whatever ends
// up closed afterwards was closed by the manager.
struct Broken : Plain<PanelType::InfoPanel> {
  void Close(bool) override {
    if (IsOpen()) throw std::runtime_error("It does not close");
  }
};

class UIManagerTest : public testing::Test {
 protected:
  // The test screens are registered once the game and its manager exist. One frame then runs and
  // the notes are cleared, so each test starts with an empty text.
  UIManagerTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen) {
    Screens().Register<SettingsWithPage>();
    Screens().Register<Wiki>();
    Screens().Register<Journal>();
    Screens().Register<Page>();
    Screens().Register<Broken>();
    Game.Run();
    seen.clear();
  }
  static UIManager& Screens() { return UIManager::Instance(); }
  // None stands for having no active screen, so a comparison fails properly instead of reading
  // through a null pointer.
  static PanelType Active() { return Screens().ActivePanel() ? Screens().ActivePanel()->Type() : PanelType::None; }
  // Raises both events without running a frame. A test that needs a frame for the effect must call
  // Game.Run itself.
  void Type(Engine::Key key) {
    using Kind = Engine::RawEvent::Kind;
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(key)});
    Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = uint16_t(key)});
  }

  TestGame Game;
};

TEST_F(UIManagerTest, TheWayBackPassesWhatCoveredAndWhatWasCovered) {
  Screens().Show(PanelType::WikiPanel);
  Screens().Show(PanelType::QuestCompletedPanel);
  EXPECT_EQ(seen, "+64 +57 ") << "an overlay leaves the screen below open";
  Screens().Show(PanelType::SettingsPanel);
  // A screen that is no overlay closes everything before it opens: first the overlay 57, then 64
  // below it, then come the page and the settings around it.
  EXPECT_EQ(seen, "+64 +57 -57 -64 +8 +7 ");
  seen.clear();
  Screens().RaiseBackClicked();
  // Going back restores the pair together, the covered screen before the overlay, so that the
  // overlay ends up on top again.
  EXPECT_EQ(seen, "-7 -8 +64 +57 ") << "first what lies below";
  Screens().RaiseBackClicked();
  EXPECT_EQ(Active(), PanelType::WikiPanel);
  Screens().RaiseBackClicked();
  EXPECT_EQ(Active(), PanelType::GameModePanel);
}

// Three screens are in play: the settings wait closed in the history, the wiki is open but
// covered, and the journal covers it.
TEST_F(UIManagerTest, LateEventsCloseOnlyTheirOwnScreen) {
  Screens().Show(PanelType::SettingsPanel);
  Screens().Show(PanelType::WikiPanel);
  Screens().Show(PanelType::QuestCompletedPanel);
  EXPECT_FALSE(Screens().CloseIfActive(PanelType::SettingsPanel)) << "it is closed, and waits in the history";
  // A covered screen still counts as active here. Closing it takes the journal along, and the
  // settings come back from the history.
  EXPECT_TRUE(Screens().CloseIfActive(PanelType::WikiPanel)) << "with what covers it";
  EXPECT_EQ(Active(), PanelType::SettingsPanel);
  Screens().SkipPreviousPanel();
  // The main screen must be found even after an entry of the history has been skipped.
  Screens().ReturnToMainPanel();
  EXPECT_EQ(Active(), PanelType::GameModePanel);
}

TEST_F(UIManagerTest, AScreenThatCannotOpenIsLeft) {
  Testing::ExpectedLog log("needs its two buttons");
  Screens().Show(PanelType::WikiPanel);
  // The death screen is shown without the options it needs, so opening it fails with the expected
  // message, and the manager must return to the screen before.
  Screens().Show(PanelType::DeathPanel);
  EXPECT_EQ(Active(), PanelType::WikiPanel);
}

TEST_F(UIManagerTest, AScreenThatCannotCloseIsLeftAllTheSame) {
  Testing::ExpectedLog log("It does not close");
  // The failing screen lies below an overlay, so the error comes in the middle of closing two
  // screens and must not stop the third from opening.
  Screens().Show(PanelType::InfoPanel);
  Screens().Show(PanelType::QuestCompletedPanel);
  Screens().Show(PanelType::WikiPanel);  // closes both
  EXPECT_EQ(Active(), PanelType::WikiPanel);
  EXPECT_FALSE(Screens().GetPanel(PanelType::InfoPanel)->IsOpen());
  // Both the state and the visible object are checked, since a screen marked as closed could still
  // be drawn.
  EXPECT_FALSE(Screens().GetPanel(PanelType::InfoPanel)->Root()->IsActive());
}

// Else an outfit would be bought again, or a plan downloaded twice, by whoever presses the key once more.
TEST_F(UIManagerTest, KeysPressNothingThatAPleaseWaitCovers) {
  UIManager& screens = Screens();
  ILoadingScreen& loading = *Game.Locator().LoadingScreen();
  // Each pair begins and ends one kind of waiting, the spinner or the blocker of the loading
  // screen, and both must hold back keys in the same way.
  const std::pair<std::function<void()>, std::function<void()>> waits[] = {
      {[&] { screens.SpinnerPanel.Open({}); }, [&] { screens.SpinnerPanel.Close(); }},
      {[&] { loading.OpenBlocker(); }, [&] { loading.Advance(LoadingScreenType::Blocker); }}};
  for (const auto& [begin, end] : waits) {
    int pressed = 0;
    screens.Show(PanelType::SkinsPanel);
    const auto button = Engine::FindPart(screens.ActivePanel()->Root(), "RandomName")->Find<Engine::Button>();
    const Engine::Subscription clicks = button->Clicked.Subscribe([&] { ++pressed; });
    // Return presses the marked control, so without this the first press would not reach the
    // button.
    screens.MarkControl(button);
    const auto press = [&] {
      Type(Engine::Key::Return);
      Game.Run(3);
    };
    Game.Run(3);
    press();
    EXPECT_EQ(pressed, 1);
    begin();
    Game.Run(3);
    press();
    // The count stays at 1 while the cover is there, and the button is still the marked one.
    EXPECT_EQ(pressed, 1);
    bool isAnswered = false;
    OneButtonPanelOptions question;
    question.OkButtonAction = [&] {
      isAnswered = true;
      screens.RaiseBackClicked();
    };
    // A question opened during the wait must still be answerable, so its button gets the key
    // although the cover is up. Its action also closes it again.
    screens.Show(PanelType::DialogPanel, question);  // lies above
    Game.Run(3);
    press();
    EXPECT_TRUE(isAnswered);
    end();
    // The cover gets 20 frames to go away. The next press then reaches the old button, and the
    // count rises to 2.
    Game.Run(20);
    press();
    EXPECT_EQ(pressed, 2);
    screens.ReturnToMainPanel();
  }
}

TEST_F(UIManagerTest, TheWorldBeginsAlsoWhenItsLastColumnsDoNotCome) {
  Game.Enter();
  IWorld& world = *Game.Locator().World();
  Game.RunUntil([&] { return world.IsWorldBuilded() && Screens().LoadingScreenPanel.Pending() == 0; });
  world.SetIsWorldBuilded(false);  // as after a portal
  // Two columns are announced and only one arrives, so one stays pending for good. After 20 frames
  // the world still waits, and later it must begin all the same and clear the count.
  Game.Locator().LoadingScreen()->Open({.ScreenType = LoadingScreenType::RenderChunkNearPlayer, .Count = 2});
  Game.Locator().LoadingScreen()->Advance(LoadingScreenType::RenderChunkNearPlayer);
  Game.Run(20);
  EXPECT_FALSE(world.IsWorldBuilded());
  Game.RunUntil([&] { return world.IsWorldBuilded(); });
  EXPECT_EQ(Screens().LoadingScreenPanel.Pending(), 0);
}

TEST_F(UIManagerTest, BehindAQuestionIsTheScreenThatAsksIt) {
  Game.Enter();
  Game.RunUntil([] { return Screens().LoadingScreenPanel.Pending() == 0; });
  // Searches from the active screen on each call, because a question may lie in another layer than
  // the menu and have a backdrop of its own.
  const auto blur = [] {
    const Engine::ObjectRef layer = Screens().ActivePanel()->Root()->Parent();
    return layer->Child("Background")->Find<Engine::Backdrop>(true);
  };
  Screens().Show(PanelType::GameMenuPanel);
  Game.Run(3);
  ASSERT_TRUE(blur()->IsTaken());
  Screens().Show(PanelType::DialogPanel, TwoButtonPanelOptions());
  EXPECT_FALSE(blur()->IsTaken()) << "the world alone, as behind the menu";
  Game.Run(3);
  Screens().RaiseBackClicked();
  Game.Run(3);
  EXPECT_TRUE(blur()->IsTaken());
}

// After each call one screen is active and open, at most one other lies open below it, and the player can move exactly
// when the active one lets him.
TEST_F(UIManagerTest, NoOrderOfCallsLosesTheWay) {
  // The fixed seed gives the same calls in each run, so a step number from a failure leads to the
  // same place again.
  Engine::Random chance(7);
  constexpr PanelType TYPES[] = {PanelType::SettingsPanel,       PanelType::WikiPanel,
                                 PanelType::QuestCompletedPanel, PanelType::GameMenuPanel,
                                 PanelType::DeathPanel,          PanelType::DialogPanel,
                                 PanelType::AlertPanel,          PanelType::GameSettingsSubPanel};
  // The death screen, the dialog and the alert get options made for them. The other types are
  // opened with null.
  auto options = [](PanelType type) -> PanelParams {
    if (type == PanelType::DeathPanel) return std::make_shared<DeathPanelOptions>();
    if (type == PanelType::DialogPanel) return std::make_shared<TwoButtonPanelOptions>();
    if (type == PanelType::AlertPanel) return std::make_shared<AlertPanelOptions>("Something");
    return nullptr;
  };
  for (int world = 0; world < 2; ++world) {
    Game.Enter();
    Game.RunUntil([] { return Screens().LoadingScreenPanel.Pending() == 0; });
    for (int step = 0; step < 1500; ++step) {
      // Type and action are drawn in each step, even when the action has no use for the type.
      const PanelType type = TYPES[chance.Next(int(std::size(TYPES)))];
      const int what = chance.Next(12);
      if (what < 5) Screens().Show(type, options(type));
      if (what == 5) Screens().RaiseBackClicked();
      if (what == 6) Type(Engine::Key::Escape);
      if (what == 7) Screens().CloseIfActive(type);
      // Returning to the main screen happens in only one of 48 steps on average, so that the
      // history has time to grow long.
      if (what == 8 && chance.Next(4) == 0) Screens().ReturnToMainPanel();
      if (what == 9) Screens().SkipPreviousPanel();
      if (what == 10) Type(Engine::Key::Down);
      if (what == 11) Game.Run();

      const Panel* active = Screens().ActivePanel();
      ASSERT_TRUE(active && active->IsOpen()) << step;
      int below = 0;
      // Goes through all panel types and not just those shown here, skipping types without a
      // panel. Inner panels are left out, as they are open along with their screen.
      for (const PanelType other : KitloCore::ValuesOf<PanelType>())
        if (const Panel* panel = Screens().GetPanel(other); panel && panel != active && !panel->IsInnerPanel())
          below += panel->IsOpen();
      // Only below an overlay may another screen be open, and then just one.
      ASSERT_LE(below, active->CanOverlay() ? 1 : 0) << step << ", under " << ToString(active->Type());
      ASSERT_EQ(Game.Locator().InputController()->InGameplay(), active->PlayerCanMoveWhileOpen())
          << step << ", " << ToString(active->Type());
    }
    // Going back again and again must end at the player's own screen. The limit keeps a way back
    // that runs in circles from hanging the test.
    for (int i = 0; i < 3000 && Active() != PanelType::PlayerHUDPanel; ++i) Screens().RaiseBackClicked();
    EXPECT_EQ(Active(), PanelType::PlayerHUDPanel);
    // The world is left with the menu open, and the second round shows whether anything of the
    // first remains.
    Screens().Show(PanelType::GameMenuPanel);
    Game.Leave();
    EXPECT_EQ(Active(), PanelType::GameModePanel);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
