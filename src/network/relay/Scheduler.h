// Calls that come later, on one thread of the relay, under its lock.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

namespace Qel::Quarvo::Relay {

class Scheduler {
 public:
  using Duration = std::chrono::steady_clock::duration;
  struct Call {
    std::function<void()> Action;
    std::chrono::steady_clock::time_point Due;
    bool IsCancelled = false;  // under the relay's lock
  };
  using Cancellation = std::shared_ptr<Call>;

  explicit Scheduler(std::recursive_mutex& lock) : _relayLock(lock) {}
  ~Scheduler() { Stop(); }

  void ScheduleTellOnce(Duration timeout, std::function<void()> action);
  Cancellation ScheduleTellOnceCancelable(Duration timeout, std::function<void()> action);
  void Cancel(const Cancellation& call);  // under the relay's lock; then it does not come any more
  void Stop();                            // no more calls from here on; not from a call, nor under the relay's lock

 private:
  void Run();

  std::recursive_mutex& _relayLock;
  std::mutex _lock;  // of what follows
  std::condition_variable _changed;
  std::multimap<std::chrono::steady_clock::time_point, Cancellation> _calls;
  bool _isStopped = false;
  std::thread _thread;  // from the first call on
};

}  // namespace Qel::Quarvo::Relay
