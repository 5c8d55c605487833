// Flowing water, cell by cell. The land is flat, so that every cell looks for a drop as far as it can see.
#include <benchmark/benchmark.h>

#include <optional>

#include "shell/EventManager.h"
#include "simulation/liquids/BaseLiquid.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr int SPRINGS = 144, A_ROW = 12, APART = 6;

struct Lake {
  Lake() {
    Land.Services.Set().EventManager = &Events;
    Land.World.SetIsWorldBuilded(true);
    Water.emplace(Land.Services);
  }
  void SetSprings(BlockData block) {
    for (int i = 0; i < SPRINGS; ++i)
      Land.Set({-28 + i % A_ROW * APART, TestWorld::GROUND + 1, -28 + i / A_ROW * APART}, block);
    Land.World.RunChanges();
  }
  int64_t Settle() {  // gives how many cells were looked at
    int64_t cells = 0;
    for (; !Water->IsAtRest(); cells += Water->ActiveCells()) Water->FlowProcessing(0);
    return cells;
  }

  TestWorld Land;
  EventManager Events;
  std::optional<WaterFlowController> Water;
};

// Springs break forth, flood the land, and dry up again.
void FloodAndDrought(benchmark::State& state) {
  Lake lake;
  int64_t cells = 0;
  for (auto _ : state)
    for (ItemId id : {ItemId::Flowing_Water, ItemId::Air}) {
      state.PauseTiming();
      lake.SetSprings(BlockData(id, 0));
      state.ResumeTiming();
      cells += lake.Settle();
    }
  state.counters["cell"] = benchmark::Counter(double(cells), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(FloodAndDrought)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Qel::Quarvo
