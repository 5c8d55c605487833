// The jobs that wait for the main thread: MainThread before MainThreadLow, each in the order added. Any thread adds,
// the main thread takes.
#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "core/jobs/RingQueue.h"
#include "core/jobs/ShortLock.h"
#include "core/jobs/TaskQueue.h"

namespace Qel::Core {

class MainThreadQueue {
 public:
  void Push(TaskPtr task);
  // Call it before a frame's jobs are taken. Under the virtual clock, jobs that workers sent since the last frame join
  // now, in the order in which they were asked for, so that runs repeat.
  void BeginFrame();
  TaskPtr TryPop();
  void Clear();

  int Count(Priority priority) const { return _lanes[static_cast<size_t>(priority)].Count; }
  int Count() const { return _lanes[0].Count + _lanes[1].Count + _returnedCount; }

 private:
  struct Lane {
    RingQueue<TaskPtr> Tasks;
    std::atomic<int> Count = 0;
  };
  struct Returned {
    uint64_t Frame;
    TaskPtr Task;
  };
  void PushLocked(TaskPtr task);

  ShortLock _lock;
  std::array<Lane, 2> _lanes;
  std::vector<Returned> _returned;
  std::atomic<int> _returnedCount = 0;
};

}  // namespace Qel::Core
