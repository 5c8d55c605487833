/*
 * Runs worker threads that wait at a gate and call runNext for each ticket, and carries a single
 * job from execution to its end. RunWorkerTask executes the job, then either posts it to go on
 * elsewhere, leaves it for its next step, or completes and disposes of it. Exceptions are caught
 * on the way, since one that left a thread's function would end the program.
 */
#include "core/jobs/TaskPool.h"

#ifdef __linux__
#include <sys/resource.h>
#endif

#include <stdexcept>

#include "core/DebugQel.h"
#include "core/jobs/IThreadTask.h"
#include "core/jobs/JobContext.h"

namespace Qel::Core {

namespace {

// On Linux a higher nice value means a smaller share of the processor when threads compete.
constexpr int BACKGROUND_NICENESS = 3;

void LowerThreadPriority() {
#ifdef __linux__
  setpriority(PRIO_PROCESS, 0, BACKGROUND_NICENESS);  // of the calling thread alone
#endif
}

void Fail(IThreadTask& task, const std::exception& exception) {
  task.HandleError(exception);
  if (!task.ErrorHandled) DebugQel::LogException(exception);
}

// False when the job failed.
bool Execute(IThreadTask& task) {
  // The inner handlers give the error to the job; the outer one catches what the job's own error
  // handler throws.
  try {
    try {
      if (!task.SkipExecute()) task.Execute();
      return true;
    } catch (const std::exception& exception) {
      Fail(task, exception);
    } catch (...) {
      Fail(task, std::runtime_error("A job threw something without text"));
    }
  } catch (...) {
    DebugQel::LogCaught("Error handler of a job");
  }
  return false;
}

template <class Step>
void Guard(Step step) {
  try {
    step();
  } catch (...) {
    DebugQel::LogCaught("End of a job");
  }
}

}  // namespace

TaskPool::TaskPool(int threadCount, bool isBackground, std::function<void()> runNext)
    : _threadCount(threadCount), _isBackground(isBackground), _runNext(std::move(runNext)) {}

void TaskPool::Start() {
  // Joins the threads of an earlier start first, so that a second call does not double them.
  StopAndJoin();
  _gate.Open();
  _running = true;
  for (int i = 0; i < _threadCount; i++) _threads.emplace_back(&TaskPool::Loop, this);
}

void TaskPool::StopAndJoin() {
  // Cleared before the gate closes: a worker that still gets past Take then leaves its loop, and
  // RunWorkerTask lets nothing follow the job in hand.
  _running = false;
  _gate.Close();
  for (std::thread& thread : _threads) thread.join();
  _threads.clear();
}

void TaskPool::Loop() {
  if (_isBackground) LowerThreadPriority();
  _gate.Look();
  while (_gate.Take() && IsRunning()) _runNext();
}

void RunWorkerTask(std::shared_ptr<IThreadTask> task, const TaskPool& pool,
                   const std::function<void(std::shared_ptr<IThreadTask>)>& post) {
  JobContext::Enter(task->Priority(), task->Order);
  bool isManual = task->CompleteManually;
  if (!task->IsCanceled()) {
    bool succeeded = Execute(*task);
    if (!pool.IsRunning() || isManual) return;  // a manual job may have ended by now, and be in use again
    Priority next = task->Continuation();
    if (succeeded && next != Priority::Undefined && !task->IsCanceled()) {
      // The priority must change before the hand-over, since the main thread's queue picks its
      // lane by it. Completion and disposal are then left to the main thread.
      task->SetPriority(next);
      return post(std::move(task));
    }
  }
  if (!pool.IsRunning()) return;
  // Read again, as the job may have become manual while it ran. From here a failed job without
  // further steps is completed and disposed of like any other.
  isManual = task->CompleteManually;
  if (task->IsCanceled())
    Guard([&] { task->OnCanceled(); });
  else if (task->HasMoreSteps())
    return;
  else if (!isManual)
    Guard([&] { task->Complete(); });
  // Guarded apart from Complete and OnCanceled, so that the job is disposed of even when one of
  // those throws.
  if (!isManual) Guard([&] { task->Dispose(); });
}

}  // namespace Qel::Core
