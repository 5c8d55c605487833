// One piece of work for the job system. The owner fills a job before adding it; from then on only the runner touches
// it, except Cancel and SetPriority, which are open to any thread. Runners keep a job alive as long as they need it.
//
// Main thread: cancelled -> OnCanceled, Dispose; else Execute, Complete, Dispose.
// Worker: Execute unless cancelled or skipped, then on the same thread OnCanceled or Complete, then Dispose. A job that
// was cancelled while it waited is only disposed, unless it asked for the callback.
#pragma once

#include <atomic>
#include <exception>
#include <memory>

#include "core/jobs/Priority.h"

namespace Qel::Core {

class ThreadTaskPoolBase;

class IThreadTask : public std::enable_shared_from_this<IThreadTask> {
 public:
  virtual ~IThreadTask() = default;

  Core::Priority Priority() const { return _priority.load(std::memory_order_relaxed); }
  void SetPriority(Core::Priority priority) { _priority.store(priority, std::memory_order_relaxed); }
  Core::TaskType TaskType() const { return _type; }
  bool HasOnCancelledCallback() const { return _hasOnCancelledCallback; }

  bool IsCanceled() const { return _state.load(std::memory_order_acquire) & CANCELED; }
  bool IsDisposed() const { return _state.load(std::memory_order_acquire) & DISPOSED; }
  void Cancel() { Cancel(Use()); }  // too late once the job is disposed
  // A job may be reused: Use() tells one use from the next, so that a late Cancel cannot hit somebody else's work.
  uint32_t Use() const { return _state.load(std::memory_order_acquire) >> FLAG_BITS; }
  bool Cancel(uint32_t use);

  virtual void Execute() = 0;
  virtual void OnCanceled() {}
  virtual bool SkipExecute() { return false; }  // asked by workers only; a skipped job is still completed
  virtual void Complete() {}
  // A main-thread priority: after a worker's Execute the job is executed once more there. Undefined: it ends.
  virtual Core::Priority Continuation() const { return Core::Priority::Undefined; }
  virtual bool HasMoreSteps() const { return false; }  // true for a routine that has not ended
  virtual void HandleError(const std::exception&) {}   // what Execute threw; sets ErrorHandled when that is dealt with
  virtual void Dispose();                              // the end of one use; pooled kinds go back to their free list
  void OnGetFromPool();

  bool CompleteManually = false;  // the job's own code completes and disposes it some time after Execute
  bool ErrorHandled = false;
  ThreadTaskPoolBase* Pool = nullptr;  // the free list the job came from
  uint64_t Order = 0;                  // when it was asked for; set by the job system

 protected:
  IThreadTask(Core::Priority priority, Core::TaskType type, bool hasOnCancelledCallback)
      : _priority(priority), _type(type), _hasOnCancelledCallback(hasOnCancelledCallback) {}

 private:
  static constexpr uint32_t CANCELED = 1, DISPOSED = 2, FLAG_BITS = 2;

  std::atomic<Core::Priority> _priority;
  std::atomic<uint32_t> _state = 0;  // number of the use, then the flags
  const Core::TaskType _type;
  const bool _hasOnCancelledCallback;
};

// A job that runs once: the base of the game's own job kinds.
class ThreadTask : public IThreadTask {
 protected:
  explicit ThreadTask(Core::Priority priority, bool hasOnCancelledCallback = false)
      : IThreadTask(priority, Core::TaskType::Simple, hasOnCancelledCallback) {}
};

// Refers to one use of a job. Any thread; harmless when the job is long over.
class JobRef {
 public:
  JobRef() = default;
  explicit JobRef(std::shared_ptr<IThreadTask> task) : _use(task->Use()), _task(std::move(task)) {}

  // True when the job was still to end: then neither its completion nor its result will reach anybody, provided this is
  // called on the thread on which those would run.
  bool Cancel() { return _task && _task->Cancel(_use); }
  bool IsOver() const { return !_task || _task->Use() != _use || _task->IsDisposed(); }

 private:
  uint32_t _use = 0;
  std::shared_ptr<IThreadTask> _task;
};

}  // namespace Qel::Core
