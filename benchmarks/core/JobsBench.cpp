// How long jobs wait, and what handing them over costs.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

#include "core/jobs/ShortLock.h"
#include "core/signals/Signal.h"
#include "tests/core/JobLoop.h"

namespace Qel::Core {
namespace {

using Clock = std::chrono::steady_clock;

double Seconds(Clock::duration time) { return std::chrono::duration<double>(time).count(); }

void Work(std::chrono::microseconds time) {
  for (auto end = Clock::now() + time; Clock::now() < end;) PauseThread();
}

// From adding a job to its first instruction, after the workers have rested for a while.
void StartOneJob(benchmark::State& state, Priority priority) {
  JobLoop loop;
  std::chrono::microseconds rest(state.range(0));
  std::atomic<int64_t> started;
  std::vector<double> times;
  for (auto _ : state) {
    if (rest > std::chrono::microseconds(50))
      std::this_thread::sleep_for(rest);
    else
      Work(rest);
    started = 0;
    auto begin = Clock::now();
    loop.Jobs.AddTask([&] { started = Clock::now().time_since_epoch().count(); }, priority);
    while (started == 0) PauseThread();
    times.push_back(Seconds(Clock::duration(started) - begin.time_since_epoch()));
    state.SetIterationTime(times.back());
  }
  std::ranges::nth_element(times, times.begin() + times.size() / 2);
  state.counters["median_us"] = times[times.size() / 2] * 1e6;  // the mean would depend on how busy the machine is
}
BENCHMARK_CAPTURE(StartOneJob, parallel, Priority::Undefined)->Arg(5)->Arg(1000)->ArgName("rest_us")->UseManualTime();
BENCHMARK_CAPTURE(StartOneJob, lane, Priority::High)->Arg(5)->Arg(1000)->ArgName("rest_us")->UseManualTime();

// Empty jobs, added one by one while the lane runs.
void StreamOfJobs(benchmark::State& state, Priority priority) {
  constexpr int JOBS = 100000;
  JobLoop loop;
  for (auto _ : state) {
    for (int i = 0; i < JOBS; i++) loop.Jobs.AddTask([] {}, priority);
    while (loop.Jobs.IsProcessing())
      std::this_thread::sleep_for(std::chrono::microseconds(50));  // asks rarely, since IsProcessing locks the lanes
  }
  state.SetItemsProcessed(state.iterations() * JOBS);
  state.counters["per_job"] =
      benchmark::Counter(double(JOBS), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK_CAPTURE(StreamOfJobs, lane, Priority::High)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(StreamOfJobs, parallel, Priority::Undefined)->Unit(benchmark::kMillisecond)->UseRealTime();

// 10,000 jobs of 0.1 ms on all cores; meanwhile an urgent one now and then.
void PureJobs(benchmark::State& state) {
  JobLoop loop;
  std::vector<double> waits;  // written by one lane
  for (auto _ : state) {
    for (int i = 0; i < 10000; i++)
      loop.Jobs.Compute(
          {WorkClass::Terrain, i, 0}, [] { Work(std::chrono::microseconds(100)); }, [] {});
    while (loop.Jobs.IsProcessing()) {
      loop.Jobs.AddTask([&, begin = Clock::now()] { waits.push_back(Seconds(Clock::now() - begin) * 1000); });
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    loop.Run();
  }
  std::ranges::sort(waits);
  state.counters["urgent_median_ms"] = waits[waits.size() / 2];
  state.counters["urgent_longest_ms"] = waits.back();
}
BENCHMARK(PureJobs)->Unit(benchmark::kMillisecond)->UseRealTime();

struct Listener {
  alignas(64) int Sum = 0;
  void Hear(int value) { Sum += value; }
};

void FireSignal(benchmark::State& state) {
  std::vector<Listener> listeners(500);
  Signal<int> signal;
  for (Listener& listener : listeners) signal.Subscribe(Engine::Delegate<int>::Bind<&Listener::Hear>(&listener));
  for (auto _ : state) signal.Fire(1);
  benchmark::DoNotOptimize(listeners.data());
}
BENCHMARK(FireSignal);

}  // namespace
}  // namespace Qel::Core
