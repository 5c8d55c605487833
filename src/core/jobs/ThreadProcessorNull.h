// A job system that does nothing: what is added to it is dropped. For code that must have one where no work is wanted.
#pragma once

#include <functional>
#include <stdexcept>
#include <vector>

#include "core/jobs/EnumeratorTask.h"
#include "core/jobs/IThreadProcessor.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadTaskPool.h"

namespace Qel::Core {

struct ActionItem;

class ThreadProcessorNull final : public IThreadProcessor {
 public:
  float Time = 0;  // what CurrentTime and IsMainThread answer
  bool IsOnMainThread = false;
  int Main = 0, Low = 0, Light = 0, Med = 0, Hi = 0;  // for whoever counts its jobs

  float CurrentTime() const override { return Time; }
  bool IsMainThread() const override { return IsOnMainThread; }
  ThreadTaskPoolManager& ThreadTaskPool() override { return _pools; }
  int MainThreadTasksTimeBudget() const override { Refuse(); }
  void SetMainThreadTasksTimeBudget(int) override { Refuse(); }

  void StarPool() override { ThreadProcessor::Instance().StarPool(); }  // the real job system, which others still need
  void StopPool() override {}

  using IThreadProcessor::AddTask;
  JobRef AddTask(std::shared_ptr<IThreadTask>) override { return {}; }
  JobRef AddTask(Action, Action, Priority) override { return {}; }
  JobRef AddTask(Engine::Routine, Action, Priority) override { return {}; }
  JobRef AddTask(std::shared_ptr<EnumeratorTask>) override { return {}; }
  JobRef AddTaskF(std::function<bool()>, Action, Priority) { return {}; }
  JobRef AddWork(WorkKey, Action) override { return {}; }
  void SetFocus(int32_t, int32_t) override {}

  int GetTaskCount(Priority) const override { return 0; }
  const std::vector<ActionItem>* GetTasks(Priority) const { return nullptr; }  // it has no list
  bool IsProcessing() const override { return false; }
  void PrintPoolInformation() override {}
  void StartProfiling(Priority) {}
  void StopProfiling(Priority) {}
  void WaitForTasksCompletion(Action) override { Refuse(); }

 private:
  [[noreturn]] static void Refuse() { throw std::logic_error("This job system does nothing"); }

  ThreadTaskPoolManager _pools;
};

}  // namespace Qel::Core
