/*
 * Runs the whole game frame by frame and checks how it starts, enters and leaves worlds, and
 * quits. Most tests let a TestGame do the setup and wait with RunUntil for the service locator to
 * report the menu or the world; those about starting and closing build the Application and Game
 * themselves. Where a service must fail or be watched, its step is replaced in GameOptions before
 * the game is made. Requests often take effect only in later frames, so tests run some frames
 * before they check that something did not happen.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include "engine/platform/Key.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldEntry.h"
#include "persistence/worlds/WorldHelper.h"
#include "player/ClientPlayerController.h"
#include "player/FreeCamera.h"
#include "shell/EventManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/world/TestSaves.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Delegate;

// What services did, in order: "+Name" made, "-Name" destroyed, and saves.
using Diary = std::vector<std::string>;

class RecordingSaves : public TestSaves {
 public:
  explicit RecordingSaves(Diary& diary) : _diary(diary) {}
  // Written before the real saving starts, so the entry marks when it was asked for.
  void SaveRound(Core::Action onComplete, bool showLoadingScreen) override {
    _diary.push_back("save");
    TestSaves::SaveRound(std::move(onComplete), showLoadingScreen);
  }

 private:
  Diary& _diary;
};

// Options with the real services, which write into the diary when they are made and destroyed.
GameOptions Recording(Diary& diary) {
  GameOptions options;
  for (auto* phase : {&options.Services.Common, &options.Services.Menu, &options.Services.Game})
    for (ServiceStep& step : *phase) {
      // The wrapper takes copies of the name and the old maker, as step.Make is overwritten below,
      // but only a reference to the diary. The diary must therefore outlive the game.
      auto make = [&diary, name = std::string(step.Name), real = step.Make](ServiceLocator& locator) {
        // A step without a maker gets a dummy object, so that it too appears in the diary and its
        // order can be checked.
        std::shared_ptr<void> service = real ? real(locator) : std::make_shared<int>();
        if (!service) return service;
        diary.push_back("+" + name);
        // The new pointer shows the same object, but its deleter holds the real owner. That one is
        // released first and the line written afterwards, so "-Name" means that this hold on the
        // service has already been given up.
        return std::shared_ptr<void>(service.get(), [&diary, name, service](void*) mutable {
          service.reset();
          diary.push_back("-" + name);
        });
      };
      step.Make = make;
    }
  // Comes after the loop, so this service is not wrapped: it has no "+" or "-" lines and shows
  // only as "save".
  options.Services.Replace("SaveManager", Service(&IServiceLocator::Services::SaveManager, [&diary](ServiceLocator&) {
                             return std::make_unique<RecordingSaves>(diary);
                           }));
  return options;
}

TEST(Game, StartsEntersLeavesAndQuitsAgainAndAgain) {
  Diary first;
  size_t memory = 0;
  for (int run = 0; run < 5; ++run) {
    // Declared outside the inner block, since services still write into it while the game is
    // destroyed there.
    Diary diary;
    {
      TestGame game(Recording(diary));
      const ServiceLocator& locator = game.Locator();
      // Taken before the first world, to see after leaving it whether services left subscriptions
      // behind.
      const int listeners = locator.InjectedGame.Count() + locator.EjectedGame.Count();
      game.Enter();
      game.Run(10);
      game.Leave();
      const int kept = 1;  // the map editor stays subscribed until the next world
      EXPECT_EQ(locator.InjectedGame.Count() + locator.EjectedGame.Count(), listeners + kept);
      game.Enter();
      // Stands in for the end of rendering. Without it there would be nothing to save yet when the
      // game quits.
      game.Locator().World()->WorldRendered();
      game.Run(10);
      diary.push_back("quit");
      game.Quit();
    }
    // Everything that was made has gone, the last one first.
    Diary alive;
    // Replays the diary: "+" adds to the living, "-" takes away, and "save" and "quit" are passed
    // over.
    for (const std::string& line : diary) {
      if (line[0] == '+') alive.push_back(line.substr(1));
      if (line[0] != '-') continue;
      auto gone = std::ranges::find(alive, line.substr(1));
      ASSERT_NE(gone, alive.end()) << line;
      // The editor of maps may outlive the other services, since it waits for the next world.
      auto mayWait = [](const std::string& name) { return name == "SetupMinigameManager"; };
      // Whatever was made after the one that goes must be gone already. With A, B, C alive, "-C"
      // and then "-B" pass, while "-A" before "-B" fails.
      EXPECT_TRUE(mayWait(*gone) || std::all_of(std::next(gone), alive.end(), mayWait)) << line;
      alive.erase(gone);
    }
    EXPECT_EQ(alive, Diary());
    // Once in a whole run, although the world is entered twice.
    EXPECT_EQ(std::ranges::count(diary, "-Entity settings"), 1);
    auto quit = std::ranges::find(diary, "quit");
    EXPECT_EQ(*std::next(quit), "save") << "closing the window saves before anything else";

    // The first run sets the pattern; later ones must make, save and destroy in just the same
    // order.
    if (run == 0) first = diary;
    EXPECT_EQ(diary, first);
    // Bytes that malloc has handed out and not got back. The first two runs may still fill caches,
    // the third sets the mark, and the last two may exceed it by at most 65536 bytes.
    const size_t now = mallinfo2().uordblks;
    if (run == 2) memory = now;
    if (run > 2) {
      EXPECT_LE(now, memory + 64 * 1024);
    }
  }
}

TEST(Game, DotsTellThatItStarts) {
  Engine::ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "quarvo_slow_start";
  options.VirtualStep = 1;
  Engine::Application app(options);
  Engine::Modules modules(app);
  Game game(app);
  game.Start();
  // Gives an empty text also when the screen or its part is not there, so it can be asked in any
  // frame.
  const auto dots = [] {
    const Engine::ObjectRef part = Engine::FindPart(Engine::FindByPath("LoadingScreen(Clone)"), "Dots");
    return part ? part->Find<Engine::Label>()->Text() : "";
  };
  std::string most;
  for (int i = 0; i < 100 && !game.Locator().MenuInjected(); ++i) {
    app.RunFrame();
    // Strings of dots compare like their lengths: "" < "." < "..". The greatest is thus the
    // longest that was seen.
    most = std::max(most, dots());
  }
  EXPECT_GE(most, "..");
  for (int i = 0; i < 5; ++i) app.RunFrame();
  EXPECT_EQ(dots(), "");
  app.Quit();
  app.Run();
}

TEST(Game, CanBeClosedWhileItStarts) {
  // No frame at all, and two moments in the midst of starting.
  for (int frames : {0, 2, 5}) {
    Engine::ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "quarvo_closed_early";
    options.VirtualStep = 0.05f;
    Engine::Application app(options);
    Engine::Modules modules(app);
    Game game(app);
    game.Start();
    for (int i = 0; i < frames; ++i) app.RunFrame();
    // Stands for work that is still going on, so that quitting cannot finish at once. In the 20
    // frames after Quit the start must not get as far as the menu.
    Engine::Hold slow = app.KeepAlive("something slow");
    app.Quit();
    for (int i = 0; i < 20; ++i) app.RunFrame();
    EXPECT_FALSE(game.Locator().MenuInjected()) << frames;
    slow.Release();
    app.Run();
  }
}

TEST(Game, EntersAndLeavesOnceHoweverOftenItIsAsked) {
  TestGame game;
  ServiceLocator& locator = game.Locator();
  locator.SetGameData(TestGame::NewWorld());
  locator.LoadGame();
  // Asked twice before a single frame has run; the second request must change nothing.
  locator.LoadGame();
  game.RunUntil([&] { return locator.GameInjected(); });
  int ejected = 0;
  struct Listener {
    void OnEjected() { ++*Count; }
    int* Count;
  } listener{&ejected};
  locator.EjectedGame.Subscribe(Delegate<>::Bind<&Listener::OnEjected>(&listener));
  // Leaving is asked for in two ways in the same frame and once more while it is under way.
  locator.LeaveWorldRequest();
  locator.LoadMenu();
  game.Run(2);
  locator.LeaveWorldRequest();
  game.RunUntil([&] { return locator.MenuInjected(); });
  // Leaves time for a second leaving, should one of the surplus requests have been kept for later.
  game.Run(50);
  EXPECT_EQ(ejected, 1);
  EXPECT_TRUE(locator.MenuInjected());
  // The listener is declared after the game and so dies before it, while the delegate still points
  // to it.
  locator.EjectedGame.Unsubscribe(Delegate<>::Bind<&Listener::OnEjected>(&listener));
}

TEST(Game, NothingIsEnteredOrLeftWhileItQuits) {
  for (bool isInWorld : {false, true}) {
    TestGame game;
    ServiceLocator& locator = game.Locator();
    if (isInWorld) game.Enter();
    int ejected = 0;
    struct Listener {
      void OnEjected() { ++*Count; }
      int* Count;
    } listener{&ejected};
    // Both signals share one counter: whichever phase the game is in, it has to end once, and no
    // other may begin and end after it.
    for (Core::Signal<>* end : {&locator.EjectedGame, &locator.EjectedMenu})
      end->Subscribe(Delegate<>::Bind<&Listener::OnEjected>(&listener));
    game.App().Quit();
    game.Run();
    ASSERT_TRUE(game.App().IsQuitting());
    // Asks for the opposite of where the game is, when quitting has already begun.
    if (isInWorld)
      locator.LoadMenu();
    else
      locator.LoadGame();
    game.Quit();
    EXPECT_EQ(ejected, 1) << isInWorld;
  }
}

TEST(Game, ItCanBeClosedWithoutAMenu) {
  GameOptions options;
  // The menu can never be completed, as one of its steps throws; closing must not wait for it.
  options.Services.Replace("Menu pools",
                           [](ServiceLocator&) -> std::shared_ptr<void> { throw std::runtime_error("no pools"); });
  Testing::ExpectedLog expected("no pools");
  Engine::ApplicationOptions headless;
  headless.DataFolder = testing::TempDir() + "quarvo_no_menu";
  headless.VirtualStep = 0.05f;
  Engine::Application app(headless);
  Engine::Modules modules(app);
  Game game(app, options);
  game.Start();
  for (int i = 0; i < 50; ++i) app.RunFrame();
  app.Quit();
  int frames = 0;
  // RunFrame returns false when the application has ended. The limit turns an endless wait into a
  // failed test.
  while (app.RunFrame() && ++frames < 1000) {
  }
  ASSERT_LT(frames, 1000);
  app.Run();
}

TEST(Game, OnlyTheFirstChosenWorldIsEntered) {
  TestGame game;
  std::shared_ptr<GameData> first = TestGame::NewWorld(), second = TestGame::NewWorld();
  first->WorldData.IsNew = second->WorldData.IsNew = false;
  // Both worlds are chosen before a frame runs. The check below compares addresses, since the two
  // worlds are made alike.
  WorldEntry::Enter(game.Locator(), first);
  WorldEntry::Enter(game.Locator(), second);
  game.RunUntil([&] { return game.Locator().GameInjected(); });
  EXPECT_EQ(game.Locator().GameData(), first.get());
}

// The world is rebuilt when a changed render distance or a portal has the columns around the player made anew.
TEST(Game, QuittingSavesAlsoWhileTheWorldIsRebuilt) {
  GameOptions options;
  options.Services.Replace("SaveManager", Service<TestSaves>(&IServiceLocator::Services::SaveManager));
  TestGame game(options);
  game.Enter();
  IWorld& world = *game.Locator().World();
  auto& saves = dynamic_cast<TestSaves&>(*game.Locator().SaveManager());
  // The pause signal is what makes the game save here, and Rounds counts how often it did.
  game.App().PauseChanged.Raise(true);
  EXPECT_EQ(saves.Rounds, 0) << "there is nothing to save before the player stands in it";
  world.WorldRendered();
  // Puts the world back into the state of being built, after the player has already stood in it.
  // Saving must go by the latter, or progress would be lost during a rebuild.
  world.SetIsWorldBuilded(false);
  game.App().PauseChanged.Raise(true);
  EXPECT_EQ(saves.Rounds, 1);
}

TEST(Game, AWorldThatCannotBeEnteredLeadsBackToTheMenu) {
  GameOptions options;
  options.Services.Replace("DayNightTime",
                           [](ServiceLocator&) -> std::shared_ptr<void> { throw std::runtime_error("no sun today"); });
  TestGame game(options);
  Testing::ExpectedLog expected("no sun today");
  game.Locator().SetGameData(TestGame::NewWorld());
  game.Locator().LoadGame();
  // The menu is still there right after the request. Without waiting for it to go, the next wait
  // would end at once and prove nothing.
  game.RunUntil([&] { return !game.Locator().MenuInjected(); });
  game.RunUntil([&] { return game.Locator().MenuInjected(); });
  // The services that were made before the failure must be gone again as well.
  EXPECT_EQ(game.Locator().World(), nullptr);
  EXPECT_EQ(game.Locator().VantorEvents(), nullptr);
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  EXPECT_TRUE(notice && notice->IsOpen()) << "the player is told";
}

TEST(Game, APlayerIsWhereHeWasAndTheTimeGoesOn) {
  const Carried carried;
  TestGame game;
  std::shared_ptr<GameData> world = TestGame::NewWorld();
  game.Enter(world);
  IPlayerManager& players = game.Locator().Network()->PlayerManager();
  auto* player = dynamic_cast<ClientPlayerController*>(players.GetLocalPlayer());
  ASSERT_TRUE(player);
  EXPECT_EQ(players.GetPlayer(player->PlayerId()), player);
  game.Locator().World()->WorldRendered();
  player->PutLook(90, 20);
  player->CarryEyesTo({100.2f, 71.1f, -33});
  Vector3i heard;
  auto token = game.Locator().EventManager()->PlayerMoved.Subscribe([&](auto&, Vector3i block) { heard = block; });
  game.Run(1);
  // The eyes are at 71.1 and the reported block at 70: it is the one of the feet. For z, -33 lies
  // in the column that starts at -48, as places are rounded down to multiples of 16.
  EXPECT_EQ(heard, Vector3i(100, 70, -33));
  EXPECT_EQ(player->CurrentPosChunk(), Vector3i(96, 0, -48));
  EXPECT_NEAR(player->TrForward().x, 1, 0.01f) << "East";
  const int64_t time = game.Locator().VantorEvents()->Time();
  token = {};

  game.Leave();
  EXPECT_EQ(players.Count(), 0);
  // Not an exact match, because the time may run on until the world has been left.
  EXPECT_GE(world->WorldData.Time, time);
  // The same data are entered again, now as a world that has been played.
  world->WorldData.IsNew = false;
  game.Enter(world);
  // Fetched anew, since the former player went with the world.
  player = dynamic_cast<ClientPlayerController*>(players.GetLocalPlayer());
  EXPECT_EQ(player->CurrentPosWorld(), Vector3i(100, 70, -33));
  EXPECT_EQ(player->Camera()->GetLook(), 90);
  EXPECT_EQ(game.Locator().VantorEvents()->Time(), world->WorldData.Time);
}

TEST(Game, AWorldKnowsThePlayerByHisFormerId) {
  TestGame game;
  std::shared_ptr<GameData> world = TestGame::NewWorld();
  const std::string offline = game.Locator().Network()->UserId();
  EXPECT_EQ(offline.size(), 6u);
  // Stored under the id from before the key is set; entering must find it under the new one.
  world->GetPlayerData(offline)->TotalExperience = 12;
  PrefsManager::I().PublicKey.Set("account");
  game.Enter(world);
  EXPECT_EQ(game.Locator().Network()->PlayerManager().GetLocalPlayer()->PlayerData().TotalExperience, 12);
  // The record is taken over and not copied: there is still a single player.
  EXPECT_EQ(world->GetPlayers().size(), 1u);
}

// A screen that only remembers what it was told.
template <PanelType TYPE, bool IS_OVERLAY = false>
class TestPanel : public Panel {
 public:
  PanelType Type() const override { return TYPE; }
  bool CanOverlay() const override { return IS_OVERLAY; }
};

TEST(Game, ScreensFindTheWayBack) {
  TestGame game;
  UIManager& screens = UIManager::Instance();
  screens.Register(PanelType::GameModePanel, [] { return std::make_unique<TestPanel<PanelType::GameModePanel>>(); });
  screens.Register(PanelType::SettingsPanel, [] { return std::make_unique<TestPanel<PanelType::SettingsPanel>>(); });
  screens.Register(PanelType::DialogPanel, [] { return std::make_unique<TestPanel<PanelType::DialogPanel, true>>(); });
  screens.Show(PanelType::GameModePanel, ValueOptions(5));
  Panel* main = screens.ActivePanel();
  screens.Show(PanelType::SettingsPanel);
  // SettingsPanel is no overlay and closes what was below it. DialogPanel is one, so the settings
  // stay open under it.
  EXPECT_FALSE(main->IsOpen());
  Panel* settings = screens.ActivePanel();
  screens.Show(PanelType::DialogPanel);
  EXPECT_TRUE(settings->IsOpen());
  screens.RaiseBackClicked();
  EXPECT_EQ(screens.ActivePanel(), settings);
  screens.RaiseBackClicked();
  EXPECT_TRUE(main->IsOpen());
  // The way back also restores the options that the screen was first shown with.
  EXPECT_EQ(As<ValueOptions<int>>(main->Options())->Value, 5);
  screens.RaiseBackClicked();  // asks whether to quit
  EXPECT_EQ(screens.ActivePanel()->Type(), PanelType::DialogPanel);
  As<TwoButtonPanelOptions>(screens.ActivePanel()->Options())->OkButtonAction();
  game.Run(2);
  EXPECT_TRUE(game.App().IsQuitting());
}

TEST(Game, ADownloadedWorldAsksWhetherItWasLiked) {
  TestGame game({.HasPlayer = true});
  UIManager& screens = UIManager::Instance();
  screens.Register(PanelType::DialogPanel, [] { return std::make_unique<TestPanel<PanelType::DialogPanel, true>>(); });
  std::shared_ptr<GameData> world = TestGame::NewWorld();
  world->WorldData.SharedInfo.UniqeId = "17";
  // A world with an id of its own that still wants a review makes the request to leave open a
  // question first.
  world->WorldData.SharedInfo.NeedReview = true;
  game.Enter(world);
  game.Locator().LeaveWorldRequest();
  game.Run(50);
  // The world stays until the question is answered. Declining it leads out too.
  EXPECT_TRUE(game.Locator().GameInjected());
  As<TwoButtonPanelOptions>(screens.ActivePanel()->Options())->CancelButtonAction();
  game.RunUntil([&] { return game.Locator().MenuInjected(); });
}

TEST(Game, AGuestWhomNobodyKnowsAnyMoreReturnsToTheMenu) {
  TestGame game;
  ServiceLocator& locator = game.Locator();
  const std::shared_ptr<GameData> world = TestGame::NewWorld();
  world->IsPeer2PeerClient = true;
  // No peer has this id, so joining has to fail.
  world->Peer2PeerId = "7";
  locator.SetGameData(world);
  locator.LoadGame();
  game.RunUntil([&] { return !locator.MenuInjected(); });
  // Read beforehand, to be compared with what the loading screen shows on the way back.
  const std::string reason = locator.LocalizationController()->GetDescription(UIElement::Disconnect);
  game.RunUntil([&] { return UIManager::Instance().LoadingScreenPanel.Text() == reason; });
  game.RunUntil([&] { return locator.MenuInjected(); });
  // Gives the loading screen time to close, and shows that it does not open again.
  game.Run(100);
  EXPECT_FALSE(UIManager::Instance().LoadingScreenPanel.IsOpen());
}

TEST(Game, SavedWorldsAreReadWhenTheyHaveChanged) {
  GameOptions options;
  options.Services.Replace("SaveManager", Service<TestSaves>(&IServiceLocator::Services::SaveManager));
  TestGame game(options);
  DataCache& cache = *game.Locator().DataCache();
  EXPECT_TRUE(cache.GetGameDatas().empty());
  std::shared_ptr<GameData> own = TestGame::NewWorld(), guest = TestGame::NewWorld();
  guest->WorldData.WorldId = 2;
  guest->IsPeer2PeerClient = true;
  for (const auto& world : {own, guest}) game.Locator().SaveManager()->SerializeWorld(*world);
  // Two worlds are saved by now, but the cache keeps its earlier answer until it is told to read
  // again.
  EXPECT_TRUE(cache.GetGameDatas().empty());
  cache.Invalidate();
  // The world played as a guest is left out of the list.
  ASSERT_EQ(cache.GetGameDatas().size(), 1u);
  EXPECT_EQ(cache.GetGameDatas()[0]->WorldData.WorldId, 1);
  // The same pointer both times: without a change nothing is read again.
  EXPECT_EQ(cache.GetGameDatas()[0], cache.GetGameDatas()[0]);
}

// Also when the clock was ahead while another one was played.
TEST(Game, TheWorldThatWasEnteredLastComesFirst) {
  GameOptions options;
  options.Services.Replace("SaveManager", Service<TestSaves>(&IServiceLocator::Services::SaveManager));
  TestGame game(options);
  const auto order = [] {
    DataCache::WorldList worlds;
    for (const auto& [id, played] : {std::pair(1, 5), {2, 7}, {3, 9}, {4, 7}}) {
      worlds.push_back(TestGame::NewWorld());
      worlds.back()->WorldData.WorldId = id;
      worlds.back()->WorldData.LastTimePlayed = played;
    }
    WorldHelper::SortWorldsByLastPlayedTime(worlds);
    std::string ids;
    for (const auto& world : worlds) ids += std::to_string(world->WorldData.WorldId);
    return ids;
  };
  // By time alone: 3 was played at 9, then 2 and 4 at 7 in the order they came in, then 1 at 5.
  EXPECT_EQ(order(), "3241") << "none was entered yet";
  struct Case {
    const char* Name;
    int Id;
    bool IsBenchmark;
    const char* Order;
  };
  // The cases build on each other in one game. Entering 1 puts it before 3, 2, 4; the benchmark 4
  // leaves that as it is; 2 then leads to 2, 3, 4, 1. The id 99 is not in the list, so the order
  // by time is back.
  for (const Case& c : {Case{"the oldest", 1, false, "1324"}, {"a measurement is in no list", 4, true, "1324"},
                        {"another", 2, false, "2341"}, {"one that is deleted later", 99, false, "3241"}}) {
    const std::shared_ptr<GameData> world = TestGame::NewWorld();
    world->WorldData.WorldId = c.Id;
    world->WorldData.SharedInfo.IsBenchmark = c.IsBenchmark;
    game.Enter(world);
    game.Leave();
    EXPECT_EQ(order(), c.Order) << c.Name;
  }
}

TEST(Game, FullScreenIsRemembered) {
  TestGame game({}, 0.05f, false, TestGame::Output::Offscreen);
  for (const int isFull : {1, 0}) {
    // The key is released as well, so that the second round counts as a new press.
    for (const auto what : {Engine::RawEvent::Kind::KeyDown, Engine::RawEvent::Kind::KeyUp}) {
      game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::F11)});
      game.Run();
    }
    // The fallback -1 differs from both expected values, so a setting that was never written fails
    // the test.
    EXPECT_EQ(game.App().Settings().Get(Engine::Application::FULL_SCREEN, -1), isFull);
  }
}

TEST(Game, NumberedWorldsTakeTheFirstFreeNumber) {
  TestGame game;
  for (const int id : {1, 2}) {
    const std::shared_ptr<GameData> world = TestGame::NewWorld();
    world->WorldData.WorldId = id;
    // The names become "My world_0$1" and "My world_1$2". The numbers 0 and 1 are taken, which
    // leaves 2, although that is already a world's id.
    world->WorldData.WorldName = "My world_" + std::to_string(id - 1) + "$" + std::to_string(id);
    game.Locator().SaveManager()->SerializeWorld(*world);
  }
  game.Locator().DataCache()->Invalidate();
  EXPECT_EQ(game.Locator().LocalizationController()->GetNumberedWorldName(), "My world_2");
}

TEST(Game, TheLoadingScreenGoesWhenNothingIsLeft) {
  TestGame game;
  LoadingScreenPanel& screen = UIManager::Instance().LoadingScreenPanel;
  screen.Open({.ScreenType = LoadingScreenType::SaveChunk, .Count = 3, .Text = "Saving"});
  screen.OpenBlocker();
  // The text of the blocker goes before "Saving".
  EXPECT_EQ(screen.Text(), "Please wait");
  screen.Advance(LoadingScreenType::SaveChunk);
  EXPECT_FLOAT_EQ(screen.Progress(), 1 / 3.0f);
  // One of three steps is done, so however long it takes the screen must stay.
  game.Run(200);
  EXPECT_TRUE(screen.IsOpen());
  for (int i = 0; i < 2; ++i) screen.Advance(LoadingScreenType::SaveChunk);
  // Saving is complete, but the blocker still holds the screen; this entry takes it away and is
  // then finished itself.
  screen.Open({.ScreenType = LoadingScreenType::DeleteFile, .Count = 1, .RemoveBlocker = true});
  screen.Advance(LoadingScreenType::DeleteFile);
  game.Run(10);
  // The screen lingers after the last step: it is still there after 10 frames and gone after 25.
  EXPECT_TRUE(screen.IsOpen());
  game.Run(15);
  EXPECT_FALSE(screen.IsOpen());

  game.Enter();
  // Only one of nine steps is ever reported. The screen must give up by itself, and the world then
  // counts as built.
  screen.Open({.ScreenType = LoadingScreenType::RenderChunkNearPlayer, .Count = 9});
  screen.Advance(LoadingScreenType::RenderChunkNearPlayer);
  game.Run(70);  // the columns that it waits for never come
  EXPECT_FALSE(screen.IsOpen());
  EXPECT_TRUE(game.Locator().World()->IsWorldBuilded());
}

TEST(EventManager, NobodyMissesAPlayerOrTheWorld) {
  struct Listener {
    void OnPlayer(INetworkPlayer& player) { Heard += player.PlayerId(); }
    void OnWorld() { Heard += "!"; }
    std::string Heard;
  };
  TestGame game;
  game.Enter();
  EventManager& events = *game.Locator().EventManager();
  INetworkPlayer& player = *game.Locator().Network()->PlayerManager().GetLocalPlayer();
  const std::string id = player.PlayerId();
  Listener late, gone;
  // The player is registered already, so each listener is told at once when it is added.
  events.PlayerRegistered.Add(Delegate<INetworkPlayer&>::Bind<&Listener::OnPlayer>(&late));
  events.PlayerRegistered.Add(Delegate<INetworkPlayer&>::Bind<&Listener::OnPlayer>(&gone));
  events.PlayerRegistered.Remove(Delegate<INetworkPlayer&>::Bind<&Listener::OnPlayer>(&gone));
  events.RaisePlayerRegistered(player);
  // Once on being added and once by the raise. The listener that was removed in between heard only
  // the first.
  EXPECT_EQ(late.Heard, id + id);
  EXPECT_EQ(gone.Heard, id);

  late.Heard.clear();
  events.WorldPreGenerationFinished.Add(Delegate<>::Bind<&Listener::OnWorld>(&late));
  events.RaiseWorldPreGenerationFinished();
  // Adding and raising together bring exactly one call.
  EXPECT_EQ(late.Heard, "!");
}

}  // namespace
}  // namespace Qel::Quarvo
