/*
 * Measures two costs that come with frames: raising an event to its handlers, and running a frame
 * while routines wait for it. The argument is the number of handlers or routines, and 0 gives the
 * bare cost to compare with.
 */
#include <benchmark/benchmark.h>

#include "engine/base/Event.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"

namespace Qel::Engine {
namespace {

struct Counter {
  int64_t Sum = 0;
  void Add(int value) { Sum += value; }
};

void RaiseEvent(benchmark::State& state) {
  Event<int> event;
  std::vector<Counter> counters(static_cast<size_t>(state.range(0)));
  // The delegates point into the vector, so it has its full size before the first is bound.
  for (Counter& counter : counters) event.Add(Delegate<int>::Bind<&Counter::Add>(&counter));
  for (auto _ : state) event.Raise(1);
  benchmark::DoNotOptimize(counters);
}
BENCHMARK(RaiseEvent)->Arg(0)->Arg(1)->Arg(10);

// Never ends, so the number of waiting routines stays the same for the whole run.
Routine Idle() {
  for (;;) co_await NextFrame();
}

void FrameWithRoutines(benchmark::State& state) {
  Time::Reset();
  Time::UseVirtualClock(0.05f);
  FrameLoop loop;
  RoutineRunner runner(loop);
  for (int64_t i = 0; i < state.range(0); ++i) runner.Start(Idle());
  for (auto _ : state) loop.RunFrame();
  Time::Reset();
}
BENCHMARK(FrameWithRoutines)->Arg(0)->Arg(1000);

}  // namespace
}  // namespace Qel::Engine
