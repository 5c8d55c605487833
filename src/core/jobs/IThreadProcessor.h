// The job system as the rest of the game sees it. Every call may come from any thread unless marked otherwise.
//
// What to use:
//  - pure work on snapshots or copied data (terrain, light, meshes, packing): Compute, the parallel lane;
//  - work that must keep its order (saves, messages): AddTask with a worker priority, one serial lane each;
//  - back to the main thread: InvokeInMainThread, ScheduleToMainThread (ThreadProcessorExtentions.h).
// A completion callback runs on the thread of its action. Callbacks of a stopped pool are dropped, never called.
#pragma once

#include <optional>
#include <utility>

#include "core/jobs/Action.h"
#include "core/jobs/IThreadTask.h"

namespace Qel::Engine {
class Routine;
}

namespace Qel::Core {

class EnumeratorTask;
class ThreadTaskPoolManager;

class IThreadProcessor {
 public:
  virtual ~IThreadProcessor() = default;

  // Game clock at the start of the last drain, s.
  virtual float CurrentTime() const = 0;
  virtual bool IsMainThread() const = 0;
  virtual ThreadTaskPoolManager& ThreadTaskPool() = 0;
  // How long the main thread may spend on jobs in one frame, ms: 0 to 1000.
  virtual int MainThreadTasksTimeBudget() const = 0;
  virtual void SetMainThreadTasksTimeBudget(int milliseconds) = 0;

  virtual void StarPool() = 0;  // main thread: starts the workers
  virtual void StopPool() = 0;  // main thread: drops what waits, ends and joins the workers; StarPool starts anew

  virtual JobRef AddTask(std::shared_ptr<IThreadTask> task) = 0;
  virtual JobRef AddTask(Action task, Action onComplete, Priority priority) = 0;
  JobRef AddTask(Action task, Priority priority = Priority::High) { return AddTask(std::move(task), {}, priority); }
  // Steps the routine on a worker, waits ignored, or as a frame task on the main thread.
  virtual JobRef AddTask(Engine::Routine routine, Action onComplete = {}, Priority priority = Priority::High) = 0;
  virtual JobRef AddTask(std::shared_ptr<EnumeratorTask> task) = 0;

  // The parallel lane. work() runs on some worker, then apply(result) on the main thread, within its budget. Cancel the
  // returned job when its result is no longer wanted: work that still waits is dropped, and when Cancel is called on
  // the main thread, apply is never called after it.
  template <class Work, class Apply>
  JobRef Compute(WorkKey key, Work work, Apply apply) {
    using Result = decltype(work());
    if constexpr (std::is_void_v<Result>) {
      return AddWork(key, [work = std::move(work), apply = std::move(apply), worked = false]() mutable {
        if (std::exchange(worked, true)) return apply();
        work();
      });
    } else {
      return AddWork(key,
                     [work = std::move(work), apply = std::move(apply), result = std::optional<Result>()]() mutable {
                       if (result) return static_cast<void>(apply(std::move(*result)));
                       result.emplace(work());
                     });
    }
  }
  // Called twice: on a worker, then on the main thread. When the first call throws, there is no second.
  virtual JobRef AddWork(WorkKey key, Action twice) = 0;
  // Where "nearest first" is measured from, in blocks. Call it when the player has moved by a few blocks.
  virtual void SetFocus(int32_t x, int32_t z) = 0;

  // Waiting jobs of one priority; a snapshot. The parallel lane also counts those whose result is not applied yet.
  virtual int GetTaskCount(Priority priority) const = 0;
  // True while any worker job waits or runs.
  virtual bool IsProcessing() const = 0;
  // Main thread. Logs how many worker jobs were added since the last call, and how many that is a second: to the lanes
  // ExtraHigh and High, Medium and Spawn, Low and Caching, and to the parallel lane.
  virtual void PrintPoolInformation() = 0;
  // Main thread. Tests once per frame and calls back as soon as nothing waits or runs anywhere; never while the pool is
  // stopped.
  virtual void WaitForTasksCompletion(Action onComplete) = 0;
};

}  // namespace Qel::Core
