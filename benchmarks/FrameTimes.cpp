/*
 * Stamps the thread's processor time at each step of the frame loop and turns the stamps into one
 * row of durations per frame. The constructor hangs a hook on every step up to the last, whose
 * hook closes the row once Start has been called; Print then sorts the rows into a table.
 */
#include "benchmarks/FrameTimes.h"

#include <time.h>

#include <algorithm>
#include <numeric>
#include <string_view>

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Step;

namespace {

int64_t Now() {  // ns of this thread
  timespec time{};
  // This clock stands still while the thread sleeps or waits, so waiting does not count.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

}  // namespace

template <size_t I>
void FrameTimes::OnStep() {
  _begins[I] = Now();
  if constexpr (I == STEPS) {
    // Without a first stamp the frame began before the hooks were there.
    if (!_isOn || !_begins[0]) return;
    Frame& frame = _frames.emplace_back();
    int64_t at = _begins[0];
    for (size_t i = 0; i < STEPS; ++i) {  // steps that were left out take no time
      // A hook that did not run leaves an old stamp, which max replaces: with 100, 40, 160 the
      // parts take 0 and 60.
      const int64_t end = std::max(at, _begins[i + 1]);
      frame[i] = float(end - at) * 1e-6f;
      at = end;
    }
  }
}

template <size_t... I>
void FrameTimes::Hook(Engine::FrameLoop& frames, bool on, std::index_sequence<I...>) {
  auto each = [&](Step step, Delegate<> run) { on ? frames.AddHook(step, run) : frames.RemoveHook(step, run); };
  (each(Step(I), Delegate<>::Bind<&FrameTimes::OnStep<I>>(this)), ...);
}

FrameTimes::FrameTimes(Engine::FrameLoop& frames) : _loop(frames) {
  Hook(_loop, true, std::make_index_sequence<STEPS + 1>());
}

// The loop must outlive this object, and must not call it afterwards.
FrameTimes::~FrameTimes() { Hook(_loop, false, std::make_index_sequence<STEPS + 1>()); }

void FrameTimes::Print(std::FILE* to) const {
  if (_frames.empty()) return;
  // A part ends where the hooks of the next step have run: the engine's modules hang there.
  constexpr std::string_view NAMES[STEPS] = {"fixed", "components", "-",    "jobs",    "tick", "routines",
                                             "-",     "changes",    "late", "drawing", "-",    "-"};
  auto print = [&](std::string_view name, auto valueOf) {
    std::vector<float> values;
    for (const Frame& frame : _frames) values.push_back(valueOf(frame));
    std::ranges::sort(values);
    const float mean = std::accumulate(values.begin(), values.end(), 0.0f) / float(values.size());
    // Rounds down: of 300 values, 0.99 picks index 296.
    auto at = [&](double part) { return values[size_t(double(values.size() - 1) * part)]; };
    std::fprintf(to, "%-10s %8.3f %8.3f %8.3f %8.3f\n", std::string(name).c_str(), mean, at(0.5), at(0.99), at(1));
  };
  std::fprintf(to, "%zu frames      mean   median      99%%      max  ms\n", _frames.size());
  for (size_t i = 0; i < STEPS; ++i)
    if (NAMES[i] != "-") print(NAMES[i], [i](const Frame& frame) { return frame[i]; });
  // Adds up each frame before sorting, so its median need not be the sum of the medians above.
  print("all", [](const Frame& frame) { return std::accumulate(frame.begin(), frame.end(), 0.0f); });
}

}  // namespace Qel::Quarvo
