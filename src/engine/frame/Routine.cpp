/*
 * Moves coroutines from one wait to the next. A co_await stores its wait in the promise of the
 * routine that waits; Step() finds it there and either steps the awaited routine instead or
 * resumes the coroutine. PendingWait() follows the same chain of waits for whoever schedules the
 * steps. All handles share one coroutine frame through a user count in its promise, and the last
 * one to go destroys it.
 */
#include "engine/frame/Routine.h"

#include <stdexcept>

namespace Qel::Engine {

namespace {

using Coroutine = std::coroutine_handle<Routine::promise_type>;

}  // namespace

Routine::Routine(const Routine& other) : _promise(other._promise) {
  if (_promise) _promise->Users.fetch_add(1, std::memory_order_relaxed);
}

Routine::~Routine() {
  // Release hands over what this thread did to the frame; acquire lets the last user see it all
  // before destroying it.
  if (_promise && _promise->Users.fetch_sub(1, std::memory_order_acq_rel) == 1)
    Coroutine::from_promise(*_promise).destroy();
}

bool Routine::IsDone() const { return !_promise || Coroutine::from_promise(*_promise).done(); }

bool Routine::Step() {
  if (IsDone()) return false;
  Routine keep = *this;  // the step may let go of the last other handle
  promise_type& promise = *keep._promise;
  if (promise.IsRunning) throw std::logic_error("A routine was stepped from within its own step");

  promise.IsRunning = true;
  if (Wait& wait = promise.Current; wait.For == Wait::Kind::Routine && !wait.Other.IsDone()) {
    // Decided at the first step of the wait. If a runner already drives the other routine,
    // stepping it here too would move it on twice.
    if (wait.Waiter == Wait::Role::New)
      wait.Waiter = wait.Other._promise->Drivers ? Wait::Role::Watching : Wait::Role::Stepping;
    try {
      if (wait.Waiter == Wait::Role::Stepping) wait.Other.Step();
    } catch (...) {  // the other routine keeps the exception for the one that waits
    }
    promise.IsRunning = false;
    return true;
  }
  // Taken out before Current is reset, which would drop it. await_resume() then throws it inside
  // the coroutine.
  promise.WaitFailure = std::move(promise.Current.Failure);
  promise.Current = {};
  Coroutine coroutine = Coroutine::from_promise(promise);
  coroutine.resume();
  promise.IsRunning = false;
  if (!coroutine.done()) return true;
  promise.Current = {};
  keep.ThrowIfFailed();
  return false;
}

const Wait& Routine::Current() const {
  static const Wait NOTHING;
  return _promise ? _promise->Current : NOTHING;
}

const Wait* Routine::PendingWait() const {
  const Wait* wait = &Current();
  while (wait->For == Wait::Kind::Routine) {
    // Null also while the role is New: the awaited routine has not been stepped for this waiter
    // yet, so the next step need not wait.
    if (wait->Other.IsDone() || wait->Waiter == Wait::Role::New) return nullptr;
    if (wait->Waiter == Wait::Role::Watching) return wait;
    wait = &wait->Other.Current();
  }
  return wait;
}

void Routine::SetDriven(bool isDriven) {
  if (_promise) _promise->Drivers += isDriven ? 1 : -1;
}

void Routine::ThrowIfFailed() const {
  if (_promise && _promise->Failure) std::rethrow_exception(_promise->Failure);
}

void Wait::await_suspend(Coroutine waiter) {
  // The wait moves into the promise, where a runner can reach it. This emptied object stays in the
  // coroutine and needs the pointer to fetch a failure on resuming.
  waiter.promise().Current = std::move(*this);
  Promise = &waiter.promise();
}
void Wait::await_resume() const {
  if (std::exception_ptr failure = std::exchange(Promise->WaitFailure, nullptr)) std::rethrow_exception(failure);
}

void RoutineAwaiter::await_suspend(Coroutine waiter) {
  waiter.promise().Current = {.For = Wait::Kind::Routine, .Other = Other};
}

Wait NextFrame() { return {}; }
Wait Frames(int count) { return {.Amount = static_cast<double>(count)}; }
Wait Seconds(double seconds) { return {.For = Wait::Kind::Seconds, .Amount = seconds}; }
Wait RealSeconds(double seconds) { return {.For = Wait::Kind::RealSeconds, .Amount = seconds}; }
Wait NextFixedStep() { return {.For = Wait::Kind::FixedStep}; }
Wait EndOfFrame() { return {.For = Wait::Kind::EndOfFrame}; }

}  // namespace Qel::Engine
