// Tests a condition now and then on the main thread and says once when it holds. Stop it with the task.
#pragma once

#include <functional>

#include "core/tasks/Task.h"

namespace Qel::Core {

class AsyncLogic {
 public:
  Engine::Event<> Completed;

  std::shared_ptr<Task> Start(float dueTime, float period, std::function<bool()> condition) {  // times in s
    return Task::Create(Check(this, dueTime, period, std::move(condition)));
  }

 private:
  static Engine::Routine Check(AsyncLogic* self, float wait, float period, std::function<bool()> condition) {
    do {
      co_await Engine::Seconds(wait);
      wait = period;
    } while (!condition());
    self->Completed.Raise();
  }
};

}  // namespace Qel::Core
