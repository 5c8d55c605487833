// Tools for those who make the game, in a flat world: reports of memory, a record that is replayed, blocks of the
// catalogue, a tree that was built by hand.
#include <gtest/gtest.h>

#include <unistd.h>

#include <set>

#include "attic/tools/Profilers.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Label.h"
#include "generation/trees/TreeSceneGenerator.h"
#include "helpers/debug/LogUtility.h"
#include "helpers/paths/PathHelper.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "kitlo/messages/WorldChangesRepository.h"
#include "native/terrain/FlatLand.h"
#include "persistence/worlds/DataCache.h"
#include "services/benchmark/ActionRecorder.h"
#include "services/benchmark/VantorHeapDump.h"
#include "shell/GameData.h"
#include "shell/ports/BenchmarkController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "shell/records/ServiceAnswers.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tools/standin/OnlineService.h"
#include "ui/developer/TestBlocksController.h"
#include "ui/developer/WorldReferences.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/DeviceProfiler.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

// Runs each test with the developer flag on. The flag is global, so the destructor turns it off
// again for the tests that follow. A destructor's body runs before the members are destroyed, so
// Game is taken down with the flag already off.
class DeveloperTools : public testing::Test {
 protected:
  ~DeveloperTools() override { Developer::IsOn = false; }

  // Asks for the benchmark controller, enters, then waits until the world says that it is built.
  // Tests rely on that wait, because they read and place blocks as soon as this returns.
  void Enter() {
    Game.Locator().Network()->BenchmarkController();
    Game.Enter();
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
  }
  // Works only after Enter, since the local player is dereferenced without a check. The cast to a
  // reference throws std::bad_cast if the player is of another type.
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  // Wraps a single block with data 0 in the change list that the world takes. The two frames at
  // the end let the change take effect, so a caller can check its results on the next line.
  void Set(Vector3i place, ItemId id) {
    IWorld& world = *Game.Locator().World();
    EvolvedBlocks blocks;
    IWorld::AddUpdatedBlock(
        blocks, BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(place), BlockData(id, 0))));
    world.UpdateBlockWithRender(blocks, true, true);
    Game.Run(2);
  }

  // Must stay above Game. Members are initialised in the order of their declaration, so the
  // assignment inside this initialiser turns the flag on before TestGame is constructed.
  const bool IsOn = Developer::IsOn = true;
  TestGame Game;
};

// BenchmarkFinished is expected once for a whole replay, not once for each pass through the
// record. The second replay is cut short by leaving the world and must not count.
TEST_F(DeveloperTools, ARecordIsReplayedFiveTimesAndOutlivesTheWorld) {
  Enter();
  ActionRecorder& recorder = Game.Locator().Network()->BenchmarkController()->ActionRecorder();
  PlayerMob& body = *Player().PlayerMob();
  const Vec3 start = body.Position();
  recorder.StartRecord();
  // After the last step the body stands at start.x + 10, the x that is checked after the replay.
  // The frame run in each step lets the recorder meet every position and every turn separately.
  for (int i = 1; i <= 10; ++i) {
    body.SetPosition(start + Vec3(float(i), 3, 0));
    Player().Camera()->Turn({3, 2});
    Game.Run();
  }
  recorder.StopRecord();
  // Ten steps, each with one move and one turn, give at least 20 actions.
  ASSERT_GE(recorder.RecordedActions().size(), 20u);
  // Taken before the inversion setting changes, so these are the angles that the replay has to
  // reach again in spite of that setting.
  const float yaw = Player().Camera()->GetLook(), pitch = Player().Camera()->Pitch();
  Game.Locator().GameSettings()->SetInversionY(true);  // as on the device of another player

  int runs = 0;
  const auto finished = recorder.BenchmarkFinished.Subscribe([&] { ++runs; });
  recorder.ReplayRecord();
  // The replay doesn't start within the call, so the test waits for the state before it asks
  // whether the player's own input is switched off.
  Game.RunUntil([&] { return recorder.Now() == ActionRecorder::State::Replay; });
  EXPECT_FALSE(Player().InputController()->InGameplay());
  Game.RunUntil([&] { return runs > 0; });
  EXPECT_NEAR(Player().Camera()->GetLook(), yaw, 0.1f);
  EXPECT_NEAR(Player().Camera()->Pitch(), pitch, 0.1f);
  EXPECT_NEAR(body.Position().x, start.x + 10, 0.5f);
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::DialogPanel);
  // The finished replay has opened a dialog; it is closed here so that the second replay starts
  // from the main panel.
  UIManager::Instance().ReturnToMainPanel();

  recorder.ReplayRecord();
  Game.Run(5);
  Game.Leave();
  EXPECT_FALSE(recorder.IsRunning());
  // A replay that had survived its world would get 50 more frames to go on. The count staying at 1
  // shows that none did.
  Game.Run(50);
  EXPECT_EQ(runs, 1) << "a run ends with its world";
}

// StopRecord isn't called here: leaving the world has to end the record and write it by itself.
TEST_F(DeveloperTools, ARecordIsWrittenWhenTheWorldIsLeftMeanwhile) {
  Enter();
  ActionRecorder& recorder = Game.Locator().Network()->BenchmarkController()->ActionRecorder();
  const std::filesystem::path file = PathHelper::WorldFilePath(ActionRecorder::FileName, {}, -1);
  recorder.StartRecord();
  Player().Camera()->Turn({3, 2});
  Game.Run(2);
  Game.Leave();
  // If there is no file, the empty text doesn't contain the key, so the check fails in the
  // ordinary way instead of throwing.
  EXPECT_NE(Engine::Files::ReadText(file).value_or("").find("DirX"), std::string::npos);
}

// With nothing recorded the replay must still raise BenchmarkFinished, or the wait below would not
// be met. The player may drift by less than half a block, but may not be moved to some default
// position.
TEST_F(DeveloperTools, AnEmptyRecordLeavesThePlayerWhereHeIs) {
  Enter();
  ActionRecorder& recorder = Game.Locator().Network()->BenchmarkController()->ActionRecorder();
  const Vec3 start = Player().PlayerMob()->Position();
  int runs = 0;
  const auto finished = recorder.BenchmarkFinished.Subscribe([&] { ++runs; });
  recorder.ReplayRecord();
  Game.RunUntil([&] { return runs > 0; });
  EXPECT_LT(glm::length(Player().PlayerMob()->Position() - start), 0.5f);
}

TEST_F(DeveloperTools, ReportsTellWhatHasGrown) {
  Enter();
  // Counts afresh on each call and gives 0 for a type that isn't in the report. A misspelt type
  // would therefore look like an empty one, which is why the first count is checked to be above 0.
  const auto sizeOf = [&](const std::string& type) {
    for (const auto& row : VantorHeapDump::CountTypes(Game.Locator()))
      if (row.Type == type) return row.Count;
    return int64_t(0);
  };
  const int64_t before = sizeOf("Cells of a section");
  EXPECT_GT(before, 0);
  // The count rises by exactly one because height 60 lies in a section that was all air and had no
  // cells of its own until now.
  Set({8, 60, 8}, ItemId::Stone);
  EXPECT_EQ(sizeOf("Cells of a section"), before + 1) << "a section of air alone costs nothing";
  // The variables of one declaration are initialised from left to right, so the first report gets
  // number 0 and the second number 1. Both names depend on no report having been written to this
  // data folder earlier.
  const auto first = VantorHeapDump::Dump(Game.Locator(), true, false),
             second = VantorHeapDump::CreateHierarchies(Game.Locator());
  EXPECT_EQ(first, Engine::Paths::Data() / "_dumps" / "dump0.txt");
  EXPECT_EQ(second.filename(), "dump1.txt");
  EXPECT_NE(Engine::Files::ReadText(first)->find("Types by size: \t (total checked size "), std::string::npos);
  EXPECT_NE(Engine::Files::ReadText(second)->find("Assembly: World of total size: "), std::string::npos);
  // The second report also has a folder named after it, where a large part gets a file to itself.
  // The order of a directory listing isn't fixed, so all names are looked through.
  bool hasOwnFile = false;
  for (const auto& file : std::filesystem::directory_iterator(first.parent_path() / "dump1"))
    hasOwnFile |= file.path().filename().string().ends_with("-World.txt");
  EXPECT_TRUE(hasOwnFile) << "the land is large";
}

// Neighbours in a row are two cells apart: x 0 holds stone and x 1 is air. The row at z 2 has a
// block at x 0 and none at x 2, so the chosen range ends there.
TEST_F(DeveloperTools, TheCatalogueIsLaidOutInRows) {
  Enter();
  IWorld& world = *Game.Locator().World();
  TestBlocksController blocks{._sIndex = 1, ._eIndex = 9};
  ASSERT_TRUE(blocks.GenerateBlocks(Game.Locator()));
  // The layer directly on top of the flat land, where the blocks are laid out.
  constexpr int LEVEL = Native::FLAT_GROUND + 1;
  EXPECT_EQ(world.GetBlock({0, LEVEL, 0}).ItemId(), ItemId::Stone);
  EXPECT_EQ(world.GetBlock({1, LEVEL, 0}).ItemId(), ItemId::Air);
  EXPECT_NE(world.GetBlock({0, LEVEL, 2}).ItemId(), ItemId::Air) << "the ninth";
  EXPECT_EQ(world.GetBlock({2, LEVEL, 2}).ItemId(), ItemId::Air);
}

TEST_F(DeveloperTools, LandIsComparedWithItsNotes) {
  Enter();
  IWorld& world = *Game.Locator().World();
  // Nothing has been saved yet, and a comparison without notes throws instead of returning false.
  EXPECT_THROW(GeneratorTester::CheckChunk(world, {}), std::runtime_error);
  const Testing::ExpectedLog notNoted("Failed to save chunk!");
  // The chunk lies far from the player. Saving it has to throw as well as log, and the expected
  // log line is announced before the call.
  EXPECT_THROW(GeneratorTester::SaveChunk(world, {16'000, 0}), std::runtime_error);
  const Vector3i place(1, Native::FLAT_GROUND, 1);
  // The water is placed before both saves, so it stands in the notes of the land and in those of
  // the liquids. Replacing it with stone afterwards makes both checks fail for the same place.
  Set(place, ItemId::Flowing_Water);
  GeneratorTester::SaveChunk(world, {});
  LiquidChecker::SaveWaterBlocks(world);
  EXPECT_TRUE(GeneratorTester::CheckChunk(world, {}));
  EXPECT_TRUE(LiquidChecker::CheckWater(world));
  Set(place, ItemId::Stone);
  // The message gives the present value first and the noted one second: Stone now, Flowing_Water
  // in the notes. Both blocks have data 0, hence "0 - 0".
  const Testing::ExpectedLog land(place.ToString() + ": Item: Stone - Flowing_Water, Decor: 0 - 0"),
      water("No liquid in position " + place.ToString());
  EXPECT_FALSE(GeneratorTester::CheckChunk(world, {}));
  EXPECT_FALSE(LiquidChecker::CheckWater(world));
}

TEST_F(DeveloperTools, ATreeThatWasBuiltIsWrittenAsText) {
  const std::filesystem::path file = Engine::Paths::Data() / "tree.txt";
  // This path is static and outlives the test. It is set before the world is entered and cleared
  // after it is left, so that later worlds don't write to it.
  TreeSceneGenerator::ExportFile = file;
  Enter();
  TreeSceneGenerator& tree = *TreeSceneGenerator::Current();
  constexpr int LEVEL = Native::FLAT_GROUND + 1;
  // Dict decides under which part of the tree the next placed blocks are noted, so it has to be
  // set before each group of blocks.
  tree.Dict = TreeSide::Body;
  Set({8, LEVEL, 8}, ItemId::Wood);
  tree.Dict = TreeSide::Header;
  Set({8, LEVEL + 1, 8}, ItemId::Leaves);
  Set({8, LEVEL + 1, 9}, ItemId::Leaves);
  // A block that is taken away must vanish from the notes too. The header is left with one leaf,
  // and the exported tree is one block deep instead of two.
  Set({8, LEVEL + 1, 9}, ItemId::Air);
  EXPECT_EQ(tree.GetBlocks(TreeSide::Footer), "");
  EXPECT_EQ(tree.GetBlocks(TreeSide::Header), "{{{ItemId.Leaves,},},}");
  Game.Leave();
  TreeSceneGenerator::ExportFile.clear();
  EXPECT_TRUE(TreeSceneGenerator::CheckBlockData(LEVEL - 1, BlockData(ItemId::Dirt, 0))) << "below the trunk";
  EXPECT_FALSE(TreeSceneGenerator::CheckBlockData(LEVEL - 1, BlockData(ItemId::Grass_Block, 1)));
  const std::string text = Engine::Files::ReadText(file).value_or("");
  // The size reads 1 wide, 2 high, 1 deep: wood at LEVEL with a leaf above it.
  EXPECT_TRUE(text.starts_with("[1, 2, 1]: {{{ItemId.Wood,},{ItemId.Leaves,},},}\n")) << text;
  // The second form draws each layer as letters, from the bottom up: W for the wood, then L for
  // the leaves.
  EXPECT_NE(text.find("{TreeKind::Standard, 1, 2, 1, true,\n \"W \"\n \"L\"}"), std::string::npos) << text;
}

TEST_F(DeveloperTools, LinesAboutFailuresAreWrittenWhenTheWorldIsLeft) {
  Enter();
  const std::filesystem::path logs = Engine::Paths::Data() / "logs";
  LogUtility::Log(std::out_of_range("x"), "Item shop filter failed");
  // Logging only collects the line in memory; the folder appears when the world is left.
  EXPECT_FALSE(std::filesystem::exists(logs));
  Game.Leave();
  const std::string text = Engine::Files::ReadText(logs / "1.log").value_or("");
  // Only the end is compared, because the line begins with other fields. The type of the exception
  // is written without its namespace.
  EXPECT_TRUE(text.ends_with(";out_of_range;Item shop filter failed;;\n")) << text;
}

TEST_F(DeveloperTools, LinesThatCouldNotBeWrittenComeWithTheNextOne) {
  Enter();
  const std::filesystem::path logs = Engine::Paths::Data() / "logs";
  const Testing::ExpectedLog log("Creating the folder");
  // A plain file with the folder's name makes it impossible to create the folder, so the write
  // that follows has to fail.
  Engine::Files::WriteText(logs, "in the way of the folder");
  // Exactly as many lines as trigger a write. That write fails, and the lines must be kept.
  for (int i = 0; i < LogUtility::STRINGS_TO_WRITE; ++i) LogUtility::Log("Event", std::to_string(i));
  std::filesystem::remove(logs);
  // With the obstacle gone, one more line is enough to write everything that was kept. The file is
  // read without leaving the world, so this call itself must do the writing.
  LogUtility::Log("Event", "last");
  const std::string text = Engine::Files::ReadText(logs / "1.log").value_or("");
  EXPECT_NE(text.find(";Event;0;;\n"), std::string::npos) << text;
  EXPECT_TRUE(text.ends_with(";Event;last;;\n")) << text;
}

// A world on a server of which only the address is known.
class KnownServer final : public IMultiplayerMode {
 public:
  // Gives the server a host on this machine and the port passed in; the other fields keep their
  // defaults.
  explicit KnownServer(int port) : _server{.Host = "127.0.0.1", .Port = port} {}
  void Init(IClientPlayerController&) override {}
  bool IsConnected() const override { return true; }
  const MultiplayerHostViewModel* ServerGameData() const override { return &_server; }
  void SendDisconnectMessage() override {}
  void OnApplicationPause(bool) override {}
  void SendChatMessage(bool, int64_t, const std::string&) override {}
  KitloCore::WorldChangesRepository& WorldChangesRepository() override { return _changes; }
  bool IsDestroyableSacredObject(Vector3i, ItemId, uint8_t) const override { return false; }
  void Subscribe(const Chunk2i&) override {}
  bool IsAwaitingChanges(const Chunk2i&) const override { return false; }
  double GameStartedTime() const override { return 0; }

 private:
  const MultiplayerHostViewModel _server;
  KitloCore::WorldChangesRepository _changes;
};

TEST_F(DeveloperTools, FiguresGoOnToTellOfTheServerWhenAnotherPlayerLeaves) {
  const Tools::OnlineService service{0};
  // Takes the digits after the last colon, because an address may contain earlier ones. An address
  // ending in ":4321" gives 4321.
  KnownServer mode(std::stoi(service.Address().substr(service.Address().rfind(':') + 1)));
  Enter();
  const auto label = Engine::SceneObject::Create("Figures")->Add<Engine::Label>();
  const auto figures = label->Object().Add<DeviceProfiler>();
  const auto tellsOfServer = [&] { return label->Text().find("Ping: ") != std::string::npos; };
  // The network container is handed the address of a local variable. Game belongs to the fixture
  // and lives longer than mode, so the pointer is set back to null at the end of the test.
  Game.Locator().Network()->SetMultiplayerManager(&mode);
  figures->Show(Player());
  Game.RunUntil(tellsOfServer, 1'000'000);
  // Tells of a player who left while IsConnected still says true, so the ping has to stay on the
  // label.
  mode.PlayerDisconnected.Raise();
  Game.Run(2);
  EXPECT_TRUE(tellsOfServer());
  figures->Hide();
  EXPECT_EQ(label->Text(), "");
  Game.Locator().Network()->SetMultiplayerManager(nullptr);
}

// The service names a shared world, which brings its record along; a newer one takes the place of the old copy.
TEST(BenchmarkRunner, FetchesTheCourseAndReplacesAnOldOne) {
  // There is no fixture here, so the flag is set by hand before the game is built and taken back
  // on the last line.
  Developer::IsOn = true;
  // The process id keeps apart test runs that go on at the same time on one machine.
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("quarvo-course-" + std::to_string(getpid()));
  {
    // The service is declared before the game, which needs its address, and is therefore destroyed
    // after it. Both are gone when the block ends, before their folder is removed.
    Tools::OnlineService service{0, folder.string()};
    TestGame game{GameOptions{.Server = service.Address()}};
    IServiceLocator& services = game.Locator();
    BenchmarkController& runner = *services.Network()->BenchmarkController();
    game.Enter();
    game.RunUntil([&] { return services.World()->IsWorldBuilded(); });
    runner.ActionRecorder().StartRecord();
    // A single action is enough to recognise the record later: the fetched course must hold
    // exactly one.
    runner.ActionRecorder().RecordAction(ActionType::Look, Vec3(5, 0, 0));
    runner.ActionRecorder().StopRecord();
    game.Leave();
    const auto pictures = PathHelper::WorldExtraDirectoryPath(1, PathHelper::PathType::Screenshot);
    Engine::Files::CreateFolder(pictures);
    Engine::Files::Write(pictures / "icon.jpg", Engine::Bitmap(64, 48, {200, 90, 10, 255}).EncodeJpeg());

    int runs = 0;
    const auto finished = runner.ActionRecorder().BenchmarkFinished.Subscribe([&] { ++runs; });
    const auto isCourse = [](const GameData& world) { return world.WorldData.SharedInfo.IsBenchmark; };
    std::set<std::string> seen;
    for (int round = 1; round <= 2; ++round) {
      // Copies a world that isn't a course. From the second round on, the course fetched earlier
      // is among the stored worlds too, and the filter keeps it from being uploaded again.
      const auto world = std::make_shared<GameData>(
          services.DataCache()->GetGameDatas([&](const GameData& one) { return !isCourse(one); }).at(0)->Copy());
      world->WorldData.WorldName = "Course$1";
      bool isShared = false;
      services.Network()->PregeneratedWorlds()->Upload(
          world, false, [&](UploadSharedWorldPhase phase, bool success, bool, const std::string&) {
            // Earlier phases may report success as well; only the final one counts as shared.
            isShared |= success && phase == UploadSharedWorldPhase::Final;
          });
      game.RunUntil([&] { return isShared; });
      if (round == 2) {  // a failed download keeps the old camera course
        service.Fail({.Kind = Tools::OnlineService::Trouble::CutOff, .Count = -1, .Only = "GET /files"});
        runner.RunBenchmark();
        // Loading needs a few frames to begin. Without them nothing might be pending yet, and the
        // wait below would end at once.
        game.Run(5);
        game.RunUntil([&] { return services.LoadingScreen()->Pending() == 0; });
        game.Run(20);
        service.Fail({});
        EXPECT_TRUE(services.MenuInjected());
        EXPECT_TRUE(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());
        // Shows that a download was really tried, so that the course survived a failure and not a
        // run that never asked for files.
        EXPECT_GT(service.Count("GET /files"), 0);
        // At this point seen holds only the id from the first round, so its first element is the
        // old course.
        EXPECT_EQ(services.DataCache()->GetGameDatas(isCourse).at(0)->WorldData.SharedInfo.UniqeId, *seen.begin());
      }
      runner.RunBenchmark();
      game.RunUntil([&] { return runs == round; });
      EXPECT_EQ(runner.ActionRecorder().RecordedActions().size(), 1u);
      EXPECT_TRUE(isCourse(*services.GameData()));
      seen.insert(services.GameData()->WorldData.SharedInfo.UniqeId);
      game.Leave();
      // After each round one course is stored, so the newer one has replaced the old one instead
      // of joining it.
      EXPECT_EQ(services.DataCache()->GetGameDatas(isCourse).size(), 1u);
    }
    EXPECT_EQ(seen.size(), 2u);
    EXPECT_TRUE(std::filesystem::exists(PathHelper::WorldPath({}, 1))) << "the player's own world";
  }
  std::filesystem::remove_all(folder);
  Developer::IsOn = false;
}

// No count is given, so the average has no calls to divide by and must come out as 0ms. The colon
// in the name has to be printed unchanged.
TEST(CustomProfiler, TellsOfASampleWithoutCalls) {
  const std::string line = CustomProfiler::I().GetSampleString({.Name = "Mesh: north", .Time = 3, .Max = 2});
  EXPECT_TRUE(line.starts_with("(Mesh: north) = [time=3ms (")) << line;
  EXPECT_NE(line.find("count=0, avg=0ms, max=2ms\nTotal Time: "), std::string::npos) << line;
}

}  // namespace
}  // namespace Qel::Quarvo
