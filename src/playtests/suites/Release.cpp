// The ways that must work in every release: into worlds and out of them, through every button of the menu and of the
// game, and the adverts on the way.
#include <algorithm>

#include "engine/ui/InputField.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "network/chat/ChatManager.h"
#include "persistence/worlds/DataCache.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/PlanSteps.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "render/chunklets/ChunkletGO.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/PlayTests.h"
#include "ui/framework/UIManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Engine::Toggle;
using Utils = PlayTestUtils;

constexpr std::string_view INTERSTITIAL = "AdSimulator/Interstitial", VIDEO = "AdSimulator/Video";

void CheckHud() { Assert::IsTrue(Utils::IsActive(Paths::HUD), "The world is not shown"); }

IPlayTestPlayerHUDPanel& Hud() {
  return dynamic_cast<IPlayTestPlayerHUDPanel&>(*UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel));
}

void OpenInventory() {
  GoToHud({});
  dynamic_cast<IPlayTestHotbarPanel&>(*UIManager::Instance().GetPanel(PanelType::HotbarPanel)).ClickInventory();
  Utils::WaitForActive({}, Paths::INVENTORY);
}

class ReleaseTestList final : public PlayTestBase {
 public:
  void OneTimeSetUp() override {
    PlayTestBase::OneTimeSetUp();
    for (const char* test :
         {"Interstitial_Creative_Inventory", "Interstitial_Survival_Inventory", "Interstitial_Blueprints_Window",
          "InterstitialExitCreativeWorld_Test", "InterstitialExitSurvivalWorld_Test",
          "InterstitialDownloadPregeneratedWorld_Test", "InstallBlueprints_Test"})
      RegisterScheduledTest(test);
  }
  void SetUp() override {
    PlayTestBase::SetUp();
    _online.reset();
  }
  // Tests for scheduled runs pass silently in other runs.
  void TestStarted(std::string_view caller) override {
    if (!CheckAttributes(caller)) PlayTestBase::TestStarted(caller);
  }

  void CreateSurvival() { Create(1, GameType::Survival, WorldType::Endless); }
  void CreateCreative() { Create(2, GameType::Creative, WorldType::Endless); }
  void CreateFlat() { Create(0, GameType::Creative, WorldType::Flat); }

  void MiniMap() {
    const Utils test;
    Utils::StartGame({});
    Services().GameSettings()->SetRenderDistance(7);  // the least there is
    Utils::CreateWorld({}, 2, 42);
    Utils::WaitForWorldLoaded({});
    CheckHud();
    for (int side : {1, -1}) {
      LookAt(Utils::Player().CurrentPosWorld() + Vector3i(side, 0, 0));
      Utils::Sleep({}, 2);
    }
    Hud().ToggleRightPanel(true);
    Hud().ClickMap();
    Utils::Sleep({}, 1);
    Assert::IsTrue(Utils::IsActive("MinimapPanel"), "There is no map");
    int shown = 0;
    for (Chunk* chunk : Services().World()->GetAllChunks())
      for (const Chunklet& part : chunk->Chunklets())
        if (const auto* object = dynamic_cast<const ChunkletGO*>(part.ChunkletGo())) shown += object->RendererEnabled();
    Assert::IsTrue(shown > 0, "The map shows no land");
  }

  void CreativeToSurvival() { Swap(true); }
  void SurvivalToCreative() { Swap(false); }

  void LowGraphics() {
    const Utils test;
    Utils::StartGame({});
    SetLowestGraphics({});
    Utils::CreateWorld({}, 2, 42);
    Utils::WaitForWorldLoaded({});
    CheckHud();
  }

  // --- Worlds with others
  void NameForOthers() {
    StartServer();
    VisitWorld({}, 0);
    EnterWithName({});
    CheckHud();
  }
  void NameOnlyAtFirst() {
    NameForOthers();
    Utils::Sleep({}, 45);
    LeaveByMenu();
    Utils::WaitForActiveAndClick<Button>({}, Paths::DIALOG_OK);
    VisitWorld({}, 0);
    Assert::IsFalse(Utils::IsActive("SkinsPanel"), "He is asked again how he wants to be called");
    Utils::WaitForWorldLoaded({});
    CheckHud();
  }

  // --- Adverts
  // The first download of a player is free of them, the second begins with one.
  void AtSecondDownload() {
    if (CheckAttributes(CurrentTest().Name)) return;
    const Utils test;
    _online.emplace(true);
    Enter(0);
    LeaveByMenu();
    WaitForPlayScreen({});
    const auto world = Services().DataCache()->GetGameDatas().at(0);
    bool isShared = false;
    Services().Network()->PregeneratedWorlds()->Upload(world, false,
                                                       [&](auto phase, bool success, bool, const std::string&) {
                                                         isShared = success && phase == UploadSharedWorldPhase::Final;
                                                       });
    PlaySession::Current().RunUntil([&] { return isShared; }, 30, "a world in the catalogue");
    for (const bool isFirst : {true, false}) {
      Utils::Sleep({}, 5);
      Utils::WaitForActiveAndClick<Button>({}, Paths::SHARED_WORLDS);
      Utils::WaitForActiveAndClick<Button>({}, "WorldsBannersPanel/Tabs/New", 1);
      Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD);
      Utils::WaitForActiveAndClick<Button>({}, isFirst ? Paths::PREVIEW_PLAY : "WorldPreviewPanel/DownloadAsNew");
      if (!isFirst) Utils::WaitForActiveAndClick<Button>({}, std::string(INTERSTITIAL) + "/Close", 1, 30);
      Utils::WaitForWorldLoaded({});
      CheckHud();
      if (!isFirst) return;
      Assert::IsFalse(Utils::IsActive(INTERSTITIAL), "The first download shows an advert");
      LeaveByMenu();
      Utils::WaitForActiveAndClick<Button>({}, Paths::DIALOG_OK);  // answers the question how he likes the world
      WaitForPlayScreen({});
    }
  }

  void AfterCreativeInventory() { SeeAdvertAfter(0, 240, &CloseInventory); }
  void AfterSurvivalInventory() { SeeAdvertAfter(1, 300, &CloseInventory); }
  void AfterCreativeWorld() { SeeAdvertAfter(0, 180, &LeaveByMenu); }
  void AfterSurvivalWorld() { SeeAdvertAfter(1, 300, &LeaveByMenu); }
  void AfterPlans() {
    SeeAdvertAfter(2, 200, [] {
      OpenBlueprintsWindow();
      Utils::ClickAndSleep<Button>({}, Paths::PLANS_BACK);
    });
  }
  void AfterPlacing() {
    SeeAdvertAfter(2, 200, [] {
      OpenBlueprintsWindow();
      PlacePlan(0);
    });
  }

  // Opens and closes the plans twice, and enters another world after that.
  void Blueprints() {
    EnterNewWorld(2);
    for (const double seconds : {30, 5}) {
      OpenBlueprintsWindow();
      Utils::Sleep({}, seconds);
      Utils::ClickAndSleep<Button>({}, Paths::PLANS_BACK, 5);
    }
    LeaveWorld({});
    Utils::CreateWorld({}, 2);
    Utils::WaitForWorldLoaded({});
    CheckHud();
  }

 private:
  static void Enter(int worldType) {
    EnterNewWorld(worldType, 42);
    if (worldType == 1) FinishFirstQuest();
  }

  static void Create(int worldType, GameType game, WorldType land) {
    Enter(worldType);
    CheckHud();
    const WorldData& world = Services().GameData()->WorldData;
    Assert::AreEqual(game, world.GameType, "It is played in another way");
    Assert::AreEqual(land, world.WorldType, "It has other land");
  }

  void StartServer() {
    const Utils test;
    StartProgram("standin", {"--rounds", "7766"}).FirstLine();
    Utils::StartGame({});
  }

  static void Swap(bool fromCreative) {
    Enter(fromCreative ? 2 : 1);
    LeaveWorld({});
    WaitForPlayScreen({});
    OpenWorldList({}, fromCreative);
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD_EDIT, 1);
    Utils::WaitForActiveAndClick<Toggle>({}, fromCreative ? Paths::SURVIVAL_TAB : Paths::CREATIVE_TAB, 1);
    if (!fromCreative) Utils::WaitForActiveAndClick<Button>({}, Paths::DIALOG_OK, 1);
    Utils::ClickAndSleep<Button>({}, Paths::WORLD_SETTINGS_BACK, 1);
    WaitForPlayScreen({});
    OpenWorldList({}, !fromCreative);
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD);
    Utils::WaitForActiveAndClick<Button>({}, Paths::PREVIEW_PLAY);
    Utils::WaitForWorldLoaded({});
    CheckHud();
    const GameType wanted = fromCreative ? GameType::Survival : GameType::Creative;
    Assert::IsTrue(Services().GameData()->WorldData.GameType == wanted, "The world is played as before");
  }

  static void CloseInventory() {
    OpenInventory();
    Utils::Sleep({}, 3);
    UIManager::Instance().RaiseBackClicked();
  }
  static void LeaveByMenu() {
    GoToHud({});
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    Utils::WaitForActiveAndClick<Button>({}, Paths::GAME_MENU_QUIT);
  }

  void SeeAdvertAfter(int worldType, double secondsOfPlay, void (*act)()) {
    if (CheckAttributes(CurrentTest().Name)) return;
    _online.emplace();
    Enter(worldType);
    Utils::Sleep({}, secondsOfPlay);
    act();
    Utils::WaitForActiveAndClick<Button>({}, std::string(INTERSTITIAL) + "/Close", 1, 30);
    Assert::IsFalse(Utils::IsActive(INTERSTITIAL), "The advert does not close");
  }

  std::optional<OnlineWorld> _online;
};

// --- Every button of the menu and of the game

class ReleaseTestList2 final : public PlayTestBase {
 public:
  void SetUp() override {
    PlayTestBase::SetUp();
    _online.reset();
  }

  void SettingsButton() { OpenAndClose("Settings", "SettingsPanel"); }
  void InfoButton() { OpenAndClose("Info", "InfoPanel"); }
  void SkinsButton() { OpenAndClose("Skins", "SkinsPanel"); }

  void PregeneratedButton() {
    Begin();
    for (int i = 0; i < 2; ++i) {
      Utils::WaitForActiveAndClick<Button>({}, Paths::SHARED_WORLDS, 5);
      Utils::WaitForActive({}, Paths::WORLDS);
      Utils::Sleep({}, 5);
      UIManager::Instance().RaiseBackClicked();
      Utils::WaitForDeactive({}, Paths::WORLDS);
    }
  }

  void LanguageButton() {
    Begin();
    UIManager::Instance().RaiseBackClicked();
    Utils::WaitForActiveAndClick<Button>({}, "GameModePanel/Language");
    Utils::WaitForActive({}, "LanguagePanel");
    Utils::Sleep({}, 5);
    UIManager::Instance().RaiseBackClicked();
    Utils::WaitForActive({}, "GameModePanel");
  }

  void CoinsButton() {  // the counter of coins, which the menu shows everywhere
    Begin();
    Services().CoinsController()->SetCoins(1234);
    Utils::WaitForActiveAndClick<Button>({}, "SingleplayerModePanel/Skins", 5);
    const auto& counter = dynamic_cast<IPlayTestCoinsPanel&>(*UIManager::Instance().GetPanel(PanelType::CoinsPanel));
    UIManager::Instance().RaiseBackClicked();
    Utils::Sleep({}, 5);
    Assert::AreEqual(std::string("1234"), counter.CoinsString(), "The counter is wrong");
  }

  void PromoIconController() {
    Begin();
    Utils::WaitForActiveAndSleep({}, "SingleplayerModePanel/Promotion", 60);
    MenuBar().ClickPromo();
    Utils::WaitForActive({}, "PromoPanel");
    dynamic_cast<IPlayTestPromoPanel&>(*UIManager::Instance().ActivePanel()).ClickClose();
    Utils::WaitForDeactive({}, "PromoPanel");
  }

  void RewardedVideoButton() {
    Begin();
    Utils::Sleep({}, 15);
    Assert::IsTrue(MenuBar().FreeCoins().IsReady(), "No coins are offered");
    MenuBar().FreeCoins().ClickFretCoins();
    Utils::WaitForActive({}, "RewardedVideoWatchPanel");
    dynamic_cast<IPlayTestRewardedVideoWatchPanel&>(*UIManager::Instance().ActivePanel()).ClickExit();
    Utils::WaitForDeactive({}, "RewardedVideoWatchPanel");
  }

  void ConnectButton() {
    Begin();
    OpenSettings({}, false);
    Utils::SetToggleAndWait({}, "SettingsPanel/NetworkTab", 0.5);
    Services().GameServicesController()->SignOut();
    Utils::ClickAndSleep<Button>({}, "SettingsPanel/SignIn", 5);
    Assert::IsTrue(Services().GameServicesController()->Authenticated(), "He is not signed in");
  }

  void DailyReward() {
    Begin();
    Utils::WaitForActiveAndClick<Button>({}, "SingleplayerModePanel/RewardReady", 5, 15);
    Utils::WaitForActive({}, "DailyRewardPanel/Claim");
    const int before = _online->Service.Coins();
    Utils::WaitForActiveAndClick<Button>({}, "DailyRewardPanel/Claim", 5);
    Assert::IsTrue(_online->Service.Coins() > before, "The gift has not arrived");
  }

  void Creative() { GoInAndOut(true); }
  void Survival() { GoInAndOut(false); }

  // Changes all settings, page by page.
  void SettingsMenu() {
    struct Row {
      const char* Tab;
      std::string Name;
      std::vector<float> Values = {};  // none: a switch
    };
    const Row ROWS[] = {{"GameTab", "Volume", {0, 0.5f, 1}},
                        {"GameTab", "CamType", {0, 1, 2}},
                        {"GameTab", "Difficulty", {0, 1, 2, 3}},
                        {"ControlsTab", "Sensitivity", {0, 0.5f, 1}},
                        {"ControlsTab", "LeftHand"},
                        {"ControlsTab", "InversionY"},
                        {"ControlsTab", "AutoJump"},
                        {"ControlsTab", "UseJoystick"},
                        {"ControlsTab", "ItemDurability"},
                        {"GraphicsTab", "RenderDistance", {5, 7, 9}},
                        {"GraphicsTab", "Performance", {0, 1, 2}},
                        {"GraphicsTab", "FieldOfView", {3, 5, 7}},
                        {"GraphicsTab", "Brightness", {0, 0.5f, 1}},
                        {"GraphicsTab", "Bobbing"},
                        {"GraphicsTab", "ShowFps"},
                        {"GraphicsTab", "BreakingIndicator"}};
    constexpr double PAUSE = 0.5;
    const auto openTab = [](const char* name) {
      Utils::SetToggleAndWait({}, std::string("SettingsPanel/") + name, PAUSE);
    };
    const DeveloperTools tools;
    Begin();
    Utils::ClickAndSleep<Button>({}, "SingleplayerModePanel/Info", PAUSE);
    Utils::ClickAndSleep<Button>({}, "InfoPanel/Wiki", PAUSE);
    Assert::AreEqual(size_t(1), _online->OpenedAddresses().size(), "The page of the encyclopedia has not opened");
    WaitForPlayScreen({});
    ChooseGirl({});
    Assert::AreEqual(0, Services().GameSettings()->Gender(), "The player is no girl");
    OpenSettings({}, false);
    for (const auto& [tab, name, values] : ROWS) {
      openTab(tab);
      const std::string path = "SettingsPanel/" + name;
      for (float value : values) {
        Utils::SetValueAndWait<Engine::Slider>({}, path + "/Slider", value, PAUSE);
        const auto slider = Utils::Find(path + "/Slider")->Find<Engine::Slider>();
        Assert::AreEqual(std::clamp(value, slider->Min(), slider->Max()), slider->Value(), name + " cannot be set");
      }
      if (!values.empty()) continue;
      Utils::ClickAndSleep<Toggle>({}, path, PAUSE);
      Assert::IsTrue(Utils::Find(path)->Find<Toggle>()->IsOn(), name + " cannot be switched on");
    }
    openTab("NetworkTab");
    openTab("GraphicsTab");
    Utils::SetValueAndWait<Engine::Slider>({}, Paths::RENDER_DISTANCE, 5, PAUSE);
    openTab("NetworkTab");
    Utils::ClickAndSleep<Button>({}, "SettingsPanel/Reset", PAUSE);
    Utils::ClickAndSleep<Button>({}, "DialogPanel/Ok", PAUSE);
    Assert::AreEqual(0.5f, Services().GameSettings()->Sensivity(), "The settings are not those of a new player");
    Utils::ClickAndSleep<Button>({}, "SettingsPanel/Benchmark", 5);
    Assert::AreEqual(1, _online->Service.Count("GET /api/Benchmark"), "Nobody asks for the measured course");
  }

  void InCreativeGame() {
    const Utils test;
    _online.emplace();
    Enter(0);
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    Utils::WaitForActiveAndClick<Button>({}, Paths::GAME_MENU_OPTIONS, 5);
    Utils::WaitForActive({}, Paths::SETTINGS);
    GoToHud({});
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    Utils::WaitForActiveAndClick<Button>({}, "GameMenuPanel/Share", 5);
    Utils::WaitForActiveAndClick<Button>({}, "ShareWorldFromGamePanel/Back", 5);
    Utils::WaitForDeactive({}, "ShareWorldFromGamePanel");
    GoToHud({});
    Hud().ToggleRightPanel(true);
    Hud().ClickWiki();
    Utils::WaitForActive({}, "WikiPanel");
    GoToHud({});
    SeeInterstitial();
    WatchVideo();
  }

  void InSurvivalGame() {
    const Utils test;
    _online.emplace();
    Enter(1);
    FinishFirstQuest();
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    Utils::WaitForActive({}, Paths::GAME_MENU);
    GoToHud({});
    SeeInterstitial();
    Hud().ToggleRightPanel(true);
    Utils::WaitForActiveAndClick<Button>({}, "PlayerHUDPanel/FreeCoins", 1, 30);
    Utils::WaitForActive({}, "RewardedVideoWatchPanel");
    dynamic_cast<IPlayTestRewardedVideoWatchPanel&>(*UIManager::Instance().ActivePanel()).ClickExit();
    Utils::WaitForDeactive({}, "RewardedVideoWatchPanel");
    IPlayTestPlayerHUDPanel& hud = Hud();
    hud.QuestJournalButton().Click();
    Utils::WaitForActive({}, "QuestJournalPanel");
    GoToHud({});
    SeeCompass();
    OpenInventory();
    GoToHud({});
    ClientPlayerController& player = Utils::Player();
    hud.ToggleSneaking();
    Utils::Sleep({}, 1);
    Assert::IsTrue(player.PlayerMob()->IsSneaking(), "He does not sneak");
    hud.ToggleSneaking();
    for (Engine::Vec3 way : {Directions::FORWARD, Directions::BACK, Directions::RIGHT, Directions::LEFT}) {
      const Engine::Vec3 start = player.TrPosition();
      hud.ClickMove(way, true);
      Utils::Sleep({}, 0.5);
      hud.ClickMove(way, false);
      Assert::IsTrue(Engine::Length(player.TrPosition() - start) > 0.5f, "A button does not move him");
    }
    CheckHud();
  }

  // Visits a world that a server keeps.
  void InMultiplayerGame() {
    const Utils test;
    StartProgram("standin", {"--rounds", "7766"}).FirstLine();
    Utils::StartGame({});
    VisitWorld({}, 0);
    EnterWithName({});
    Utils::Sleep({}, 45);
    CheckHud();
    Utils::WaitForActiveAndClick<Button>({}, "PlayerHUDPanel/Chat");
    Utils::WaitForActive({}, "ChatPanel", 1);
    Utils::SetValue<Engine::InputField>("ChatPanel/Input", "test2");
    Utils::Sleep({}, 1);
    for (int i = 0; i < 4; ++i) Utils::Click<Button>("ChatPanel/Send");  // the line is sent once
    const auto hear = [] { return Services().Network()->ChatManager()->GetMessages(100); };
    PlaySession::Current().RunUntil([&] { return hear().find("test2") != std::string::npos; }, 30, "what he has said");
    Utils::Sleep({}, 1);
    Assert::AreEqual(hear().find("test2"), hear().rfind("test2"), "It was said more than once");
    Utils::ClickAndSleep<Button>({}, "ChatPanel/ShowFaces", 1);
    Utils::WaitForActive({}, "EmojiButton(Clone)");
    UIManager::Instance().RaiseBackClicked();
    Utils::WaitForActiveAndClick<Button>({}, "PlayerHUDPanel/CameraView", 1);
    Assert::IsTrue(Utils::Player().Camera()->CamType() != CamType::FPC, "He does not see himself");
    SeeCompass();
  }

 private:
  static void Enter(int worldType) { EnterNewWorld(worldType, 42); }

  void Begin() {
    const Utils test;
    _online.emplace();
    Utils::StartGame({});
    WaitForPlayScreen({});
  }

  void OpenAndClose(const std::string& button, std::string_view screen) {
    Begin();
    Utils::WaitForActiveAndClick<Button>({}, "SingleplayerModePanel/" + button);
    Utils::WaitForActive({}, screen);
    Utils::Sleep({}, 5);
    UIManager::Instance().RaiseBackClicked();
    Utils::WaitForDeactive({}, screen);
    Utils::WaitForActive({}, "SingleplayerModePanel");
  }

  void GoInAndOut(bool isCreative) {
    Begin();
    QuickStart({}, isCreative);
    Utils::WaitForWorldLoaded({});
    if (!isCreative) FinishFirstQuest();
    LeaveWorld({});
    WaitForPlayScreen({});
    OpenWorldList({}, isCreative);
    WaitForPlayScreen({});
  }

  static IPlayTestMainMenuPanel& MenuBar() {
    return dynamic_cast<IPlayTestMainMenuPanel&>(*UIManager::Instance().GetPanel(PanelType::MainMenuPanel));
  }

  static void SeeCompass() {
    Hud().ToggleCompass(true);
    Utils::WaitForActive({}, "PlayerHUDPanel/Compass");
    Utils::Sleep({}, 1);
    const Engine::ObjectRef strip = Utils::Find("PlayerHUDPanel/HideCompass");  // hides it wherever it is touched
    Utils::EmulateTouch({}, Engine::RectNode::Of(*strip).PixelRect().Center());
    Utils::Sleep({}, 2);
    Assert::IsFalse(Utils::IsActive("PlayerHUDPanel/Compass"), "The compass does not hide");
  }

  static void SeeInterstitial() {
    Services().AdvertisingController()->ShowInterstitial(true);
    Utils::WaitForActiveAndClick<Button>({}, std::string(INTERSTITIAL) + "/Close", 1);
    Assert::IsFalse(Utils::IsActive(INTERSTITIAL), "The advert does not close");
  }

  void WatchVideo() {
    Hud().ToggleRightPanel(true);
    Utils::WaitForActiveAndClick<Button>({}, "PlayerHUDPanel/FreeCoins", 1, 30);
    Utils::WaitForActiveAndClick<Button>({}, "RewardedVideoWatchPanel/Watch", 1);
    const int coins = _online->Service.Coins();
    Utils::WaitForActiveAndClick<Button>({}, std::string(VIDEO) + "/Watch", 1);
    Utils::WaitForActiveAndClick<Button>({}, "RewardedVideoClaimPanel/Collect", 1);
    Utils::WaitForDeactive({}, "RewardedVideoClaimPanel");
    Assert::IsTrue(_online->Service.Coins() > coins, "The video has brought no coins");
  }

  std::optional<OnlineWorld> _online;
};

}  // namespace

Suite ReleaseSuite() {
  using S = ReleaseTestList;
  constexpr TestTraits LONG{.Limit = 900};
  Suite suite =
      MakeSuite<S>("ReleaseTestList", {{"WorldCreationTest_Survival", &S::CreateSurvival},
                                       {"WorldCreationTest_Creative", &S::CreateCreative},
                                       {"MiniMapTest", &S::MiniMap},
                                       {"WorldCreationTest_Creative_Flat", &S::CreateFlat},
                                       {"Interstitial_Creative_Inventory", &S::AfterCreativeInventory, LONG},
                                       {"Interstitial_Survival_Inventory", &S::AfterSurvivalInventory, LONG},
                                       {"Interstitial_Blueprints_Window", &S::AfterPlans, LONG},
                                       {"InterstitialExitCreativeWorld_Test", &S::AfterCreativeWorld, LONG},
                                       {"InterstitialExitSurvivalWorld_Test", &S::AfterSurvivalWorld, LONG},
                                       {"InterstitialDownloadPregeneratedWorld_Test", &S::AtSecondDownload, LONG},
                                       {"InstallBlueprints_Test", &S::AfterPlacing, LONG},
                                       {"SwapWorldCreativeSurviveTest", &S::CreativeToSurvival},
                                       {"SwapWorldSurviveCreativeTest", &S::SurvivalToCreative},
                                       {"LowGraphEnterWorld", &S::LowGraphics},
                                       {"CheckEditNameforMultiplayer_Test", &S::NameForOthers},
                                       {"CheckEditNameOnlyFirstEnter_Test", &S::NameOnlyAtFirst},
                                       {"CrashBlueprintsTest_Ruv16905", &S::Blueprints}});
  suite.HasOwnNetwork = true;
  return suite;
}

Suite ButtonsSuite() {
  using S = ReleaseTestList2;
  Suite suite = MakeSuite<S>("ReleaseTestList2", {{"SettingsButtonTest", &S::SettingsButton},
                                                  {"LanguageButtonTest", &S::LanguageButton},
                                                  {"CoinsButttonTest", &S::CoinsButton},
                                                  {"PregeneratedButtonTest", &S::PregeneratedButton},
                                                  {"SkinsButtonTest", &S::SkinsButton},
                                                  {"InfoButtonTest", &S::InfoButton},
                                                  {"CreativeButtonTest", &S::Creative},
                                                  {"DailyRewardButtonTest", &S::DailyReward},
                                                  {"PromoIconControllerTest", &S::PromoIconController},
                                                  {"RewardedVideoButtonTest", &S::RewardedVideoButton},
                                                  {"SurvivalButtonTest", &S::Survival},
                                                  {"ConnectButtonTest", &S::ConnectButton},
                                                  {"SettingMenuButtonsTest", &S::SettingsMenu},
                                                  {"InGameButtonsTest", &S::InCreativeGame},
                                                  {"InSurvivalGameButtonsTest", &S::InSurvivalGame},
                                                  {"InMultiplayerGameButtonsTest", &S::InMultiplayerGame}});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
