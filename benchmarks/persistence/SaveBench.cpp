// What a player waits for: the snapshot of a save, in the middle of play, and the land around him when he enters a
// world. Disks differ: they are left out by not waiting for them.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "benchmarks/OldWorld.h"
#include "engine/frame/Time.h"
#include "engine/platform/Paths.h"
#include "generation/population/NewLand.h"
#include "generation/streaming/GeneratorClientLocal.h"
#include "helpers/paths/PathHelper.h"
#include "native/Terrain.h"
#include "persistence/SaveManager.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/legacy/ChunkSerializer.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestWorld.h"
#include "world/OvalHelper.h"

namespace Qel::Quarvo {
namespace {

// Hands on every write with false as its last argument, whatever the caller passed, and reports a
// flush as done without doing one.
struct NoFlush : SaveDisk {
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool) override {
    return SaveDisk::Write(file, bytes, false);
  }
  bool Flush(const Path&, std::span<const std::string>) override { return true; }
};

// A test world with a save manager that works in an emptied temporary folder. The constructor
// changes settings that belong to the whole process, such as the paths, the loaded world and the
// clock, so two of these must not live at once.
class SavedWorld {
 public:
  SavedWorld() {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "quarvo_bench_saves";
    // Clears what an earlier run left, so that no benchmark starts with its files.
    std::filesystem::remove_all(folder);
    Engine::Paths::Choose("quarvo", folder);
    PathHelper::SetLoadedWorld(1);
    Engine::Time::UseVirtualClock(0);
    World::WorldSerializationEnabled = false;
    Game.Game.WorldData.WorldId = 1;
    Game.Game.WorldData.WorldName = "Home$1";
    Game.Game.WorldData.RandomSeed = 1;
    Saves = std::make_unique<SaveManager>(Game.Services, Game.Jobs, std::make_unique<NoFlush>());
    Game.Services.Set().SaveManager = Saves.get();
  }
  ~SavedWorld() {
    PathHelper::SetLoadedWorld(-1);
    World::WorldSerializationEnabled = true;
  }

  TestWorld Game{-1};
  // Declared after the world because members are destroyed in reverse order: the manager uses the
  // world's services and jobs and has to go first.
  std::unique_ptr<SaveManager> Saves;
};

// Installs a square of columns with its corner at the origin, always from seed 1. With a width of
// 20, column 47 goes to x = 7 * 16 = 112 and z = 2 * 16 = 32.
void FillWithLand(SavedWorld& saved, int width) {
  const Native::Terrain land({.Seed = 1});
  for (int i = 0; i < width * width; ++i) {
    const Chunk2i place(i % width * 16, i / width * 16, DimensionType::Upper);
    saved.Game.World.InstallColumn(place, MakeNewLand(land, place));
  }
}

void SaveRound400(benchmark::State& state) {
  SavedWorld saved;
  FillWithLand(saved, 20);
  double snapshot = 0;
  for (auto _ : state) {
    // Marks all 400 columns before each round, so that every round has the same amount to save.
    // This is part of the benchmark's own time, but not of the snapshot.
    for (Chunk* chunk : saved.Game.World.GetAllChunks()) chunk->SetIsChanged(true);
    bool isOver = false;
    const double start = Engine::Time::Real();
    // Only this call counts as the snapshot; the rest of the save goes on in the frames below. The
    // callback writes to a local variable, so the loop must not be left before it has run.
    saved.Saves->SaveRound([&] { isOver = true; });
    snapshot += Engine::Time::Real() - start;
    while (!isOver) saved.Game.Loop.RunFrame(Engine::FrameLoop::Extent::KeepAlive);
  }
  state.counters["snapshot_ms"] = snapshot * 1000 / double(state.iterations());
}
BENCHMARK(SaveRound400)->Unit(benchmark::kMillisecond)->UseRealTime();

void WriteColumn(benchmark::State& state) {
  SavedWorld saved;
  FillWithLand(saved, 4);
  std::vector<ColumnSave> saves;
  // The copies to save are made ahead, which leaves only the serializing in the timed loop.
  for (const Chunk* chunk : saved.Game.World.GetAllChunks()) saves.emplace_back(*chunk);
  size_t i = 0, bytes = 0;
  for (auto _ : state) bytes += SafeChunkSerializer::Serialize(saves[i++ % saves.size()]).size();
  state.counters["bytes"] = double(bytes) / double(state.iterations());
}
BENCHMARK(WriteColumn)->Unit(benchmark::kMicrosecond);

void ReadColumn(benchmark::State& state) {
  SavedWorld saved;
  FillWithLand(saved, 4);
  // Each column's bytes stay in memory beside its place, which reading needs as well. No file is
  // opened in the timed loop.
  std::vector<std::pair<Chunk2i, std::vector<uint8_t>>> files;
  for (const Chunk* chunk : saved.Game.World.GetAllChunks())
    files.emplace_back(chunk->WorldPos(), SafeChunkSerializer::Serialize(ColumnSave(*chunk)));
  size_t i = 0;
  for (auto _ : state) {
    const auto& [place, bytes] = files[i++ % files.size()];
    benchmark::DoNotOptimize(SafeChunkSerializer::Deserialize(bytes, place).BiomeId);
  }
}
BENCHMARK(ReadColumn)->Unit(benchmark::kMicrosecond);

// The same land, as older builds saved it: at most twice as long.
void ReadOldColumn(benchmark::State& state) {
  const Native::Terrain land({.Seed = 1});
  const Chunk2i place(0, 0, DimensionType::Upper);
  const NewColumn column = MakeNewLand(land, place);
  OldColumn old(place);
  // The index holds y, x and z from high bits to low. For i = 4660 that is y 18, x 3, z 4, found
  // in section 1 at cell 564.
  for (int i = 0; i < Native::COLUMN_CELLS; ++i)
    old.Set({i >> 4 & 15, i >> 8, i & 15}, column.Cells[size_t(i >> 12)][i & 4095]);
  const std::vector<uint8_t> store = old.Store(false);
  for (auto _ : state) benchmark::DoNotOptimize(ChunkSerializer::Deserialize(store, place, "").WaterHeight);
}
BENCHMARK(ReadOldColumn)->Unit(benchmark::kMicrosecond);

// How long until all 200 columns in view are there and lit; `start_ms`: those that one must see to begin. Nothing is
// drawn.
void EnterWorld(benchmark::State& state) {
  const bool isSaved = state.range(0);
  struct Settings : IGameSettings {
  } settings;  // render distance 17
  // Declared after the settings, so that it is destroyed before them: its services keep a pointer
  // to them.
  SavedWorld saved;
  TestWorld& world = saved.Game;
  world.Player.RenderDistance = settings.RenderDistance();
  world.Services.Set().GameSettings = &settings;
  double begin = 0;
  // Enters the world once and returns the seconds until it is whole; the time until it can begin
  // goes to `begin`. Leaving the world again happens after the clock is read, so it is not
  // counted.
  const auto enter = [&] {
    GeneratorClientLocal generator(world.Services, world.Jobs, {3, 4});
    world.Services.Set().Generator = &generator;
    const double start = Engine::Time::Real();
    world.Services.InjectedGame.Fire();
    for (bool isWhole = false; !isWhole;) {
      world.Frame();
      // Zero means that the beginning has not been seen yet, so only the first frame that finds
      // the world built sets it. The caller must reset it before each timed entry.
      if (begin == 0 && world.World.IsWorldBuilded()) begin = Engine::Time::Real() - start;
      // A settled world alone is not enough: no column may still be waiting to be created, and as
      // many as can be seen must be there.
      isWhole = world.World.IsSettled() && generator.WaitingForCreateChunks() == 0 &&
                world.World.GetAllChunksCount() >= generator.GetPotentiallyVisibleChunksCount();
    }
    const double seconds = Engine::Time::Real() - start;
    world.World.DestroyAllChunk();
    while (world.Jobs.IsProcessing()) world.Frame();  // packs the columns that were left: no part of the next entering
    // The generator is a local variable, so the services must drop their pointer before it goes.
    world.Services.Set().Generator = nullptr;
    return seconds;
  };
  // An untimed entry makes the land and a save writes it, so that the timed entries have something
  // to load. There is no callback, hence the wait on the manager itself.
  if (isSaved) {
    enter();
    saved.Saves->SaveRound({});
    while (saved.Saves->IsSaving()) world.Frame();
  }
  double beginnings = 0;
  for (auto _ : state) {
    if (!isSaved) {  // a new world for each entering
      world.Game.WorldData.RandomSeed++;
      saved.Saves = std::make_unique<SaveManager>(world.Services, world.Jobs, std::make_unique<NoFlush>());
      // The assignment above destroyed the previous manager, so the services must be given the new
      // one before the next entry.
      world.Services.Set().SaveManager = saved.Saves.get();
    }
    begin = 0;
    state.SetIterationTime(enter());
    beginnings += begin;
  }
  state.counters["start_ms"] = beginnings * 1000 / double(state.iterations());
}
BENCHMARK(EnterWorld)->ArgName("saved")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace
}  // namespace Qel::Quarvo
