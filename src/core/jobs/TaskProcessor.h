// The worker side of the job system: a table of serial lanes, the threads that serve them, and the parallel lane beside
// them. Lower places go first; a lane that has a job out is passed over. Any thread, but for Start and Stop.
#pragma once

#include <array>
#include <functional>
#include <memory>

#include "core/jobs/ParallelLane.h"

namespace Qel::Core {

class TaskProcessor {
 public:
  TaskProcessor(int threadCount, int parallelThreadCount, std::function<void(TaskPtr)> postToMainThread);
  ~TaskProcessor() { Stop(); }

  void RegisterQueue(Priority priority, TaskType taskType);  // a lane that is there already stays

  void Start();
  void Stop();  // empties the lanes, then ends and joins the threads
  bool IsRunning() const { return _pool.IsRunning(); }

  void AddTask(TaskPtr task);  // logs an error and drops the job when there is no such lane
  ParallelLane& Parallel() { return _parallel; }

  int GetTaskCount(Priority priority, TaskType taskType) const;
  bool IsProcessing() const;  // something waits or runs, or the workers do not

 private:
  static constexpr int PLACES = (static_cast<int>(Priority::Undefined) + 1) * 2;
  static int PlaceOf(Priority priority, TaskType taskType) {
    return static_cast<int>(priority) * 2 + static_cast<int>(taskType);
  }
  void RunNext();

  mutable ShortLock _lock;  // guards the lanes and the number of jobs out
  std::array<std::unique_ptr<ITaskQueue>, PLACES> _queues;
  int _running = 0;
  std::function<void(TaskPtr)> _post;
  TaskPool _pool;
  ParallelLane _parallel;
};

}  // namespace Qel::Core
