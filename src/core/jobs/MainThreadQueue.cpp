/*
 * Keeps the main thread's jobs in two lanes, with a side list for those that workers send under
 * the virtual clock. Push chooses between lanes and list, BeginFrame moves the list's older jobs
 * into the lanes, and TryPop empties the first lane before it looks at the second. One lock guards
 * it all; the atomic counts are read without it.
 */
#include "core/jobs/MainThreadQueue.h"

#include <algorithm>
#include <mutex>

#include "engine/base/MainThread.h"
#include "engine/frame/Time.h"

namespace Qel::Core {

void MainThreadQueue::PushLocked(TaskPtr task) {
  Lane& lane = _lanes[task->Priority() == Priority::MainThread ? 0 : 1];
  lane.Tasks.Push(std::move(task));
  lane.Count++;
}

void MainThreadQueue::Push(TaskPtr task) {
  bool mustWait = Engine::Time::IsVirtual() && !Engine::IsMainThread();
  std::lock_guard lock(_lock);
  if (!mustWait) return PushLocked(std::move(task));
  _returned.push_back({Engine::Time::Frame(), std::move(task)});
  _returnedCount++;
}

void MainThreadQueue::BeginFrame() {
  if (_returnedCount == 0) return;
  std::lock_guard lock(_lock);
  // Jobs that workers have sent in this very frame wait for the next one: how many there are depends on their speed.
  auto rest =
      std::ranges::stable_partition(_returned, [](const Returned& r) { return r.Frame < Engine::Time::Frame(); });
  // Jobs that came back in the order 7, 3, 5 join the lanes as 3, 5, 7.
  std::ranges::stable_sort(_returned.begin(), rest.begin(), {}, [](const Returned& r) { return r.Task->Order; });
  for (auto r = _returned.begin(); r != rest.begin(); ++r) PushLocked(std::move(r->Task));
  _returned.erase(_returned.begin(), rest.begin());
  _returnedCount = static_cast<int>(_returned.size());
}

TaskPtr MainThreadQueue::TryPop() {
  for (Lane& lane : _lanes) {
    if (lane.Count.load(std::memory_order_acquire) == 0) continue;
    // Pop does not check for an empty ring. The count read above still holds here because other
    // threads only add.
    std::lock_guard lock(_lock);
    lane.Count--;
    return lane.Tasks.Pop();
  }
  return nullptr;
}

void MainThreadQueue::Clear() {
  std::array<RingQueue<TaskPtr>, 2> dropped;  // destroyed after the lock is released
  std::vector<Returned> returned;
  std::lock_guard lock(_lock);
  for (size_t i = 0; i < _lanes.size(); i++) {
    std::swap(dropped[i], _lanes[i].Tasks);
    _lanes[i].Count = 0;
  }
  returned.swap(_returned);
  _returnedCount = 0;
}

}  // namespace Qel::Core
