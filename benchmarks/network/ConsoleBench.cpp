// What the console takes of a frame: hints at each key, and the largest box that one can fill.
#include <benchmark/benchmark.h>

#include <chrono>

#include "core/jobs/ThreadProcessor.h"
#include "network/console/ConsoleController.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

void HintsForALetter(benchmark::State& state) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  ConsoleController& console = *play.Services().ConsoleController();
  size_t shown = 0;
  const Engine::Subscription hints = console.ConsoleUpdate.Subscribe([&](const std::string&) { ++shown; });
  console.DescriptionOnValueChanged("/setblock 1 1 1 e");  // the first one makes the table of names
  shown = 0;
  for (auto _ : state) console.DescriptionOnValueChanged("/setblock 1 1 1 e");
  state.counters["hints"] = double(shown) / double(state.iterations());
}
BENCHMARK(HintsForALetter)->Unit(benchmark::kMillisecond);

// From the first cell to the notice of success. Light and meshes follow later.
void FillTheLargestBox(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  TestPlay play({.GameType = KitloCore::GameType::Creative, .RenderDistance = 7});
  ConsoleController& console = *play.Services().ConsoleController();
  Clock::time_point begin, end;
  const Engine::Subscription done = console.AlertShown.Subscribe([&](const std::string&) { end = Clock::now(); });
  bool isFull = false;
  for (auto _ : state) {
    Core::ThreadProcessor::Instance().AddTask([&] { begin = Clock::now(); }, Core::Priority::MainThread);
    end = {};
    isFull = !isFull;
    if (!console.CommandExecute(isFull ? "/fill 0 10 0 15 25 15 stone" : "/fill 0 10 0 15 25 15 air"))
      return state.SkipWithError("The line was refused");
    play.TickUntil([&] { return end != Clock::time_point(); });
    state.SetIterationTime(std::chrono::duration<double>(end - begin).count());
    play.Tick(20);
  }
}
BENCHMARK(FillTheLargestBox)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(40);

}  // namespace
}  // namespace Qel::Quarvo
