// Free lists of reusable jobs, one for each kind, so that steady work allocates nothing. Any thread.
//
// A pooled kind is constructed from its Priority, and its Dispose clears its own fields and ends with that of the base,
// which puts the job back. The lists live as long as the job system.
#pragma once

#include <memory>
#include <mutex>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "core/jobs/ShortLock.h"

namespace Qel::Core {

class ThreadTaskPoolBase {
 public:
  virtual ~ThreadTaskPoolBase() = default;
  void Put(std::shared_ptr<IThreadTask> task);  // once for each Get
  void Clear();

 protected:
  std::shared_ptr<IThreadTask> TryPop();
  void Prepare(IThreadTask& task, Priority priority);

 private:
  ShortLock _lock;
  std::vector<std::shared_ptr<IThreadTask>> _free;
};

template <class T>
class ThreadTaskPool : public ThreadTaskPoolBase {
 public:
  std::shared_ptr<T> Get(Priority priority) {
    auto task = std::static_pointer_cast<T>(TryPop());
    if (!task) task = std::make_shared<T>(priority);
    Prepare(*task, priority);
    return task;
  }
};

class ThreadTaskPoolManager {
 public:
  // The free list of one kind of job, made at the first call; frequent callers keep the reference.
  template <class T>
  ThreadTaskPool<T>& Of() {
    std::lock_guard lock(_lock);
    std::unique_ptr<ThreadTaskPoolBase>& pool = _pools[typeid(T)];
    if (!pool) pool = std::make_unique<ThreadTaskPool<T>>();
    return static_cast<ThreadTaskPool<T>&>(*pool);
  }
  void Clear();  // lets the free jobs of every kind go

 private:
  std::mutex _lock;
  std::unordered_map<std::type_index, std::unique_ptr<ThreadTaskPoolBase>> _pools;
};

}  // namespace Qel::Core
