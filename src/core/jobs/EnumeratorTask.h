// A routine as a job. On a worker each dispatch takes one step and waits mean nothing; the first dispatch only
// prepares. On the main thread it runs as a frame task and its waits are honoured. Made anew for every routine.
#pragma once

#include "core/jobs/Action.h"
#include "core/jobs/IThreadTask.h"
#include "engine/frame/Routine.h"

namespace Qel::Core {

class EnumeratorTask : public IThreadTask {
 public:
  EnumeratorTask(Core::Priority priority, Engine::Routine enumerator, Action callback = {})
      : IThreadTask(priority, Core::TaskType::Enumerator, true),
        Enumerator(std::move(enumerator)),
        _callback(std::move(callback)) {}

  void Execute() override;
  void Complete() override;
  void Dispose() override;
  bool HasMoreSteps() const override { return !EnumeratorCompleted; }

  Engine::Routine Enumerator;
  bool EnumeratorCompleted = false;

 private:
  Action _callback;
  bool _running = false;
};

}  // namespace Qel::Core
