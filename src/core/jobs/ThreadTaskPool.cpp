/*
 * Keeps finished jobs on a locked stack: Put pushes, TryPop takes the one returned last or gives
 * null, and Prepare readies a job for its next use.
 */
#include "core/jobs/ThreadTaskPool.h"

namespace Qel::Core {

void ThreadTaskPoolBase::Put(std::shared_ptr<IThreadTask> task) {
  std::lock_guard lock(_lock);
  _free.push_back(std::move(task));
}

std::shared_ptr<IThreadTask> ThreadTaskPoolBase::TryPop() {
  std::lock_guard lock(_lock);
  if (_free.empty()) return nullptr;
  std::shared_ptr<IThreadTask> task = std::move(_free.back());
  _free.pop_back();
  return task;
}

void ThreadTaskPoolBase::Prepare(IThreadTask& task, Priority priority) {
  // Set at each Get, before OnGetFromPool, so that the hook already sees pool and priority.
  task.Pool = this;
  task.SetPriority(priority);
  task.OnGetFromPool();
}

void ThreadTaskPoolBase::Clear() {
  std::vector<std::shared_ptr<IThreadTask>> gone;  // destroyed after the lock is released
  std::lock_guard lock(_lock);
  gone.swap(_free);
}

void ThreadTaskPoolManager::Clear() {
  std::lock_guard lock(_lock);
  for (auto& [kind, pool] : _pools) pool->Clear();
}

}  // namespace Qel::Core
