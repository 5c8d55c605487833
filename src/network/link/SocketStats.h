// Counts the traffic with other players while DebugContainer::SocketStatsEnabled is on, and logs it every five
// seconds. Any thread.
#pragma once

#include <chrono>
#include <cstdint>
#include <mutex>

namespace Qel::Quarvo {

class SocketStats {
 public:
  explicit SocketStats(double window = 5) : _statsWindowTime(window) {}

  void UpdateStats(int64_t deltaIn, int64_t deltaOut);

 private:
  using Clock = std::chrono::steady_clock;

  const double _statsWindowTime;  // s
  std::mutex _lock;
  Clock::time_point _windowStart{};  // zero: no statistics yet
  int64_t _inputBytesSum = 0, _outputBytesSum = 0, _inputBytesWindow = 0, _outputBytesWindow = 0;
  double _timeSum = 0;  // s
};

}  // namespace Qel::Quarvo
