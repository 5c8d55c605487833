// Measures what screens take of a frame, and how long a function runs.
#pragma once

#include <time.h>

#include <algorithm>
#include <cstdio>
#include <vector>

#include "benchmarks/memory/Allocations.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

template <class F>
double MillisecondsOf(F&& run) {  // processor time of this thread, however busy the machine is
  const auto now = [] {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
  };
  const double begin = now();
  run();
  return now() - begin;
}

class ScreenCost {
 public:
  void Add() {  // measures the frame that has just been drawn
    const uint64_t before = Allocations();
    _times.push_back(MillisecondsOf([this] { _draws = std::max(_draws, Engine::Ui::Prepare()); }));
    _allocations.push_back(Allocations() - before);
  }
  void Print(const char* name) {
    std::ranges::sort(_times);
    std::ranges::sort(_allocations);
    std::printf("%-24s %.3f ms (99 %%: %.3f), %d draw calls, %d allocations\n", name, _times[_times.size() / 2],
                _times[_times.size() * 99 / 100], _draws, int(_allocations[_allocations.size() / 2]));
    std::fflush(stdout);
  }

 private:
  std::vector<double> _times;
  std::vector<uint64_t> _allocations;
  int _draws = 0;
};

}  // namespace Qel::Quarvo
