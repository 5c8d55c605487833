/*
 * Holds messages back for a number of ticks and hands each out at most once. Scheduler and caller
 * share one token per message, and its lock decides between handing out and cancelling: whichever
 * comes first wins. Tick takes the scheduler's lock before a token's, and no token method takes
 * the scheduler's, so the two cannot block each other.
 */
#include "network/link/TesselNetworkScheduler.h"

namespace Qel::Quarvo {

bool TesselNetworkSchedulerToken::Complete(std::vector<uint8_t>& source) {
  std::lock_guard lock(_lock);
  if (_isCompleted) return false;
  _isCompleted = true;
  source = std::move(_source);
  return true;
}

void TesselNetworkSchedulerToken::Cancel() {
  std::lock_guard lock(_lock);
  if (!_isCompleted) _isCompleted = _isCancelled = true;
}

bool TesselNetworkSchedulerToken::IsCompleted() const {
  std::lock_guard lock(_lock);
  return _isCompleted;
}

bool TesselNetworkSchedulerToken::IsCancelled() const {
  std::lock_guard lock(_lock);
  return _isCancelled;
}

std::shared_ptr<TesselNetworkSchedulerToken> TesselNetworkScheduler::ScheduleMessage(int32_t delayInTicks,
                                                                                     std::vector<uint8_t> message) {
  auto token = std::make_shared<TesselNetworkSchedulerToken>(std::move(message));
  std::lock_guard lock(_lock);
  _tasks.push_back({delayInTicks, token});
  return token;
}

std::vector<std::vector<uint8_t>> TesselNetworkScheduler::Tick() {
  std::vector<std::vector<uint8_t>> due;
  std::lock_guard lock(_lock);
  std::erase_if(_tasks, [&](Task& task) {
    std::vector<uint8_t> message;
    // A delay of 3 counts 2, 1, 0 and is due in the third tick; 0 and 1 are both due in the next
    // one. Complete can still fail here if another thread cancels after the first check.
    if (!task.Token->IsCompleted() && --task.Delay <= 0 && task.Token->Complete(message))
      due.push_back(std::move(message));
    return task.Token->IsCompleted();
  });
  return due;
}

}  // namespace Qel::Quarvo
