// The buttons over the world, and the screens to which they lead.
#include <cmath>

#include "engine/ui/InputField.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "network/console/ConsoleController.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherController.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "ui/online/RewardedVideoPanels.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using enum MoveButton;
using Engine::Button;
using Engine::Toggle;
using Utils = PlayTestUtils;

class PlayTestHUDPanel final : public PlayTestAPI {
 public:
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
    OpenFromHud("Console", PanelType::ConsolePanel);
    std::string echo;
    const Engine::Subscription commands =
        Services().ConsoleController()->CommandsUpdate.Subscribe([&](const std::string& text) { echo = text; });
    Utils::SetValue<Engine::InputField>("ConsolePanel/Input", "/help");
    Utils::Click<Button>("ConsolePanel/Send");
    Assert::AreEqual(std::string("/help"), echo, "The console has not taken the line");
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::ConsolePanel);
  }

  void CheckFreeCoinsPanel() {
    _online.emplace();
    EnterCreative();
    ShowRightPanel();
    WaitAPICallUntil<PlayerHUDPanel>([](PlayerHUDPanel&) { return Utils::IsActive("PlayerHUDPanel/FreeCoins"); });
    Utils::Click<Button>("PlayerHUDPanel/FreeCoins");
    WaitForSeconds(1);
    UIAPICall<RewardedVideoWatchPanel>([](RewardedVideoWatchPanel& offer) { offer.ClickWatch(); });
    WaitFrame();
    Assert::IsTrue(Utils::IsActive("AdSimulator/Video"), "No video begins");
    Utils::Click<Button>("AdSimulator/Video/Watch");
    WaitForPanel(PanelType::RewardedVideoClaimPanel);
  }

  void CheckBuildMode() {
    EnterCreative();
    ShowRightPanel();
    Utils::SetToggle("PlayerHUDPanel/BuildMode/Fold");
    constexpr std::pair<const char*, int> MODES[] = {{"Rectangle", 2}, {"Line", 1}, {"Single", 0}};
    for (auto [button, mode] : MODES) {
      Utils::SetToggle(std::string("PlayerHUDPanel/BuildMode/Choices/") + button);
      Assert::AreEqual(mode, Services().GameSettings()->BuildMode(), std::string("Building is not by ") + button);
    }
    CloseActivePanel();
    WaitFrame();
  }

  void CheckWeather() {
    EnterCreative();
    ShowRightPanel();
    Utils::SetToggle("PlayerHUDPanel/Weather/Fold");
    const auto weather = [] { return Services().WeatherController()->WeatherType(); };
    Utils::SetToggle("PlayerHUDPanel/Weather/Choices/Rain");
    Assert::AreEqual(WeatherType::Rain, weather(), "It does not rain");
    Utils::SetToggle("PlayerHUDPanel/Weather/Choices/Snow");
    Assert::AreEqual(WeatherType::Snow, weather(), "It does not snow");
    Utils::Click<Button>("PlayerHUDPanel/Weather/Choices/Lightning");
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

  void CheckQuestJournal() {
    EnterSurvival();
    ShowRightPanel();
    OpenFromHud("Quests", PanelType::QuestJournalPanel);
    WaitForSeconds(1);
    Utils::Click<Button>("QuestJournalPanel/Grid/QuestBanner(Clone)");
    WaitForPanel(PanelType::QuestDescriptionPanel);
    CloseActivePanel();
    WaitForPanel(PanelType::QuestJournalPanel);
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::QuestJournalPanel);
    WaitFrame();
  }

 private:
  std::optional<OnlineWorld> _online;

  void EnterCreative() {
    CreateDefaultEnvironment();
    PlayCreativeMode(666, LevelDifficulty::Normal, WorldType::Flat, false, false, false);
  }
  void EnterSurvival() {
    CreateDefaultEnvironment();
    PlaySurvivalMode(-1, LevelDifficulty::Normal);
  }

  void Hud(const std::function<void(PlayerHUDPanel&)>& action) { UIAPICall<PlayerHUDPanel>(action); }
  void ShowRightPanel() {
    Hud([](PlayerHUDPanel& hud) { hud.ToggleRightPanel(true); });
  }
  void OpenFromHud(std::string_view button, PanelType screen) {
    Hud([&](PlayerHUDPanel& hud) { hud.Click(button); });
    WaitForPanel(screen);
  }

  void ClickMovementButtons() {
    const Engine::Vec3 start = Utils::Player().TrPosition();
    Hud([](PlayerHUDPanel& hud) {
      for (auto [button, state] : {std::pair(Left, true),
                                   {Forward, true},
                                   {Left, false},
                                   {Forward, false},
                                   {Right, true},
                                   {Back, true},
                                   {Right, false},
                                   {Back, false}})
        hud.ClickMove(button, state);
    });
    WaitFrame();
    const auto jump = [](PlayerHUDPanel& hud) { hud.ClickJump(); };
    Hud(jump);
    WaitForSeconds(1);
    Hud(jump);
    WaitFrame();
    Hud([&](PlayerHUDPanel& hud) {
      jump(hud);
      hud.ClickFlyUp(false);
      hud.ClickFlyDown(true);
    });
    WaitForSeconds(1);
    Hud([&](PlayerHUDPanel& hud) {
      hud.ClickFlyDown(false);
      jump(hud);
    });
    WaitFrame();
    Hud([&](PlayerHUDPanel& hud) {
      jump(hud);
      hud.ToggleSneaking();
    });
    WaitFrame();
    for (double pause : {1.0, 0.0, 0.0}) {
      Hud([](PlayerHUDPanel& hud) { hud.ToggleSneaking(); });
      WaitForSeconds(pause);
    }
    const Engine::Vec3 way = Utils::Player().TrPosition() - start;
    Assert::IsTrue(std::hypot(way.x, way.z) < 0.5f, "A button is still held: the player walks by himself");
  }

  void CheckMapAndCompass() {
    ShowRightPanel();
    OpenFromHud("Map", PanelType::MinimapPanel);
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::MinimapPanel);
    Hud([](PlayerHUDPanel& hud) { hud.ToggleCompass(true); });
    WaitForSeconds(1);
    Assert::IsTrue(Utils::IsActive("PlayerHUDPanel/Compass"), "There is no compass");
    Hud([](PlayerHUDPanel& hud) { hud.ToggleCompass(false); });
    CloseActivePanel();
    WaitFrame();
  }

  void CheckWiki() {
    ShowRightPanel();
    OpenFromHud("Wiki", PanelType::WikiPanel);
    for (const char* button : {"Next", "Next", "Previous"}) Utils::Click<Button>(std::string("WikiPanel/") + button);
    Utils::Click<Button>("WikiPanel/Description");
    WaitForPanel(PanelType::WikiDescriptionPanel);
    CloseActivePanel();
    WaitForPanel(PanelType::WikiPanel);
    Utils::SetValue<Engine::InputField>("WikiPanel/Search", "Stick");
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::WikiPanel);
    WaitFrame();
  }

  void CheckWayPoints() {
    ShowRightPanel();
    OpenFromHud("Waypoints", PanelType::PositionMarkerManagerPanel);
    const auto count = [] { return Utils::GetFirstLevelChildren("PositionMarkerManagerPanel/Grid").size(); };
    const size_t before = count();
    Utils::ClickAndSleep<Button>({}, "PositionMarkerManagerPanel/Add", 0.1);
    Assert::AreEqual(before + 1, count(), "No waypoint has been added");
    CloseActivePanel();
    WaitFrame();
  }
};

}  // namespace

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
                                           {"CheckQuestJournal", &S::CheckQuestJournal, MARKED}});
}

}  // namespace Qel::Quarvo::PlayTests
