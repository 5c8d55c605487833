/*
 * Passes routines on to the runner together with a reference to this manager's life, and queues
 * finished tasks until InvokeUpdate reports them.
 */
#include "core/tasks/TaskManager.h"

#include <stdexcept>

#include "core/DebugQel.h"
#include "core/tasks/Task.h"

namespace Qel::Core {

namespace {

TaskManager* instance = nullptr;

}  // namespace

TaskManager::TaskManager(Engine::RoutineRunner& routines) : _routines(routines) { instance = this; }

TaskManager::~TaskManager() {
  // A manager made later has replaced the pointer and must stay reachable when an older one goes.
  if (instance == this) instance = nullptr;
}

TaskManager& TaskManager::Instance() {
  if (!instance) throw std::logic_error("There is no job system");
  return *instance;
}

Engine::RunRef TaskManager::StartC(Engine::Routine routine) {
  return _routines.StartNextFrame(std::move(routine), _life.Ref());
}

void TaskManager::AddCallback(std::shared_ptr<Task> task, bool manual) {
  _finishedHandlers.push_back({std::move(task), manual});
}

void TaskManager::InvokeUpdate() {
  while (!_finishedHandlers.empty()) {
    // Taken out before the report, so a handler may add callbacks, and one that throws is not
    // reported again.
    Finished finished = std::move(_finishedHandlers.front());
    _finishedHandlers.pop_front();
    try {
      finished.Task->Report(finished.Manual);
    } catch (...) {
      DebugQel::LogCaught("A handler of a finished task failed");
    }
  }
}

}  // namespace Qel::Core
