// How much somebody may do: say messages, add contents. Grows all the time up to the most, with which it begins, so
// what comes late and all at once after a pause still counts. One thread at a time.
#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

namespace Qel::Core {

struct Allowance {
  using Clock = std::chrono::steady_clock;

  double ASecond = 0, Most = 0, Left = Most;
  Clock::time_point Counted = Clock::now();

  double& Now() {
    const Clock::time_point now = Clock::now();
    const std::chrono::duration<double> since = now - std::exchange(Counted, now);
    return Left = std::min(Left + since.count() * ASecond, Most);
  }
};

}  // namespace Qel::Core
