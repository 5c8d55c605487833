// Running code under a lock. Prefer std::lock_guard; nothing that changes the game may depend on a time-out.
#pragma once

#include <chrono>
#include <mutex>
#include <stdexcept>
#include <string>
#include <thread>

#include "core/DebugQel.h"

namespace Qel::Core {

// What the action throws is logged and goes no further.
template <class Lock, class F>
void LockAndRun(Lock& lock, F&& action) {
  std::lock_guard guard(lock);
  try {
    action();
  } catch (...) {
    DebugQel::LogCaught("LockAndRun");
  }
}

// Holds the lock unless that was not free in time.
template <class Lock>
std::unique_lock<Lock> WaitForLock(Lock& lock, std::chrono::milliseconds timeout) {
  const auto end = std::chrono::steady_clock::now() + timeout;
  std::unique_lock guard(lock, std::try_to_lock);
  while (!guard && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    (void)guard.try_lock();
  }
  return guard;
}

// False when the lock was not free in time; the action did not run then.
template <class Lock, class F, class G>
bool TryLockAndRun(Lock& lock, F&& action, G&& onFail, int timeout = 1000) {  // ms
  const std::unique_lock<Lock> guard = WaitForLock(lock, std::chrono::milliseconds(timeout));
  if (guard) return action(), true;
  onFail();
  DebugQel::LogError("TryLockAndRun failed! Timeout: " + std::to_string(timeout));
  return false;
}

struct LockTimeoutException : std::runtime_error {
  LockTimeoutException() : std::runtime_error("Timeout waiting for lock") {}
};

// Holds a lock while it lives. Throws LockTimeoutException when the lock was not free in time.
template <class Lock>
class TimedLock {
 public:
  explicit TimedLock(Lock& lock, std::chrono::milliseconds timeout = std::chrono::seconds(10))
      : _target(WaitForLock(lock, timeout)) {
    if (!_target) throw LockTimeoutException();
  }

 private:
  std::unique_lock<Lock> _target;
};

struct InvalidThreadException : std::logic_error {
  using std::logic_error::logic_error;
};

}  // namespace Qel::Core
