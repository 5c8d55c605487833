// The serial worker lanes: one job at a time, the next only after the last has been handled. Not synchronised; the
// TaskProcessor calls them under its lock.
#pragma once

#include <memory>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "core/jobs/RingQueue.h"

namespace Qel::Core {

class EnumeratorTask;

using TaskPtr = std::shared_ptr<IThreadTask>;

// Whether a job was cancelled while it waited, and wants no callback.
inline bool IsUnwanted(const IThreadTask& task) { return task.IsCanceled() && !task.HasOnCancelledCallback(); }
void Drop(IThreadTask& task);  // disposes of a job that will not run; never throws

class ITaskQueue {
 public:
  virtual ~ITaskQueue() = default;

  virtual int Count() const = 0;
  virtual void AddTask(TaskPtr task) = 0;
  // The next job, or null. Jobs that were cancelled while they waited go to `dropped`.
  virtual TaskPtr GetTask(std::vector<TaskPtr>& dropped) = 0;
  virtual std::vector<TaskPtr> Clear() = 0;  // returns the jobs that waited

  bool IsReady() const { return CanExecuteTask && Count() > 0; }
  bool CanExecuteTask = true;  // false while a worker has one of its jobs
};

class TaskQueue : public ITaskQueue {
 public:
  int Count() const override { return static_cast<int>(_tasks.Size()); }
  void AddTask(TaskPtr task) override { _tasks.Push(std::move(task)); }
  TaskPtr GetTask(std::vector<TaskPtr>& dropped) override;
  std::vector<TaskPtr> Clear() override;

 private:
  RingQueue<TaskPtr> _tasks;
};

// Routines take turns, one step each; one whose priority is High is stepped until it ends. They stay in the lane until
// then.
class EnumeratorTaskQueue : public ITaskQueue {
 public:
  int Count() const override { return static_cast<int>(_tasks.size()); }
  void AddTask(TaskPtr task) override;
  TaskPtr GetTask(std::vector<TaskPtr>& dropped) override;
  std::vector<TaskPtr> Clear() override;

 private:
  std::vector<std::shared_ptr<EnumeratorTask>> _tasks;  // in the order added
  int _ci = 0;
};

}  // namespace Qel::Core
