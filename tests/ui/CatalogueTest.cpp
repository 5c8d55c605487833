// Worlds that players share: listed page by page, copied or downloaded, and entered.
#include <gtest/gtest.h>

#include "core/jobs/ThreadProcessor.h"
#include "engine/platform/Files.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Label.h"
#include "engine/ui/RecyclingGrid.h"
#include "helpers/paths/PathHelper.h"
#include "network/NetworkContainer.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/NoRestApiClient.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MinigameModePanel.h"
#include "ui/menu/WorldPreviewPanel.h"
#include "ui/menu/WorldsBannersPanel.h"

namespace Qel::Quarvo {
namespace {

struct Answered : IRESTApiRequest {
  void Cancel() override {}
  bool IsDone() const override { return true; }
};

struct Catalogue : PregeneratedWorldsController {
  RestRequest GetList(int from, int to, bool isMultiplayer, const SortingData& sorting,
                      std::function<void(WorldList, int64_t)> done, std::function<void(int64_t)>) override {
    Asked += sorting.Category + " " + std::to_string(from) + "-" + std::to_string(to) + "; ";
    WorldList page;
    // Ids count from 1 and both ends are included. With 50 worlds a request for 36-70 yields 36 to
    // 50, and one that starts past the end yields an empty page, not a failure.
    for (int id = from; id <= std::min(to, Worlds); ++id) {
      const auto world = std::make_shared<GameData>();
      world->WorldData.WorldName = "Shared " + std::to_string(id);
      world->WorldData.SharedInfo.UniqeId = std::to_string(id);
      world->WorldData.SharedInfo.ServerVersion = Version;
      if (isMultiplayer) world->WorldData.MultiplayerType = Type;
      page.push_back(world);
    }
    done(std::move(page), 200);
    return std::make_shared<Answered>();
  }
  Core::JobRef GetIconTexture(const GameData&, int, std::function<void(Engine::TexturePtr)> done) override {
    done(nullptr);
    return {};
  }
  void ClearIconCache() override {}
  void Download(const GameData& world, std::function<void(DownloadResult, WorldPtr)> done) override {
    // Noted before the outcome is decided, so that a test can find the folder of a failed download
    // too. GetList sets no WorldId, so the caller has to choose one first.
    Downloaded = world.WorldData.WorldId;
    const auto folder = PathHelper::WorldPath({}, Downloaded);
    Engine::Files::CreateFolder(folder);
    // Something lies on disk before the result is looked at, which leaves the caller a folder to
    // clear away after a failure.
    Engine::Files::WriteText(folder / "part", "half of it");
    if (Result != DownloadResult::Succeeded) return done(Result, nullptr);
    const auto game = TestGame::NewWorld();
    game->WorldData.WorldId = world.WorldData.WorldId;
    game->WorldData.WorldName = world.WorldData.WorldName;
    game->WorldData.IsNew = false;
    IServiceLocator::Instance->SaveManager()->SerializeWorld(*game);
    Engine::Files::CreateFolder(PathHelper::WorldExtraDirectoryPath(Downloaded, PathHelper::PathType::Pack));
    done(Result, game);
  }

  int Worlds = 50, Downloaded = 0, Version = 0;
  MultiplayerType Type = MultiplayerType::Spectator;
  DownloadResult Result = DownloadResult::Succeeded;
  std::string Asked;
};

// Everything but the catalogue is passed on to a real NetworkContainer.
struct SharingNetwork : INetworkContainer {
  explicit SharingNetwork(IServiceLocator& container) : Own(container) {}
  IPlayerManager& PlayerManager() override { return Own.PlayerManager(); }
  const std::string& UserId() const override { return Own.UserId(); }
  LocalUser* User() override { return Own.User(); }
  void CreateWorld(GameData& game) override { Own.CreateWorld(game); }
  PregeneratedWorldsController* PregeneratedWorlds() override { return &Shared; }

  NetworkContainer Own;
  Catalogue Shared;
};

struct SharingService : NoRestApiClient {
  RestRequest RequestTabCategories(TabPanel, RestAnswer<TabCategoriesViewModel> done, RestFailure failed,
                                   bool) override {
    TabCategoriesViewModel tabs;
    // The flag is cleared as it is read, so one request fails and the next is answered without any
    // further step in the test.
    if (std::exchange(IsDown, false)) {
      failed(500, {});
      return std::make_shared<Answered>();
    }
    for (const char* name : {"TopLikes", "EditorsChoice"})
      tabs.Categories.push_back({.Category = name, .Localization = {{SystemLanguage::English, name}}});
    done(200, tabs);
    return std::make_shared<Answered>();
  }
  RestRequest RequestMultiplayerOnline(RestAnswer<MultiplayerOnlineViewModel> done, RestFailure) override {
    done(200, {{{.WorldId = 2, .Online = 7}, {.WorldId = 3, .Online = -1}}});
    return std::make_shared<Answered>();
  }

  bool IsDown = false;  // the next request fails
};

class CatalogueTest : public testing::Test {
 protected:
  // Static because it runs while Game is being constructed; the services have to be replaced
  // before the game looks them up.
  static GameOptions Options() {
    using All = IServiceLocator::Services;
    GameOptions options;
    options.Services.Replace("Network", Service<SharingNetwork>(&All::Network));
    options.Services.Replace("RestApiClient", Service<SharingService>(&All::RestApiClient));
    return options;
  }
  // Waits for the first banner, so that callers can scroll or select at once. The options allow 1
  // to 100, but the worlds are asked for in pages of 35.
  void OpenList(GameMode mode, const char* category) {
    WorldsPanelOptions options;
    options.GameMode = mode;
    options.SharedWorlds = {.Category = category, .PageStartIndex = 1, .PageEndIndex = 100};
    UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(options));
    Game.RunUntil([] { return bool(Engine::FindByPath("WorldBanner(Clone)")); });
  }
  WorldsBannersPanel& List() {
    return dynamic_cast<WorldsBannersPanel&>(*UIManager::Instance().GetPanel(PanelType::WorldsBannersPanel));
  }
  Engine::RecyclingGrid& Grid() { return *Engine::FindPart(List().Root(), "Grid")->Find<Engine::RecyclingGrid>(); }
  // A world that has come from the catalogue.
  void Save(int id, const char* sharedId, MultiplayerType type, int64_t played) {
    const auto world = TestGame::NewWorld();
    world->WorldData.WorldId = id;
    world->WorldData.WorldName = "Copy$" + std::to_string(id);
    world->WorldData.IsNew = false;
    world->WorldData.MultiplayerType = type;
    world->WorldData.LastTimePlayed = played;
    world->WorldData.SharedInfo.UniqeId = sharedId;
    world->WorldData.SharedInfo.IsDownloaded = true;
    Game.Locator().SaveManager()->SerializeWorld(*world);
  }

  // Has to stand before Shared, which is initialized from the services of the running game.
  TestGame Game{Options()};
  Catalogue& Shared = dynamic_cast<SharingNetwork&>(*Game.Locator().Network()).Shared;
};

TEST_F(CatalogueTest, ThePagesFollowEachOther) {
  Save(5, "1", MultiplayerType::None, 10);
  Save(6, "1", MultiplayerType::None, 20);
  Save(7, "2", MultiplayerType::Spectator, 20);
  OpenList(GameMode::Singleplayer, "EditorsChoice");
  EXPECT_EQ(Shared.Asked, "EditorsChoice 1-35; ");
  // The grid counts from 0, so index 34 is the last world of the first page. Its coming into view
  // asks for 36-70, of which 15 worlds exist, and 35 + 15 gives the 50 cells.
  Grid().ScrollTo(34, 0);
  Game.Run(2);
  EXPECT_EQ(Shared.Asked, "EditorsChoice 1-35; EditorsChoice 36-70; ");
  EXPECT_EQ(Grid().Count(), 50);
  // The second page came short, 15 of 35, so reaching the last cell must ask for nothing more.
  Grid().ScrollTo(49, 0);
  Game.Run(2);
  EXPECT_EQ(Shared.Asked, "EditorsChoice 1-35; EditorsChoice 36-70; ") << "that was all";
  Grid().ScrollTo(0, 0);
  Game.Run(2);
  List().SelectWorld("Shared 1");
  const auto& card = *As<WorldPreviewPanelOptions>(UIManager::Instance().ActivePanel()->Options());
  EXPECT_TRUE(card.GameData->WorldData.SharedInfo.IsDownloaded);
  EXPECT_EQ(card.GameData->WorldData.WorldId, 6) << "the copy that was played last";
}

TEST_F(CatalogueTest, TabsThatHaveNotComeAreAskedForAgain) {
  dynamic_cast<SharingService&>(*Game.Locator().RestApiClient()).IsDown = true;
  WorldsPanelOptions options;
  options.SharedWorlds = {.Category = "EditorsChoice", .PageStartIndex = 1, .PageEndIndex = 100};
  UIManager::Instance().Show(PanelType::WorldsBannersPanel, options);
  Game.Run(2);
  const auto count = [this] { return Engine::FindPart(List().Root(), "Tabs")->ChildCount(); };
  // Counted and not written down as a number, so the test holds when the game gets more tabs of
  // its own.
  const int own = count();
  EXPECT_GT(own, 0) << "those of the game itself";
  UIManager::Instance().RaiseBackClicked();
  OpenList(GameMode::Singleplayer, "EditorsChoice");
  EXPECT_EQ(count(), own + 2);

  DynamicTabGroup& tabs = *Engine::FindPart(List().Root(), "Tabs")->Find<DynamicTabGroup>();
  std::string seen;
  const Engine::Subscription selected = tabs.TabSelected.Subscribe([&](const std::string& tab) { seen += tab + " "; });
  EXPECT_EQ(tabs.TabsCount(), own + 2);
  // Choosing the tab that is chosen already is reported too, so two calls and one step by key make
  // three entries.
  tabs.SelectTab(0);
  tabs.SelectTab(0);
  Engine::FindPart(List().Root(), "Tabs")->Find<Engine::ToggleGroup>()->StepBy(1);
  EXPECT_EQ(seen, "TopLikes TopLikes EditorsChoice ") << "also again, and by keys";
  EXPECT_FALSE(tabs.IsReady(0)) << "the service has named no picture";
  // Indices 0 and 1 are the tabs of the service, so the last one, own + 1, is the game's. The next
  // index is the first out of range.
  EXPECT_TRUE(tabs.IsReady(own + 1));
  EXPECT_THROW(tabs.SelectTab(own + 2), std::out_of_range);
}

TEST_F(CatalogueTest, MapsShowWhoIsThere) {
  OpenList(GameMode::Multiplayer, "EditorsChoice");
  Game.Run(2);
  std::string online;
  // World 1 has no count in the answer, world 2 has 7 and world 3 has -1; a missing or negative
  // count reads as 0. Comparing only the beginning leaves open how many cells are in view.
  for (const Engine::ObjectRef& cell : Grid().VisibleCells())
    if (const Engine::ObjectRef line = Engine::FindPart(cell, "Online"); line->IsActive())
      online += Engine::FindPart(line, "Text")->Find<Engine::Label>()->Text() + " ";
  EXPECT_TRUE(online.starts_with("0 7 0 ")) << online;
}

TEST_F(CatalogueTest, MiniGamesStayWhenTheirListIsTurned) {
  UIManager& screens = UIManager::Instance();
  screens.Show(PanelType::MinigameModePanel);
  auto& games = dynamic_cast<MinigameModePanel&>(*screens.GetPanel(PanelType::MinigameModePanel));
  games.UpdateLayoutByOrientation(MinigameModePanel::GridOrientation::Vertical);
  games.ClickBedWars();
  EXPECT_EQ(screens.ActivePanel()->Type(), PanelType::WorldsBannersPanel);
}

TEST_F(CatalogueTest, AFailedDownloadTakesAwayOnlyWhatItHasMade) {
  // Belongs to another shared world, so "Shared 3" has to be downloaded, and the clearing up must
  // leave this folder alone.
  Save(5, "9", MultiplayerType::None, 10);
  Shared.Result = DownloadResult::Failed;
  OpenList(GameMode::Singleplayer, "EditorsChoice");
  List().SelectWorld("Shared 3");
  Engine::FindPart(Engine::FindByPath("WorldPreviewPanel"), "Play")->Find<Engine::Button>()->Press();
  Game.Run(3);
  // Without this the missing folder below would say nothing, as no download might have begun.
  EXPECT_GT(Shared.Downloaded, 0);
  EXPECT_FALSE(Engine::Files::Exists(PathHelper::WorldPath({}, Shared.Downloaded)));
  EXPECT_TRUE(Engine::Files::Exists(PathHelper::WorldPath({}, 5)));
  EXPECT_EQ(UIManager::Instance().LoadingScreenPanel.Pending(), 0) << "the menu works on";
  EXPECT_TRUE(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());

  Shared.Result = DownloadResult::Succeeded;
  Engine::FindPart(Engine::FindByPath("WorldPreviewPanel"), "Play")->Find<Engine::Button>()->Press();
  Game.RunUntil([this] { return Game.Locator().GameInjected(); });
  EXPECT_EQ(Game.Locator().GameData()->WorldData.WorldId, Shared.Downloaded);
  EXPECT_FALSE(
      Engine::Files::Exists(PathHelper::WorldExtraDirectoryPath(Shared.Downloaded, PathHelper::PathType::Pack)))
      << "it was unpacked";
}

TEST_F(CatalogueTest, AnOlderMapStaysUntilTheNewOneIsThere) {
  // Save sets no server version and the catalogue offers 1, so Play fetches the map again although
  // a copy is here.
  Save(7, "3", MultiplayerType::BedWars, 20);
  Shared.Version = 1;
  Shared.Type = MultiplayerType::BedWars;
  PrefsManager::I().PlayerAge.Set(30);
  PrefsManager::I().MultiplayerLaunchBeforeKey.Set(true);
  OpenList(GameMode::Multiplayer, "BedWars");
  // The failure has to come first: it leaves folder 7 in place for the second round, where success
  // takes it away.
  for (const DownloadResult result : {DownloadResult::Failed, DownloadResult::Succeeded}) {
    Shared.Result = result;
    Game.RunUntil([] { return !Core::ThreadProcessor::Instance().IsProcessing(); });  // reads the sizes of saved worlds
    List().SelectWorld("Shared 3");
    Engine::FindPart(Engine::FindByPath("WorldPreviewPanel"), "Play")->Find<Engine::Button>()->Press();
    // Set back to 0 so that each round shows a download of its own. No frame is run before the
    // checks, because the catalogue answers during the press.
    EXPECT_GT(std::exchange(Shared.Downloaded, 0), 0);
    EXPECT_EQ(Engine::Files::Exists(PathHelper::WorldPath({}, 7)), result == DownloadResult::Failed);
  }
}

TEST_F(CatalogueTest, ACardThatIsShownAgainKnowsTheCopyThatHasComeMeanwhile) {
  OpenList(GameMode::Multiplayer, "EditorsChoice");
  List().SelectWorld("Shared 3");
  const PanelParams card = UIManager::Instance().ActivePanel()->Options();
  // The card was filled before this copy existed. Showing it again with the same options has to
  // look for copies anew and write the result into the GameData they hold.
  Save(7, "3", MultiplayerType::Spectator, 20);
  UIManager::Instance().Show(PanelType::WorldPreviewPanel, card);
  const WorldData& world = As<WorldPreviewPanelOptions>(card)->GameData->WorldData;
  EXPECT_TRUE(world.SharedInfo.IsDownloaded);
  EXPECT_EQ(world.WorldId, 7);
}

TEST_F(CatalogueTest, AMapThatIsHereAlreadyIsCopied) {
  Save(7, "3", MultiplayerType::Spectator, 20);
  OpenList(GameMode::Singleplayer, "EditorsChoice");
  List().SelectWorld("Shared 3");
  const auto play = Engine::FindPart(Engine::FindByPath("WorldPreviewPanel"), "Play")->Find<Engine::Button>();
  play->Press();
  play->Press();  // in the same frame
  Game.RunUntil([this] { return Game.Locator().GameInjected(); });
  const WorldData& world = Game.Locator().GameData()->WorldData;
  // Zero means that nothing was downloaded: the world was copied from disk under a new id, with
  // its multiplayer type taken off.
  EXPECT_EQ(Shared.Downloaded, 0);
  EXPECT_NE(world.WorldId, 7);
  EXPECT_EQ(world.MultiplayerType, MultiplayerType::None);
  EXPECT_EQ(PureWorldNameHelper::GetPureWorldName(world), "Copy");
  EXPECT_TRUE(Engine::Files::Exists(PathHelper::WorldPath({}, 7)));
  Game.Leave();
  // The original and the world just played. Had the second press got through as well, there would
  // be three.
  EXPECT_EQ(Game.Locator().DataCache()->GetGameDatas().size(), 2u) << "one copy";
}

}  // namespace
}  // namespace Qel::Quarvo
