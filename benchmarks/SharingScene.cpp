/*
 * Measures packing, unpacking, sending and fetching a large world, and then clearing a flat one,
 * each against a budget. Sharing holds a whole game and a service of its own, whose address the
 * game is given, and drives the frames itself: RunUntil runs them until a callback or a state of
 * the game says that a step is over. The order matters: the world is written to disk before it is
 * packed, and it has to be sent before it can be listed and fetched.
 */
#include "benchmarks/SharingScene.h"

#include <malloc.h>

#include <chrono>
#include <cstdio>
#include <optional>
#include <random>
#include <stdexcept>

#include "app/FrameTimes.h"
#include "app/Game.h"
#include "app/ServiceLocator.h"
#include "benchmarks/Budget.h"
#include "benchmarks/TemporaryFolder.h"
#include "content/packs/PackFiles.h"
#include "engine/Modules.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/columns/ChunkPathExtensions.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISetupMinigame.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "shell/settings/PrefsManager.h"
#include "tools/standin/OnlineService.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// 100 * 100 files of 4,000 bytes make 40 MB of columns.
constexpr int WORLD_SIDE = 100, COLUMN_SIZE = 4000;  // columns; bytes
// ClearLand waits until at least this many are loaded before it starts to measure.
constexpr size_t CLEARED = 400;                      // columns

template <class F>
double TimeOf(F&& run) {
  // Wall time, since waiting for the service and the disk counts here too.
  const auto begin = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

// Counts only blocks in use, not freed memory that the allocator keeps for later.
double HeapInMegabytes() { return double(mallinfo2().uordblks) / (1 << 20); }

std::shared_ptr<GameData> MakeWorld() {
  auto game = std::make_shared<GameData>();
  game->WorldData.WorldId = 1;
  game->WorldData.WorldName = "Large$1";
  const std::filesystem::path folder = PathHelper::WorldPath({}, 1);
  Engine::Files::CreateFolder(folder / "screenshots");
  Engine::Files::Write(folder / "screenshots" / "icon.png", Engine::Bitmap(64, 48, {200, 90, 10, 255}).EncodePng());
  const std::vector<uint8_t> record = WorldSerializer::Serialize(*game);
  Engine::Files::Write(folder / "level", std::as_bytes(std::span(record)));
  // The fixed seed makes the same world in each run. Its noise cannot be compressed to speak of,
  // so no step gets cheaper by shrinking the data.
  std::mt19937 chance(1);
  std::vector<uint32_t> column(COLUMN_SIZE / 4);
  for (int x = 0; x < WORLD_SIDE; ++x)
    for (int z = 0; z < WORLD_SIDE; ++z) {
      for (uint32_t& bytes : column) bytes = uint32_t(chance());
      // Columns are placed by their first block, so those on a side run from 0 to 99 * 16 = 1584.
      const Chunk2i place({x * 16, z * 16}, KitloCore::DimensionType::Upper);
      Engine::Files::Write(folder / ChunkPathExtensions::GetFileName(place), std::as_bytes(std::span(column)));
    }
  return game;
}

Engine::ApplicationOptions WithoutPicture(const std::filesystem::path& data) {
  Engine::ApplicationOptions options;
  options.DataFolder = (data / "data").string();
  return options;
}

class Sharing {
 public:
  void Run() {
    PrefsManager::I().ComicsWatched.Set(true);
    _game.Start();
    RunUntil([this] { return _game.Locator().MenuInjected(); });
    const std::shared_ptr<GameData> world = MakeWorld();
    PrintBudgetHead();
    const std::filesystem::path pack = _folder.Path() / "pack", copy = _folder.Path() / "copy";
    // Puts the files into a folder beside the pack, so that the world itself is not written over.
    const auto placeOf = [&copy](const std::string&, const std::string& name) { return copy / name; };
    PrintBudget("packing", TimeOf([&] { PackHelper::PackFiles(PathHelper::WorldPath({}, 1), pack, "data"); }), 0.5,
                "s");
    PrintBudget("unpacking", TimeOf([&] { PackHelper::Unpack(pack, placeOf); }), 0.5, "s");

    PregeneratedWorldsController& catalogue = *_game.Locator().Network()->PregeneratedWorlds();
    Measure("sending", 8, [&](bool& isOver, bool& isDone) {
      catalogue.Upload(world, false, [&](UploadSharedWorldPhase phase, bool success, bool, const std::string&) {
        // A failure in any phase ends the wait at once, but success does so only in the final one.
        // Being over without being done is what makes Measure throw.
        isDone = success && phase == UploadSharedWorldPhase::Final;
        isOver = !success || isDone;
      });
    });
    std::shared_ptr<GameData> listed;
    // An empty list makes at(0) throw, which ends the benchmark instead of leaving it to wait.
    catalogue.GetList(1, 1, false, {.Category = "New"}, [&](auto worlds, int64_t) { listed = worlds.at(0); }, {});
    RunUntil([&] { return listed != nullptr; });
    // The number that the fetched world gets here; 1 belongs to the world that was sent.
    listed->WorldData.WorldId = 2;
    Measure("fetching", 2, [&](bool& isOver, bool& isDone) {
      catalogue.Download(*listed, [&](DownloadResult result, std::shared_ptr<GameData>) {
        isDone = result == DownloadResult::Succeeded;
        isOver = true;
      });
    });
    ClearLand();
  }

 private:
  // Clears the land, as the editor of maps for rounds does before somebody builds there.
  void ClearLand() {
    ServiceLocator& game = _game.Locator();
    auto flat = std::make_shared<GameData>();
    WorldData& land = flat->WorldData;
    land.WorldId = 3;
    land.WorldName = "Flat$3";
    land.WorldType = WorldType::Flat;
    land.GameType = GameType::Creative;
    land.WorldSpawnPosition = {8, 126, 8};
    land.IsNew = true;
    game.SetGameData(flat);
    game.LoadGame();
    RunUntil([&] { return game.GameInjected() && game.World()->IsWorldBuilded(); });
    RunUntil([&] { return game.World()->GetAllChunksPos().size() >= CLEARED; });
    game.SetupMinigameManager()->WorldSize = 1;
    FrameTimes times(_app.Frames());
    times.Start();
    game.SetupMinigameManager()->HandleSelectedAction();
    // The game sets this flag in its data; here it is taken as the sign that the clearing has come
    // to its end, and with it the frames that count.
    RunUntil([&] { return game.GameData()->WorldData.LoadWholeWorld; });
    PrintBudget("clearing 400 columns, longest frame", double(times.WholeFrame(1)), 16, "ms");
    times.Print(stdout);
  }

  // Tests before each frame, so a condition that already holds costs none. There is no time limit,
  // so callbacks that set such a condition have to come on failure as well.
  void RunUntil(const std::function<bool()>& test) {
    while (!test()) _app.RunFrame();
  }

  template <class F>
  void Measure(const char* what, double budget, F&& begin) {
    bool isOver = false, isDone = false;
    // Lets work that the step before has left behind run out, so that it does not count in the
    // times and the memory of this one.
    for (int i = 0; i < 100; ++i) _app.RunFrame();
    const double before = HeapInMegabytes();
    double most = before;
    FrameTimes times(_app.Frames());
    times.Start();
    PrintBudget(what, TimeOf([&] {
                  begin(isOver, isDone);
                  RunUntil([&] {
                    // Looked at once between frames, so the peak is that of the moments when a
                    // frame has ended.
                    most = std::max(most, HeapInMegabytes());
                    return isOver;
                  });
                }),
                budget, "s");
    // Thrown only after the time has been printed, so the output still shows how long the failed
    // step took.
    if (!isDone) throw std::runtime_error("It has failed.");
    PrintBudget("  main thread, median", double(times.WholeFrame(0.5f)), 1, "ms");
    PrintBudget("  main thread, longest", double(times.WholeFrame(1)), 8, "ms");
    PrintBudget("  memory", most - before, 20, "MB");
  }

  // Members are made in this order and destroyed in reverse. The folder has to outlive what writes
  // into it, and the game needs the address of the running service as well as the application.
  TemporaryFolder _folder{"sharing"};
  Tools::OnlineService _service{0, (_folder.Path() / "service").string()};
  Engine::Application _app{WithoutPicture(_folder.Path())};
  Engine::Modules _modules{_app};
  Game _game{_app, {.Device = KitloCore::DevicePerformance::High, .RenderDistance = 25, .Server = _service.Address()}};
};

}  // namespace

int RunSharing(const CommandLine&) {
  Sharing().Run();
  return 0;
}

}  // namespace Qel::Quarvo
