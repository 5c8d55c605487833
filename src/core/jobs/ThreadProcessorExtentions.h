// Crossing threads. Any thread.
#pragma once

#include "core/jobs/IThreadProcessor.h"

namespace Qel::Core {

// Runs the action at once when called on the main thread, else in one of its next frames. The arguments are copied.
void InvokeInMainThread(Action action, bool isMainThreadLow = false);
template <class F, class A, class... B>
requires std::is_invocable_v<F&, A&, B&...>
void InvokeInMainThread(F action, A a, B... b) {
  InvokeInMainThread(
      Action([action = std::move(action), a = std::move(a), ... b = std::move(b)]() mutable { action(a, b...); }));
}

// A callback that calls the action through InvokeInMainThread: for code that may call it from a worker.
template <class F>
auto ActionInMainThread(F action, bool isMainThreadLow = false) {
  return [action = std::move(action), isMainThreadLow](auto... a) {
    InvokeInMainThread(Action([action, ... a = std::move(a)]() mutable { action(a...); }), isMainThreadLow);
  };
}

// Always queues the action, also when called on the main thread.
void ScheduleToMainThread(Action action, bool isMainThreadLow = false);
void ScheduleToMainThread(Engine::Routine routine, bool isMainThreadLow = false);
void Schedule(Action action, Priority priority);

}  // namespace Qel::Core
