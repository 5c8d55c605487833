#include <benchmark/benchmark.h>

#include "benchmarks/native/Ground.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

// All columns of the land in turn; `Fresh` cells have not been looked at by light before.
template <bool Fresh>
void FirstLightOfColumn(benchmark::State& state) {
  Ground& ground = Ground::Get();
  std::array<SectionLight, SECTIONS> light;
  int at = 0;
  for (auto _ : state) {
    int x = 1 + at / (Ground::SIZE - 2) % (Ground::SIZE - 2), z = 1 + at % (Ground::SIZE - 2);
    ++at;
    if (Fresh) {  // with unshared cells, as in a column that was just generated
      for (SectionCells& cells : ground.At(x, z).Cells) {
        if (!cells.IsUniform()) cells.Writable();
      }
    }
    FirstLight(ground.Around(x, z), ground.Traits, ground.Rules, light);
    benchmark::DoNotOptimize(light);
  }
}
BENCHMARK(FirstLightOfColumn<true>)->Name("light.first");
BENCHMARK(FirstLightOfColumn<false>)->Name("light.first.known_cells");

// Times the light of one cell that changes to and fro; only one of the two ways is timed.
void Edit(benchmark::State& state, int x, int y, int z, ItemId before, ItemId after) {
  Ground& ground = Ground::Get();
  LightFlood flood;
  BlockData first = ground.Cell(x, y, z);
  auto write = [&](ItemId id) {
    LightChange change{x, y, z, ground.Cell(x, y, z)};
    ground.Set(x, y, z, BlockData(id, 0));
    flood.Run({&change, 1}, ground, ground.Traits, ground.Rules);
  };
  for (auto _ : state) {
    state.PauseTiming();
    write(before);
    state.ResumeTiming();
    write(after);
  }
  write(first.ItemId());
}

int SurfaceHeight(Ground& ground, int x, int z) {
  int y = COLUMN_HEIGHT - 1;
  while (ground.Cell(x, y, z).ItemId() == ItemId::Air) --y;
  return y;
}

void TorchRemoved(benchmark::State& state) {
  Edit(state, 88, SurfaceHeight(Ground::Get(), 88, 88) + 1, 88, ItemId::Torch, ItemId::Air);
}
BENCHMARK(TorchRemoved)->Name("light.torch_removed");

// A hall of 24 x 24 x 6 cells whose shaft is closed by one block.
void Shaft(benchmark::State& state, ItemId before, ItemId after) {
  Ground& ground = Ground::Get();
  const int x = 104, z = 104, top = SurfaceHeight(ground, x, z);
  std::vector<ColumnSections> kept = ground.Columns;
  for (int a = x - 20; a < x + 4; ++a) {
    for (int b = z - 20; b < z + 4; ++b) {
      for (int y = 24; y < (a == x && b == z ? top : 30); ++y) ground.Set(a, y, b, BlockData());
    }
  }
  for (int a = 4; a < 9; ++a) {
    for (int b = 4; b < 9; ++b) FirstLight(ground.Around(a, b), ground.Traits, ground.Rules, ground.At(a, b).Light);
  }
  Edit(state, x, top, z, before, after);
  ground.Columns = kept;
}
BENCHMARK_CAPTURE(Shaft, , ItemId::Stone, ItemId::Air)->Name("light.shaft_opened");
BENCHMARK_CAPTURE(Shaft, , ItemId::Air, ItemId::Stone)->Name("light.shaft_closed");

}  // namespace
}  // namespace Qel::Native
