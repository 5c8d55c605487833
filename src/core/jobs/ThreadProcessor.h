// The one job system of the game. It lives in a frame loop: Slot::Jobs drains the main thread's jobs within the budget,
// then reports the ends of frame tasks. Made and destroyed on the main thread; the loop and the routines outlive it.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <string>

#include "core/jobs/IThreadProcessor.h"

namespace Qel::Engine {
class FrameLoop;
class RoutineRunner;
}  // namespace Qel::Engine

namespace Qel::Core {

class MainThreadQueue;
class ParallelTask;
class TaskManager;
class TaskProcessor;
class UniversalThreadTask;
template <class... A>
class Signal;
template <class T>
class ThreadTaskPool;

class ThreadProcessor final : public IThreadProcessor {
 public:
  ThreadProcessor(Engine::FrameLoop& loop, Engine::RoutineRunner& routines);
  ~ThreadProcessor() override;  // joins the workers

  static IThreadProcessor& Instance();  // any thread; std::logic_error when there is none
  static bool IsInMainThread();
  static int UsualTimeBudget();             // of the main thread's jobs in a frame, ms; more at 30 frames a second
  static Priority CurrentThreadPriority();  // of the job that a worker runs; MainThread elsewhere

  void OnServiceLocatorCreated(Signal<>& applicationClosed);  // the signal stops the pool

  using IThreadProcessor::AddTask;
  float CurrentTime() const override { return _currentTime.load(std::memory_order_relaxed); }
  bool IsMainThread() const override { return IsInMainThread(); }
  ThreadTaskPoolManager& ThreadTaskPool() override { return *_pools; }
  int MainThreadTasksTimeBudget() const override { return _budget; }
  void SetMainThreadTasksTimeBudget(int milliseconds) override;
  void StarPool() override;
  void StopPool() override;
  JobRef AddTask(std::shared_ptr<IThreadTask> task) override;
  JobRef AddTask(Action task, Action onComplete, Priority priority) override;
  JobRef AddTask(Engine::Routine routine, Action onComplete = {}, Priority priority = Priority::High) override;
  JobRef AddTask(std::shared_ptr<EnumeratorTask> task) override;
  JobRef AddWork(WorkKey key, Action twice) override;
  void SetFocus(int32_t x, int32_t z) override;
  int GetTaskCount(Priority priority) const override;
  bool IsProcessing() const override;
  void PrintPoolInformation() override;
  void WaitForTasksCompletion(Action onComplete) override;

  void UpdateInternal();  // what Slot::Jobs runs

 private:
  void RunMainThreadTask(std::shared_ptr<IThreadTask> task);
  bool IsAnythingLeft() const;
  void TestBusy(bool& isWorkPending);
  void NameBusy(std::string& names);
  void OnApplicationClosed();
  Engine::Routine WaitForTasks(Action onComplete);

  Engine::FrameLoop& _loop;
  std::atomic<float> _currentTime = 0;
  std::array<std::atomic<int>, 4> _added{};  // worker jobs since _time, as PrintPoolInformation counts them
  double _time = 0;                          // real time, s
  int _budget;                               // ms
  std::unique_ptr<ThreadTaskPoolManager> _pools;
  Core::ThreadTaskPool<UniversalThreadTask>& _callbackTasks;
  Core::ThreadTaskPool<ParallelTask>& _parallelTasks;
  std::unique_ptr<MainThreadQueue> _mainThread;
  std::unique_ptr<Core::TaskManager> _taskManager;
  Signal<>* _applicationClosed = nullptr;
  std::unique_ptr<TaskProcessor> _taskProcessor;  // last: its threads use all of the above
};

}  // namespace Qel::Core
