// Work that keeps no order: pure functions on data that nobody changes. As many threads as the machine has to spare;
// they take by class, then nearest to the focus first, then oldest first, and drop what was cancelled. Any thread, but
// for Start and Stop.
#pragma once

#include <functional>
#include <vector>

#include "core/jobs/ShortLock.h"
#include "core/jobs/TaskPool.h"
#include "core/jobs/TaskQueue.h"

namespace Qel::Core {

class ParallelLane {
 public:
  ParallelLane(int threadCount, std::function<void(TaskPtr)> postToMainThread);

  void Start();
  void Stop();  // drops what waits and joins the threads

  void AddTask(TaskPtr task, WorkKey key);
  void SetFocus(int32_t x, int32_t z);

  int Count() const { return _count.load(std::memory_order_relaxed); }
  bool IsProcessing() const { return _unfinished.load(std::memory_order_acquire) > 0; }
  uint64_t AddedCount() const { return _number.load(std::memory_order_acquire); }  // since it was made

 private:
  struct Entry {
    uint64_t Place;  // class, then distance
    uint64_t Number;
    WorkKey Key;
    TaskPtr Task;
    bool operator<(const Entry& other) const {  // the heap gives the largest first
      return Place != other.Place ? Place > other.Place : Number > other.Number;
    }
  };

  uint64_t PlaceOf(const WorkKey& key) const;
  void RunNext();

  ShortLock _lock;
  std::vector<Entry> _heap;
  std::atomic<uint64_t> _number = 0;  // of the next entry; changed under the lock
  int32_t _focusX = 0, _focusZ = 0;
  std::atomic<int> _count = 0;       // waiting
  std::atomic<int> _unfinished = 0;  // waiting or running
  std::function<void(TaskPtr)> _post;
  TaskPool _pool;
};

}  // namespace Qel::Core
