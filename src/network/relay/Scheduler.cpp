/*
 * Keeps calls in a map sorted by due time, from which one thread takes the earliest, sleeping
 * until it is due or the map changes. Actions run one after another under the relay's lock, while
 * a second lock guards the map. Whoever needs both takes the relay's lock first.
 */
#include "network/relay/Scheduler.h"

#include "core/DebugQel.h"

namespace Qel::Quarvo::Relay {

void Scheduler::ScheduleTellOnce(Duration timeout, std::function<void()> action) {
  ScheduleTellOnceCancelable(timeout, std::move(action));
}

Scheduler::Cancellation Scheduler::ScheduleTellOnceCancelable(Duration timeout, std::function<void()> action) {
  auto call = std::make_shared<Call>(Call{std::move(action), std::chrono::steady_clock::now() + timeout});
  std::lock_guard lock(_lock);
  if (_isStopped) return call;
  _calls.emplace(call->Due, call);
  if (!_thread.joinable()) _thread = std::thread([this] { Run(); });
  _changed.notify_one();
  return call;
}

void Scheduler::Cancel(const Cancellation& call) {
  if (!call) return;
  // The thread may already have taken the call out of the map and be waiting for the relay's lock;
  // then only this flag stops it.
  call->IsCancelled = true;
  std::lock_guard lock(_lock);
  for (auto [at, end] = _calls.equal_range(call->Due); at != end; ++at) {
    if (at->second != call) continue;
    _calls.erase(at);
    return;
  }
}

void Scheduler::Run() {
  std::unique_lock lock(_lock);
  while (!_isStopped) {
    if (_calls.empty()) {
      _changed.wait(lock);
    } else if (const auto due = _calls.begin()->first; due > std::chrono::steady_clock::now()) {
      _changed.wait_until(lock, due);
    } else {
      Cancellation call = std::move(_calls.extract(_calls.begin()).mapped());
      // Cancel holds the relay's lock when it asks for this one, so keeping it here could
      // deadlock.
      lock.unlock();
      {
        std::lock_guard relayLock(_relayLock);
        try {
          if (!call->IsCancelled) call->Action();
        } catch (const std::exception& failure) {
          Core::DebugQel::LogException(failure);
        }
        call.reset();
      }
      lock.lock();
    }
  }
}

void Scheduler::Stop() {
  {
    std::lock_guard lock(_lock);
    _isStopped = true;
    _changed.notify_one();
  }
  // Joined without `_lock`, which Run needs to see the flag.
  if (_thread.joinable()) _thread.join();
  _calls.clear();
}

}  // namespace Qel::Quarvo::Relay
