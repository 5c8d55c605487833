/*
 * Spreads worker jobs over serial lanes, one for each registered pair of priority and type, and
 * passes simple Undefined jobs to the parallel lane. The gate holds tickets for lanes that are
 * ready, not for single jobs: AddTask adds one when a lane becomes ready, and RunNext adds another
 * when it gives back a lane that still has work. While a job is out its lane is closed, which
 * keeps the lane serial.
 */
#include "core/jobs/TaskProcessor.h"

#include <string>

#include "engine/base/Log.h"

namespace Qel::Core {

namespace {

const char* Name(Priority priority) {
  constexpr const char* NAMES[] = {"MainThread", "MainThreadLow", "ExtraHigh", "High",     "Medium",
                                   "Spawn",      "Low",           "Caching",   "Undefined"};
  // Indexed by the enum's value, so the names must keep the order of Priority.
  return NAMES[static_cast<int>(priority)];
}

}  // namespace

TaskProcessor::TaskProcessor(int threadCount, int parallelThreadCount, std::function<void(TaskPtr)> postToMainThread)
    : _post(postToMainThread),
      _pool(threadCount, false, [this] { RunNext(); }),
      _parallel(parallelThreadCount, std::move(postToMainThread)) {}

void TaskProcessor::RegisterQueue(Priority priority, TaskType taskType) {
  // The place doubles the priority and adds the type: High simple jobs go to 6, High routines to
  // 7.
  std::unique_ptr<ITaskQueue>& queue = _queues[PlaceOf(priority, taskType)];
  if (queue) return;
  if (taskType == TaskType::Simple)
    queue = std::make_unique<TaskQueue>();
  else
    queue = std::make_unique<EnumeratorTaskQueue>();
}

void TaskProcessor::Start() {
  _pool.Start();
  {
    std::lock_guard lock(_lock);
    for (auto& queue : _queues)
      if (queue && queue->IsReady()) _pool.Gate().Add();
  }
  _parallel.Start();
}

void TaskProcessor::Stop() {
  // Both pools are joined before the lanes are emptied, because the last running jobs may still
  // add to them.
  _pool.StopAndJoin();
  _parallel.Stop();
  std::vector<TaskPtr> dropped;  // destroyed after the lock is released
  std::lock_guard lock(_lock);
  for (auto& queue : _queues) {
    if (!queue) continue;
    for (TaskPtr& task : queue->Clear()) dropped.push_back(std::move(task));
    queue->CanExecuteTask = true;
  }
  _running = 0;
}

void TaskProcessor::AddTask(TaskPtr task) {
  if (task->Priority() == Priority::Undefined && task->TaskType() == TaskType::Simple)
    return _parallel.AddTask(std::move(task), {});
  ITaskQueue* queue = _queues[PlaceOf(task->Priority(), task->TaskType())].get();
  if (!queue)
    return Engine::Log::Error(std::string("Can't execute task with priority ") + Name(task->Priority()) +
                              "! Probably, queue isn't registered");
  bool becameReady;
  {
    std::lock_guard lock(_lock);
    bool wasReady = queue->IsReady();
    queue->AddTask(std::move(task));
    // Of three jobs added to an idle lane only the first brings a ticket; the others are announced
    // by RunNext, one after another. Readiness is asked again after adding because a routine lane
    // may refuse the job.
    becameReady = !wasReady && queue->IsReady();
  }
  if (becameReady) _pool.Gate().Add();
}

void TaskProcessor::RunNext() {
  TaskPtr task;
  ITaskQueue* lane = nullptr;
  std::vector<TaskPtr> dropped;
  {
    std::lock_guard lock(_lock);
    for (auto& queue : _queues) {
      if (!queue || !queue->IsReady()) continue;
      task = queue->GetTask(dropped);
      // The lane held nothing but unwanted jobs, so the next one gets its chance.
      if (!task) continue;
      lane = queue.get();
      lane->CanExecuteTask = false;
      break;
    }
    // Counted even when no job was found, so that IsProcessing stays true while the dropped ones
    // are disposed of outside the lock.
    _running++;
  }
  for (TaskPtr& unwanted : dropped) Drop(*unwanted);
  dropped.clear();
  if (task) RunWorkerTask(std::move(task), _pool, _post);
  task = nullptr;

  _pool.Gate().Look();
  bool isReady = false;
  {
    std::lock_guard lock(_lock);
    _running--;
    if (lane) {
      lane->CanExecuteTask = true;
      isReady = lane->IsReady();
    }
  }
  // Hands the lane on, perhaps to another worker. Without this ticket its remaining jobs would
  // wait until something else woke a worker.
  if (isReady) _pool.Gate().Add();
}

int TaskProcessor::GetTaskCount(Priority priority, TaskType taskType) const {
  if (priority == Priority::Undefined) return taskType == TaskType::Simple ? _parallel.Count() : 0;
  std::lock_guard lock(_lock);
  const auto& queue = _queues[PlaceOf(priority, taskType)];
  return queue ? queue->Count() : 0;
}

bool TaskProcessor::IsProcessing() const {
  // Read before any question is asked. A serial job may add parallel work after that lane was
  // found idle and end before the lock is taken; both then look idle, but the number has gone
  // from, say, 12 to 13.
  const uint64_t added = _parallel.AddedCount();
  if (!IsRunning() || _parallel.IsProcessing()) return true;
  {
    std::lock_guard lock(_lock);
    if (_running > 0) return true;
    for (const auto& queue : _queues)
      if (queue && queue->Count() > 0) return true;
  }
  return _parallel.AddedCount() != added;  // the last job of a lane may have asked for more before it ended
}

}  // namespace Qel::Core
