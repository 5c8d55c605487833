// The buttons over the world, and the screens to which they lead.
#include <algorithm>
#include <cmath>

#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "services/console/ConsoleController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherController.h"
#include "ui/framework/UIManager.h"
#include "ui/wiki/WikiPanel.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using namespace Directions;
using Engine::Button;
using Utils = PlayTestUtils;

// Each test enters a world of its own and works the panels through their test interfaces. The
// private Check methods hold the steps that the creative and the survival tests share; they expect
// the world to be entered already.
class PlayTestHUDPanel final : public PlayTestAPI {
 public:
  // The service of the preceding test is dropped before the common set-up runs, so a test has one
  // only if it creates it itself.
  void SetUp() override {
    _online.reset();
    PlayTestAPI::SetUp();
  }

  void ClickMovementButtonsCreative() {
    EnterCreative();
    ClickMovementButtons();
  }
  void ClickMovementButtonsSurvival() {
    EnterSurvival();
    ClickMovementButtons();
  }

  void CheckConsolePanel() {
    EnterCreative();
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ClickConsolePanel(); });
    // Declared before the subscription, so it is destroyed after it and the handler never writes
    // to a dead string.
    std::string echo;
    // Must stand before the message is sent, or the line would pass unheard.
    const Engine::Subscription commands =
        Services().ConsoleController()->CommandsUpdate.Subscribe([&](const std::string& text) { echo = text; });
    UIAPICall<IPlayConsolePanelTest>([](IPlayConsolePanelTest& console) {
      console.WriteMessage("/help");
      console.SendMessage();
    });
    Assert::AreEqual(std::string("/help"), echo, "The console has not taken the line");
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::ConsolePanel);
  }

  // Goes through the offer twice: the first time he leaves it, the second time he watches the
  // video and must reach the panel where the reward is claimed.
  void CheckFreeCoinsPanel() {
    // The service has to exist before the world is entered.
    _online.emplace();
    EnterCreative();
    ShowRightPanel();
    // The button may not be ready at once, and a click before that could come to nothing.
    WaitAPICallUntil<IPlayTestPlayerHUDPanel>(
        [](IPlayTestPlayerHUDPanel& hud) { return hud.FreeCoinsButton().IsReady(); });
    const auto open = [this] {
      Hud([](IPlayTestPlayerHUDPanel& hud) { hud.FreeCoinsButton().ClickFretCoins(); });
      WaitForSeconds(1);
    };
    using Offer = IPlayTestRewardedVideoWatchPanel;
    open();
    UIAPICall<Offer>([](Offer& offer) { offer.ClickExit(); });
    WaitFrame();
    EnsuresPanelNotExists(PanelType::RewardedVideoWatchPanel);
    open();
    UIAPICall<Offer>([](Offer& offer) { offer.ClickWatch(); });
    WaitFrame();
    Assert::IsTrue(Utils::IsActive("AdSimulator/Video"), "No video begins");
    // This is the button of the offer, which still lies behind the video. It is not the one
    // clicked below, which belongs to the video itself.
    Engine::Ref<Button> watch;
    Engine::Bind(UIManager::Instance().ActivePanel()->Root(), "Watch", watch);
    Assert::IsTrue(!watch->IsInteractable(), "A key could begin another video behind this one");
    Utils::Click<Button>("AdSimulator/Video/Watch");
    WaitForPanel(PanelType::RewardedVideoClaimPanel);
  }

  // Switches through the three ways of building and reads the game setting after each click. The
  // modes differ from row to row, so a dead button is noticed: if ToggleLine did nothing, the
  // setting would still be 2 where 1 is expected.
  void CheckBuildMode() {
    EnterCreative();
    ShowRightPanel();
    using Picker = IPlayTestPlayerHUDBuildPanel;
    struct Row {
      void (Picker::*Toggle)(bool);
      int Mode;
      const char* Name;
    };
    Hud([](IPlayTestPlayerHUDPanel& hud) {
      hud.BuildModePanel().TogglePanelFolded(true);
      // Only the first entry needs to name Row, as the type of the list is deduced from it. Single
      // blocks come last, so the test ends with mode 0.
      for (auto [toggle, mode, name] : {Row{&Picker::ToggleRect, 2, "rectangles"},
                                        {&Picker::ToggleLine, 1, "lines"},
                                        {&Picker::ToggleSingle, 0, "blocks"}}) {
        (hud.BuildModePanel().*toggle)(true);
        Assert::AreEqual(mode, Services().GameSettings()->BuildMode(), std::string("He does not build ") + name);
      }
    });
    CloseActivePanel();
    WaitFrame();
  }

  // Rain and snow are read back from the controller right after each switch. Snow is chosen while
  // rain is still on, so it has to replace it.
  void CheckWeather() {
    EnterCreative();
    ShowRightPanel();
    WeatherController& sky = *Services().WeatherController();
    int flashes = 0;
    // Subscribed before the click, as a strike is only counted while someone listens.
    const Engine::Subscription lightning = sky.OnLightning.Subscribe([&](LightningType, Vector3i, bool) { ++flashes; });
    Hud([&](IPlayTestPlayerHUDPanel& hud) {
      IPlayTestPlayerHUDWeatherPanel& weather = hud.WeatherPanel();
      weather.TogglePanelFolded(true);
      weather.ToggleRain(true);
      Assert::AreEqual(WeatherType::Rain, sky.WeatherType(), "It does not rain");
      weather.ToggleSnow(true);
      Assert::AreEqual(WeatherType::Snow, sky.WeatherType(), "It does not snow");
      weather.ClickLightning();
    });
    // Exactly one strike is expected, so a second one from elsewhere would fail the test too.
    Assert::AreEqual(1, flashes, "No lightning has struck");
    CloseActivePanel();
    WaitFrame();
  }

  void CheckMapAndCompasCreative() {
    EnterCreative();
    CheckMapAndCompass();
  }
  void CheckMapAndCompasSurviaval() {
    EnterSurvival();
    CheckMapAndCompass();
  }

  void CheckWikiPanelCreative() {
    EnterCreative();
    CheckWiki();
  }
  void CheckWikiSurvival() {
    EnterSurvival();
    CheckWiki();
  }

  void CheckWayPointsPanelCreative() {
    EnterCreative();
    CheckWayPoints();
  }
  void CheckWayPointsPanelSurvival() {
    EnterSurvival();
    CheckWayPoints();
  }

  // The journal of a new player must hold exactly one quest: index 0 can be clicked, index 1
  // cannot. The panels then close in reverse order, from the description back to the journal and
  // from there to the world.
  void CheckQuestJournal() {
    EnterSurvival();
    ShowRightPanel();
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.QuestJournalButton().Click(); });
    WaitForSeconds(1);
    UIAPICall<IPlayTestQuestJournalPanel>([](IPlayTestQuestJournalPanel& journal) {
      Assert::IsTrue(journal.ClickQuest(0), "The journal is empty");
      Assert::IsFalse(journal.ClickQuest(1), "A new player has more than one quest");
    });
    WaitForPanel(PanelType::QuestDescriptionPanel);
    CloseActivePanel();
    WaitForPanel(PanelType::QuestJournalPanel);
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::QuestJournalPanel);
    WaitFrame();
  }

  // Buys one thing from each of four tabs. Each purchase must both bring the item into the
  // backpack and lower the balance.
  void CheckItemShop() {
    _online.emplace();
    EnterSurvival();
    // Enough coins for all four purchases, so that a refusal cannot come from an empty purse.
    _online->Service.SetCoins(10000);
    ShowRightPanel();
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ClickItemShop(); });
    WaitForSeconds(1);
    struct Good {
      PlayTestItemShopPanelTab Tab;
      ItemId Id;
    };
    for (auto [tab, id] : {Good{PlayTestItemShopPanelTab::Armor, ItemId::Iron_Helmet},
                           {PlayTestItemShopPanelTab::Weapon, ItemId::Iron_Sword},
                           {PlayTestItemShopPanelTab::Block, ItemId::Block_of_Diamond},
                           {PlayTestItemShopPanelTab::Misc, ItemId::Egg}}) {
      // Read anew in each round, so each price is measured against the balance just before it and
      // not against the first 10000.
      const int coins = _online->Service.Coins();
      UIAPICall<IPlayTestItemShopPanel>(PanelType::ItemShopSurvivalPanel, [&](IPlayTestItemShopPanel& shop) {
        shop.SwitchShopTab(tab);
        Assert::IsTrue(shop.SelectShopItem(id, 0), "The shop does not sell " + ToString(id));
        shop.ClickBuy();
      });
      // Counts by id alone. This proves a purchase only because a new player has none of these
      // four things beforehand.
      const auto isThere = [&] {
        return Utils::Player().Backpack()->GetItemsCount([&](const Item& item) { return item.ItemId == id; }) > 0;
      };
      // The goods need not arrive at once; the balance is compared only when they are there.
      Utils::WaitForConditionTrue({}, isThere);
      Assert::IsTrue(_online->Service.Coins() < coins, "Nothing was paid for " + ToString(id));
    }
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::ItemShopSurvivalPanel);
    WaitFrame();
  }

 private:
  // Filled only by the tests that need coins or offers. SetUp empties it again.
  std::optional<OnlineWorld> _online;

  void Hud(const std::function<void(IPlayTestPlayerHUDPanel&)>& action) { UIAPICall<IPlayTestPlayerHUDPanel>(action); }
  void ShowRightPanel() {
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ToggleRightPanel(true); });
  }
  // For buttons that are clicked by name and lead to a panel; returns only when that panel is
  // there.
  void OpenFromHud(std::string_view button, PanelType screen) {
    Hud([&](IPlayTestPlayerHUDPanel& hud) { hud.Click(button); });
    WaitForPanel(screen);
  }

  // Presses and releases the buttons for walking, jumping, flying and sneaking, then checks that
  // the player is back near his start. It serves both kinds of world, so the flying part asserts
  // nothing by itself.
  void ClickMovementButtons() {
    const Engine::Vec3 start = Utils::Player().TrPosition();
    Hud([](IPlayTestPlayerHUDPanel& hud) {
      // Each press has its release, and each direction is followed later by its opposite, so the
      // steps cancel out. The presses overlap: forward goes down while left is still held, and
      // left is let go first.
      for (auto [direction, state] : {std::pair(LEFT, true),
                                      {FORWARD, true},
                                      {LEFT, false},
                                      {FORWARD, false},
                                      {RIGHT, true},
                                      {BACK, true},
                                      {RIGHT, false},
                                      {BACK, false}})
        hud.ClickMove(direction, state);
    });
    WaitFrame();
    const auto jump = [](IPlayTestPlayerHUDPanel& hud) { hud.ClickJump(); };
    Hud(jump);
    // Early enough to catch him in the air: 0.2 seconds after the click he must be more than 0.3
    // above the start.
    WaitForSeconds(0.2);
    Assert::IsTrue(Utils::Player().TrPosition().y > start.y + 0.3f, "He does not jump");
    // Together with the 0.2 seconds before, this gives him a full second to come down before the
    // next jump.
    WaitForSeconds(0.8);
    Hud(jump);
    WaitFrame();
    Hud([&](IPlayTestPlayerHUDPanel& hud) {
      // Down is held for a second from here and let go in the next call.
      jump(hud);
      hud.ClickFlyUp(false);
      hud.ClickFlyDown(true);
    });
    WaitForSeconds(1);
    Hud([&](IPlayTestPlayerHUDPanel& hud) {
      hud.ClickFlyDown(false);
      jump(hud);
    });
    WaitFrame();
    const auto checkSneaking = [](bool isOn) {
      Assert::AreEqual(isOn, Utils::Player().PlayerMob()->IsSneaking(), "Does he sneak?");
    };
    Hud([&](IPlayTestPlayerHUDPanel& hud) {
      jump(hud);
      hud.ToggleSneaking();
    });
    WaitFrame();
    checkSneaking(true);
    // Sneaking is on at this point, so the three clicks must give off, on, off. Only the first is
    // followed by a pause of a second; the other two ask for no extra time. He ends up standing,
    // as he began.
    bool isOn = false;
    for (double pause : {1.0, 0.0, 0.0}) {
      Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ToggleSneaking(); });
      WaitForSeconds(pause);
      checkSneaking(isOn);
      isOn = !isOn;
    }
    const Engine::Vec3 way = Utils::Player().TrPosition() - start;
    // Height is left out, so jumping and flying do not count. Ways of 0.3 in both x and z make
    // about 0.42 and pass; 0.4 in both make about 0.57 and fail. A direction that was never
    // released would carry him past the limit during the pauses.
    Assert::IsTrue(std::hypot(way.x, way.z) < 0.5f, "A button is still held: the player walks by himself");
  }

  // Opens and closes the map, then shows and hides the compass. The compass is part of the HUD and
  // no panel of its own, so it is looked up by its path.
  void CheckMapAndCompass() {
    ShowRightPanel();
    OpenFromHud("Map", PanelType::MinimapPanel);
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::MinimapPanel);
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ToggleCompass(true); });
    WaitForSeconds(1);
    Assert::IsTrue(Utils::IsActive("PlayerHUDPanel/Compass"), "There is no compass");
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ToggleCompass(false); });
    WaitForSeconds(1);
    Assert::IsFalse(Utils::IsActive("PlayerHUDPanel/Compass"), "The compass does not hide");
    CloseActivePanel();
    WaitFrame();
  }

  // Compares three lists: the first category, the one after it, and the first again under a search
  // word. The description is opened in between, and closing it must lead back to the same
  // category.
  void CheckWiki() {
    ShowRightPanel();
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ClickWiki(); });
    // Asks the panel anew at each call, so items() shows the list as it is at that moment.
    const auto items = [this] { return Ask(&WikiPanel::GetCurrentItems); };
    // The size of the category shown on opening, against which the later lists are measured.
    const size_t all = items().size();
    // Two steps on and one back, 0 to 1 to 2 to 1, so the list read below belongs to the second
    // category.
    UIAPICall<IPlayTestWikiPanel>([](IPlayTestWikiPanel& wiki) {
      wiki.ClickNextCategory();
      wiki.ClickNextCategory();
      wiki.ClickPreviousCategory();
      wiki.ClickDescription();
    });
    WaitForPanel(PanelType::WikiDescriptionPanel);
    CloseActivePanel();
    WaitForPanel(PanelType::WikiPanel);
    const std::vector<const Item*> food = items();
    Assert::IsTrue(!food.empty() && food.size() < all, "The category shows everything");
    UIAPICall<IPlayTestWikiPanel>([&](IPlayTestWikiPanel& wiki) {
      wiki.UseSearch("Stick");  // sticks are no food: everything stays
      Assert::AreEqual(food.size(), items().size(), "A search without a result hides the category");
      // Back to the first category with the search word still in place. Here it does find
      // something: exactly one stick, in a list shorter than the full one.
      wiki.ClickPreviousCategory();
    });
    Assert::IsTrue(std::ranges::count(items(), ItemId::Stick, &Item::ItemId) == 1 && items().size() < all,
                   "The search has not found the stick");
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::WikiPanel);
    WaitFrame();
  }

  // Adds one waypoint and removes it, and compares the panel with the manager after each step. All
  // of it happens in one call on the open panel.
  void CheckWayPoints() {
    ShowRightPanel();
    Hud([](IPlayTestPlayerHUDPanel& hud) { hud.ClickPositionMarkers(); });
    const auto count = [] { return Services().PositionMarkerManager()->Count(DimensionType::Upper, true); };
    UIAPICall<IPlayTestPositionMarkerPanel>([&](IPlayTestPositionMarkerPanel& places) {
      // ClickRemove answers false when there is no such row, so this checks that the list is empty
      // and removes nothing.
      Assert::IsFalse(places.ClickRemove(0), "A new world has places already");
      places.ClickAddButton();
      Assert::AreEqual(1, count(), "No waypoint has been added");
      Assert::IsTrue(places.ClickRemove(0), "The waypoint is not listed");
      Assert::AreEqual(0, count(), "The waypoint is still there");
    });
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::PositionMarkerManagerPanel);
    WaitFrame();
  }
};

}  // namespace

// The two tests with NAMED run the same steps as a creative test that is marked, only in a
// survival world.
Suite HudSuite() {
  using S = PlayTestHUDPanel;
  constexpr TestTraits MARKED{.IsMarked = true}, NAMED{.OnlyWhenNamed = true};
  return MakeSuite<S>("PlayTestHUDPanel", {{"ClickMovementButtonsCreative", &S::ClickMovementButtonsCreative, MARKED},
                                           {"CheckConsolePanel", &S::CheckConsolePanel, MARKED},
                                           {"CheckFreeCoinsPanel", &S::CheckFreeCoinsPanel, MARKED},
                                           {"CheckBuildMode", &S::CheckBuildMode, MARKED},
                                           {"CheckWeather", &S::CheckWeather, MARKED},
                                           {"CheckMapAndCompasCreative", &S::CheckMapAndCompasCreative, MARKED},
                                           {"CheckWikiPanelCreative", &S::CheckWikiPanelCreative, MARKED},
                                           {"CheckWayPointsPanelCreative", &S::CheckWayPointsPanelCreative, MARKED},
                                           {"ClickMovementButtonsSurvival", &S::ClickMovementButtonsSurvival, MARKED},
                                           {"CheckMapAndCompasSurviaval", &S::CheckMapAndCompasSurviaval, NAMED},
                                           {"CheckWikiSurvival", &S::CheckWikiSurvival, NAMED},
                                           {"CheckWayPointsPanelSurvival", &S::CheckWayPointsPanelSurvival, MARKED},
                                           {"CheckQuestJournal", &S::CheckQuestJournal, MARKED},
                                           {"CheckItemShop", &S::CheckItemShop, MARKED}});
}

}  // namespace Qel::Quarvo::PlayTests
