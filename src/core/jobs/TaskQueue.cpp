/*
 * Picks the next job of a serial lane and sorts out cancelled ones. Simple jobs leave the lane
 * when taken, whereas routines stay in it and are handed out again for each step. Unwanted jobs
 * are only collected here, so that the caller can dispose of them after it has released its lock.
 */
#include "core/jobs/TaskQueue.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "core/jobs/EnumeratorTask.h"

namespace Qel::Core {

void Drop(IThreadTask& task) {
  try {
    if (!task.CompleteManually) task.Dispose();
  } catch (...) {
    DebugQel::LogCaught("End of a job that did not run");
  }
}

TaskPtr TaskQueue::GetTask(std::vector<TaskPtr>& dropped) {
  while (!_tasks.IsEmpty()) {
    TaskPtr task = _tasks.Pop();
    if (!IsUnwanted(*task)) return task;
    dropped.push_back(std::move(task));
  }
  return nullptr;
}

std::vector<TaskPtr> TaskQueue::Clear() {
  std::vector<TaskPtr> waiting;
  while (!_tasks.IsEmpty()) waiting.push_back(_tasks.Pop());
  return waiting;
}

void EnumeratorTaskQueue::AddTask(TaskPtr task) {
  // A job that is not an EnumeratorTask is let go without entering the lane.
  if (auto routine = std::dynamic_pointer_cast<EnumeratorTask>(std::move(task))) _tasks.push_back(std::move(routine));
}

TaskPtr EnumeratorTaskQueue::GetTask(std::vector<TaskPtr>& dropped) {
  for (int i = 0; i < Count();) {
    if (!_tasks[i]->EnumeratorCompleted && !_tasks[i]->IsCanceled()) {
      i++;
      continue;
    }
    dropped.push_back(std::move(_tasks[i]));
    _tasks.erase(_tasks.begin() + i);
    // Keeps the turn in step with the shifted list: with _ci at 2 and routine 1 removed, it
    // becomes 1 and means the same routine. It may fall to -1, which the step below turns into 0.
    if (_ci >= i) _ci--;
  }
  if (_tasks.empty()) return nullptr;
  auto urgent = std::ranges::find(_tasks, Priority::High, [](const auto& task) { return task->Priority(); });
  // Returned without moving _ci, so the others later take up their turns where they stopped.
  if (urgent != _tasks.end()) return *urgent;
  _ci = (_ci + 1) % Count();
  return _tasks[_ci];
}

std::vector<TaskPtr> EnumeratorTaskQueue::Clear() {
  std::vector<TaskPtr> waiting(_tasks.begin(), _tasks.end());
  _tasks.clear();
  return waiting;
}

}  // namespace Qel::Core
