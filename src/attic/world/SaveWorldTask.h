// Asks the loaded world to save itself, if there is one by then. Worlds live on the main thread: so does this job.
#pragma once

#include "core/jobs/IThreadTask.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

class SaveWorldTask final : public Core::ThreadTask {
 public:
  explicit SaveWorldTask(IServiceLocator& container)
      : ThreadTask(Core::Priority::MainThreadLow), Container(container) {}

  void Execute() override {
    if (IWorld* world = Container.World()) world->SaveWorld({});
  }

  IServiceLocator& Container;
};

}  // namespace Qel::Quarvo
