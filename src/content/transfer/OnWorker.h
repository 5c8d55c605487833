// Work of a routine that belongs on a worker:
//
//   const Engine::Async<bool> work = RunOnWorker([file] { ... });
//   co_await work;  // throws what the work has thrown
#pragma once

#include <functional>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Async.h"

namespace Qel::Quarvo {

// Runs work on a worker. On Priority::Medium, the lane of the saves, no save changes files meanwhile.
inline Engine::Async<bool> RunOnWorker(std::function<void()> work, Core::Priority lane = Core::Priority::Caching) {
  Engine::AsyncSource<bool> end;
  Core::ThreadProcessor::Instance().AddTask(
      [work = std::move(work), end]() mutable {
        try {
          work();
          end.Finish(true);
        } catch (...) {
          end.Fail(std::current_exception());
        }
      },
      lane);
  return end.Get();
}

}  // namespace Qel::Quarvo
