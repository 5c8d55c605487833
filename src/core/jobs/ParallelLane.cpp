/*
 * Keeps waiting jobs in a heap whose top is the most urgent one. AddTask puts an entry in and then
 * a ticket in the pool's gate; a worker that holds a ticket calls RunNext, which takes the top
 * entry and runs it outside the lock. SetFocus drops unwanted jobs and sorts the rest anew.
 */
#include "core/jobs/ParallelLane.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace Qel::Core {

ParallelLane::ParallelLane(int threadCount, std::function<void(TaskPtr)> postToMainThread)
    : _post(std::move(postToMainThread)), _pool(threadCount, true, [this] { RunNext(); }) {}

void ParallelLane::Start() {
  _pool.Start();
  std::lock_guard lock(_lock);
  if (!_heap.empty()) _pool.Gate().Add(Count());
}

void ParallelLane::Stop() {
  _pool.StopAndJoin();
  std::vector<Entry> dropped;
  std::lock_guard lock(_lock);
  dropped.swap(_heap);
  _count = _unfinished = 0;
}

uint64_t ParallelLane::PlaceOf(const WorkKey& key) const {
  uint64_t distance = 0;
  if (key.HasPlace) {
    constexpr int64_t FAR = 1 << 27;  // blocks: the square must fit below the class bits
    int64_t x = std::min(std::abs(int64_t{key.X} - _focusX), FAR),
            z = std::min(std::abs(int64_t{key.Z} - _focusZ), FAR);
    distance = static_cast<uint64_t>(x * x + z * z);
  }
  // The smaller value goes first. A Mesh job 3 and 4 blocks from the focus gets 2 in the top byte
  // and 25 below it. The largest distance is 2^54 + 2^54 = 2^55, so it never reaches the class.
  return static_cast<uint64_t>(key.Class) << 56 | distance;
}

void ParallelLane::AddTask(TaskPtr task, WorkKey key) {
  {
    std::lock_guard lock(_lock);
    _heap.push_back({PlaceOf(key), _number++, key, std::move(task)});
    std::push_heap(_heap.begin(), _heap.end());
    _count++;
    _unfinished++;
  }
  _pool.Gate().Add();
}

void ParallelLane::SetFocus(int32_t x, int32_t z) {
  std::vector<Entry> dropped;
  {
    std::lock_guard lock(_lock);
    if (x == _focusX && z == _focusZ) return;
    _focusX = x, _focusZ = z;
    auto unwanted = std::ranges::partition(_heap, [](const Entry& entry) { return !IsUnwanted(*entry.Task); });
    std::ranges::move(unwanted, std::back_inserter(dropped));
    _heap.erase(unwanted.begin(), _heap.end());
    for (Entry& entry : _heap) entry.Place = PlaceOf(entry.Key);
    // The new places break the heap's order, so it is built again from scratch.
    std::make_heap(_heap.begin(), _heap.end());
    _count -= static_cast<int>(dropped.size());
  }
  // Done after the lock is released, and before the count falls, so that IsProcessing stays true
  // until the last one is disposed of.
  for (Entry& entry : dropped) Drop(*entry.Task);
  _unfinished -= static_cast<int>(dropped.size());
}

void ParallelLane::RunNext() {
  TaskPtr task;
  {
    std::lock_guard lock(_lock);
    // The heap may be empty: SetFocus removes entries but takes no tickets back.
    if (!_heap.empty()) {
      std::pop_heap(_heap.begin(), _heap.end());
      task = std::move(_heap.back().Task);
      _heap.pop_back();
      _count--;
    }
  }
  if (task) {
    if (IsUnwanted(*task))
      Drop(*task);
    else
      RunWorkerTask(std::move(task), _pool, _post);
    // Lowered only now, so that work which the job asked for is counted before the job itself
    // stops counting.
    _unfinished--;
  }
  _pool.Gate().Look();
}

}  // namespace Qel::Core
