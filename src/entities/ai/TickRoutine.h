// Runs one routine in the time of the world: its waits count ticks, and it stands still while the world does. Seconds
// become ticks of 0.05 s, frames one tick each. Main thread.
//
//   TickRoutine _meal;
//   _meal.Start(_container, Eat());  // Engine::Routine Sheep::Eat() { co_await Engine::Seconds(2); ... }
//
// The owner keeps it as a member, so its routine may use `this`. Stopping and starting from inside the routine is
// allowed; it then ends at its next wait.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class IServiceLocator;

class TickRoutine {
 public:
  TickRoutine() = default;
  TickRoutine(const TickRoutine&) = delete;

  void Start(IServiceLocator& container, Engine::Routine routine);  // in place of the one that runs; first step now
  void Stop();
  bool IsRunning() const { return bool(_routine); }

 private:
  void OnTick(int64_t tick);
  void Step();

  Engine::Routine _routine;
  int _ticksLeft = 0;  // until its next step
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
