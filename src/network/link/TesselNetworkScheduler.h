// Messages that are to be sent later, after some rounds of the sending loop. Any thread.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace Qel::Quarvo {

class TesselNetworkSchedulerToken {
 public:
  explicit TesselNetworkSchedulerToken(std::vector<uint8_t> source) : _source(std::move(source)) {}

  bool Complete(std::vector<uint8_t>& source);  // gives the message once; false after that, or after Cancel
  void Cancel();
  bool IsCompleted() const;
  bool IsCancelled() const;

 private:
  mutable std::mutex _lock;
  std::vector<uint8_t> _source;
  bool _isCompleted = false, _isCancelled = false;
};

class TesselNetworkScheduler {
 public:
  std::shared_ptr<TesselNetworkSchedulerToken> ScheduleMessage(int32_t delayInTicks, std::vector<uint8_t> message);
  std::vector<std::vector<uint8_t>> Tick();  // returns the messages whose delay is over

 private:
  struct Task {
    int32_t Delay;
    std::shared_ptr<TesselNetworkSchedulerToken> Token;
  };

  std::mutex _lock;
  std::vector<Task> _tasks;
};

}  // namespace Qel::Quarvo
