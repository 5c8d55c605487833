// The callback jobs behind IThreadProcessor::AddTask and Compute. Both come from their free lists only.
#pragma once

#include "core/jobs/Action.h"
#include "core/jobs/IThreadTask.h"

namespace Qel::Core {

class UniversalThreadTask final : public ThreadTask {
 public:
  explicit UniversalThreadTask(Core::Priority priority) : ThreadTask(priority) {}

  Core::Action Action, OnComplete;

  void Execute() override {
    if (Action) Action();
  }
  void Complete() override {
    if (OnComplete) OnComplete();
  }
  void Dispose() override {
    Action = {};
    OnComplete = {};
    ThreadTask::Dispose();
  }
};

// Work for the parallel lane, then its result on the main thread: the same callback, called on both.
class ParallelTask final : public ThreadTask {
 public:
  explicit ParallelTask(Core::Priority priority) : ThreadTask(priority) {}

  Core::Action Twice;
  bool IsUrgent = false;

  void Execute() override { Twice(); }
  Core::Priority Continuation() const override {
    return IsUrgent ? Core::Priority::MainThread : Core::Priority::MainThreadLow;
  }
  void Dispose() override {
    Twice = {};
    ThreadTask::Dispose();
  }
};

}  // namespace Qel::Core
