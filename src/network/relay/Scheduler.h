// Calls functions later, on a thread of its own and under the relay's lock.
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
    bool IsCancelled = false;  // guarded by the relay's lock
  };
  using Cancellation = std::shared_ptr<Call>;

  explicit Scheduler(std::recursive_mutex& lock) : _relayLock(lock) {}
  ~Scheduler() { Stop(); }

  void ScheduleTellOnce(Duration timeout, std::function<void()> action);
  Cancellation ScheduleTellOnceCancelable(Duration timeout, std::function<void()> action);
  void Cancel(const Cancellation& call);  // must be called under the relay's lock
  void Stop();                            // ends all calls; never from one of them, nor under the relay's lock

 private:
  void Run();

  std::recursive_mutex& _relayLock;
  std::mutex _lock;  // guards the members below
  std::condition_variable _changed;
  std::multimap<std::chrono::steady_clock::time_point, Cancellation> _calls;
  bool _isStopped = false;
  std::thread _thread;  // started with the first call
};

}  // namespace Qel::Quarvo::Relay
