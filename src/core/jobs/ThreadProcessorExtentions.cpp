/*
 * Wraps actions and routines as jobs for the current ThreadProcessor; every path that queues ends
 * in Schedule, which needs a living job system.
 */
#include "core/jobs/ThreadProcessorExtentions.h"

#include "core/jobs/ThreadProcessor.h"
#include "core/tasks/Task.h"

namespace Qel::Core {

namespace {

Priority MainThreadPriority(bool isLow) { return isLow ? Priority::MainThreadLow : Priority::MainThread; }

}  // namespace

void InvokeInMainThread(Action action, bool isMainThreadLow) {
  // Here the action has finished when the call returns, and what it throws reaches the caller.
  if (ThreadProcessor::IsInMainThread()) return action();
  ScheduleToMainThread(std::move(action), isMainThreadLow);
}

void ScheduleToMainThread(Action action, bool isMainThreadLow) {
  Schedule(std::move(action), MainThreadPriority(isMainThreadLow));
}

void ScheduleToMainThread(Engine::Routine routine, bool isMainThreadLow) {
  // Task::Create runs inside the queued job, not on the calling thread.
  ScheduleToMainThread(Action([routine = std::move(routine)] { Task::Create(routine); }), isMainThreadLow);
}

void Schedule(Action action, Priority priority) { ThreadProcessor::Instance().AddTask(std::move(action), priority); }

}  // namespace Qel::Core
