// A job system that does nothing: what is added to it is dropped. For code that must have one where no work is wanted.
#pragma once

#include <stdexcept>

#include "core/jobs/EnumeratorTask.h"
#include "core/jobs/IThreadProcessor.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/jobs/ThreadTaskPool.h"

namespace Qel::Core {

class ThreadProcessorNull final : public IThreadProcessor {
 public:
  float Time = 0;  // what CurrentTime and IsMainThread answer
  bool IsOnMainThread = false;

  float CurrentTime() const override { return Time; }
  bool IsMainThread() const override { return IsOnMainThread; }
  ThreadTaskPoolManager& ThreadTaskPool() override { return _pools; }
  int MainThreadTasksTimeBudget() const override { Refuse(); }
  void SetMainThreadTasksTimeBudget(int) override { Refuse(); }

  void StarPool() override { ThreadProcessor::Instance().StarPool(); }  // of the real one, which others need
  void StopPool() override {}

  using IThreadProcessor::AddTask;
  JobRef AddTask(std::shared_ptr<IThreadTask>) override { return {}; }
  JobRef AddTask(Action, Action, Priority) override { return {}; }
  JobRef AddTask(Engine::Routine, Action, Priority) override { return {}; }
  JobRef AddTask(std::shared_ptr<EnumeratorTask>) override { return {}; }
  JobRef AddWork(WorkKey, Action) override { return {}; }
  void SetFocus(int32_t, int32_t) override {}

  int GetTaskCount(Priority) const override { return 0; }
  bool IsProcessing() const override { return false; }
  void PrintPoolInformation() override {}
  void WaitForTasksCompletion(Action) override { Refuse(); }

 private:
  [[noreturn]] static void Refuse() { throw std::logic_error("This job system does nothing"); }

  ThreadTaskPoolManager _pools;
};

}  // namespace Qel::Core
