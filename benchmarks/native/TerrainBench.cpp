#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "native/Packer.h"
#include "native/Terrain.h"
#include "native/terrain/Sites.h"

namespace Qel::Native {
namespace {

using KitloCore::DimensionType;

constexpr int SIDE = 32, COLUMNS = SIDE * SIDE, SEEDS = 4;

// Every column of seeds 1 to 4 in turn, each new to its generator: what exploring costs.
void GenerateColumn(benchmark::State& state) {
  auto dimension = DimensionType(state.range(0));
  // Columns are kept as a world keeps them, in memory that has been used before: the system takes as long to clear
  // fresh pages.
  std::vector<GeneratedColumn> kept(COLUMNS);
  for (GeneratedColumn& column : kept)
    for (SectionCells& cells : column.Cells)
      std::fill_n((cells = SectionCells::New()).Writable(), SECTION_CELLS, BlockData());
  std::unique_ptr<Terrain> terrain;
  int at = 0;
  for (auto _ : state) {
    if (at % COLUMNS == 0) {
      state.PauseTiming();
      terrain = std::make_unique<Terrain>(TerrainOptions{.Seed = 1 + at / COLUMNS % SEEDS});
      state.ResumeTiming();
    }
    int place = at++ % COLUMNS;
    kept[std::size_t(place)] = terrain->Provide(dimension, place / SIDE * 16, place % SIDE * 16);
  }
}
BENCHMARK(GenerateColumn)
    ->ArgName("dimension")
    ->Arg(int(DimensionType::Upper))
    ->Arg(int(DimensionType::Nether))
    ->Iterations(COLUMNS* SEEDS)
    ->Unit(benchmark::kMicrosecond);

// All columns of the nearest place of that kind, for one seed after another; planning it is counted, too.
void GeneratePlace(benchmark::State& state) {
  const auto kind = SiteKind(state.range(0));
  state.SetLabel(NameOf(kind));
  const DimensionType dimension = kind == SiteKind::NetherBridge ? DimensionType::Nether : DimensionType::Upper;
  int64_t seed = 0, columns = 0;
  for (auto _ : state) {
    state.PauseTiming();
    const TerrainOptions options{.Seed = ++seed};
    const Terrain terrain(options);
    const auto site = Sites(options).Nearest(kind, 0, 0, 4000);
    state.ResumeTiming();
    if (!site) continue;
    for (int x = (site->X - site->Reach) & ~15; x < site->X + site->Reach; x += 16)
      for (int z = (site->Z - site->Reach) & ~15; z < site->Z + site->Reach; z += 16, ++columns)
        benchmark::DoNotOptimize(terrain.Provide(dimension, x, z));
  }
  state.counters["column"] =
      benchmark::Counter(double(columns), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(GeneratePlace)->ArgName("kind")->DenseRange(0, SITE_KINDS - 1)->Iterations(20)->Unit(benchmark::kMillisecond);

// Looks for the village nearest to where players begin, in a world that nothing is known of yet.
void FindVillage(benchmark::State& state) {
  int64_t seed = 0;
  for (auto _ : state) {
    state.PauseTiming();
    const Terrain terrain({.Seed = ++seed});
    const KitloCore::Vector3i spawn = terrain.SpawnPosition({int(seed * 97 % 2048), 126, int(seed * 331 % 2048)});
    const Terrain fresh({.Seed = seed});
    state.ResumeTiming();
    benchmark::DoNotOptimize(fresh.FindNearestVillage(spawn, 4000));
  }
}
BENCHMARK(FindVillage)->Iterations(50)->Unit(benchmark::kMillisecond);

const std::vector<GeneratedColumn>& Columns() {
  static const std::vector<GeneratedColumn> columns = [] {
    std::vector<GeneratedColumn> made;
    for (int seed = 1; seed <= SEEDS; ++seed) {
      Terrain terrain({.Seed = seed});
      for (int i = 0; i < 64; ++i) made.push_back(terrain.Provide(DimensionType::Upper, i / 8 * 64, i % 8 * 64));
    }
    return made;
  }();
  return columns;
}

void PackColumn(benchmark::State& state) {
  const auto& columns = Columns();
  std::vector<std::byte> packed;
  std::size_t at = 0, bytes = 0;
  for (auto _ : state) {
    packed.clear();
    bytes += PackCells(columns[at++ % columns.size()].Cells, packed);
  }
  state.counters["bytes"] = double(bytes) / double(at);
}
BENCHMARK(PackColumn)->Unit(benchmark::kMicrosecond);

void UnpackColumn(benchmark::State& state) {
  std::vector<std::vector<std::byte>> packed;
  for (const GeneratedColumn& column : Columns()) PackCells(column.Cells, packed.emplace_back());
  std::array<SectionCells, SECTIONS> cells;
  std::size_t at = 0;
  for (auto _ : state) benchmark::DoNotOptimize(UnpackCells(packed[at++ % packed.size()], cells));
}
BENCHMARK(UnpackColumn)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Native
