#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "native/Packer.h"
#include "native/Terrain.h"

namespace Qel::Native {
namespace {

using KitloCore::DimensionType;

constexpr int SIDE = 32, COLUMNS = SIDE * SIDE, SEEDS = 4;

// Every column of seeds 1 to 4 in turn, each new to its generator: what exploring costs.
void GenerateColumn(benchmark::State& state) {
  auto dimension = DimensionType(state.range(0));
  // Kept as a world keeps them, in memory that has been used before: the system takes as long to clear fresh pages.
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
