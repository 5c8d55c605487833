// 500 blocks of sand in the air, one frame after another, until all have landed.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

#include "shell/EventManager.h"
#include "simulation/moving/FallingManager.h"
#include "simulation/moving/MovingManager.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

void Sandfall(benchmark::State& state) {
  constexpr int ROW = 25, BLOCKS = 500, HEIGHT = 60;
  TestWorld land;
  EventManager events;
  // The managers are entered into the services before FallingManager is built and injected, so it
  // can find both from its start.
  MovingManager moving(land.Services);
  land.Services.Set().EventManager = &events;
  land.Services.Set().MovingManager = &moving;
  FallingManager falling(land.Services);
  falling.OnInjectedGame();

  double longest = 0, all = 0;
  int frames = 0;
  for (auto _ : state) {
    state.PauseTiming();
    for (int i = 0; i < BLOCKS; ++i) {
      const BlockData sand = BlockDatas::SandBlock;
      // A grid of 25 by 20 columns with one block each: x from -12 to 12, z from -12 to 7, y from
      // 60 to 66. Block 499 goes to (12, 62, 7).
      const BlockDataPosition place = land.World.GetBlockDataPosition({i % ROW - 12, HEIGHT + i % 7, i / ROW - 12});
      falling.ProcessFallingBlocks({&sand, 1}, {&place, 1});
    }
    // Still off the clock: only the falling is timed, not the setting up.
    land.World.RunChanges();
    state.ResumeTiming();
    while (!moving.IsEmpty()) {
      const auto start = std::chrono::steady_clock::now();
      land.Clock.OnUpdate.Run();
      const double took = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
      longest = std::max(longest, took);
      all += took;
      ++frames;
    }
  }
  // Both figures span all iterations: the mean is taken over every frame, and the longest is the
  // worst of them all.
  state.counters["ms a frame"] = all / frames;
  state.counters["longest"] = longest;
}
BENCHMARK(Sandfall)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
}  // namespace Qel::Quarvo
