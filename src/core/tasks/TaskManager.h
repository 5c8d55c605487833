// Starts the routines of frame tasks and reports their ends, one frame later. Main thread only. Part of the job system.
#pragma once

#include <deque>
#include <memory>

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Core {

class Task;

class TaskManager {
 public:
  explicit TaskManager(Engine::RoutineRunner& routines);
  ~TaskManager();

  static TaskManager& Instance();  // std::logic_error when there is no job system

  Engine::RunRef StartC(Engine::Routine routine);  // first step in the next frame
  void AddCallback(std::shared_ptr<Task> task, bool manual);
  void InvokeUpdate();  // once a frame: calls back, also those that a callback adds

 private:
  struct Finished {
    std::shared_ptr<Core::Task> Task;
    bool Manual;
  };

  Engine::RoutineRunner& _routines;
  Engine::Life _life;
  std::deque<Finished> _finishedHandlers;
};

}  // namespace Qel::Core
