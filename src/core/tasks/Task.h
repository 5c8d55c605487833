// Runs one routine on the main thread, with the waits it asks for, and tells its owner how it ended. Main thread only.
//
// The routine takes its first step in the next frame. A run keeps its task alive, so nobody has to hold one that is not
// to be stopped. The end is reported in Slot::Jobs of the frame after it.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/Event.h"
#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Core {

class EnumeratorTask;

class Task : public std::enable_shared_from_this<Task> {
  struct Key {};

 public:
  using Factory = std::function<Engine::Routine()>;

  static std::shared_ptr<Task> Create(Engine::Routine routine, bool autoStart = true);
  static std::shared_ptr<Task> Create(Factory factory, bool autoStart = true);  // called here and at each Restart
  static std::shared_ptr<Task> Create(std::shared_ptr<EnumeratorTask> job, bool autoStart = true);
  explicit Task(Key) {}

  void Start();  // once for each run; a stopped routine goes on where it stood
  void Stop();   // takes effect when the routine's present wait is over
  void Pause() { _state->Paused = true; }
  void Unpause() { _state->Paused = false; }
  void Restart();  // the run that this ends reports nothing
  void Dispose();  // ends at once; no handler runs any more
  bool Running() const { return _state && _state->Running; }
  bool Paused() const { return _state && _state->Paused; }
  const Engine::RunRef& CurrentRoutine() const { return _currentRoutine; }  // the latest run

  Engine::Event<bool> Finished;  // true: it was stopped; false: the routine came to its end or failed

 private:
  friend class TaskManager;
  struct TaskState {                        // the state of one run
    std::shared_ptr<const Factory> MadeBy;  // keeps the lambda alive whose captures the routine reads
    Engine::Routine Routine;
    bool Running = false, Paused = false, Stopped = false, IsReplaced = false;
  };

  static std::shared_ptr<Task> CreateFrom(Factory factory, std::shared_ptr<EnumeratorTask> job, bool autoStart);
  void BeginRun();
  static Engine::Routine CallWrapper(std::shared_ptr<Task> task, std::shared_ptr<TaskState> state);
  void Report(bool manual);

  std::shared_ptr<TaskState> _state;
  Engine::RunRef _currentRoutine;
  std::shared_ptr<const Factory> _factory;
  std::shared_ptr<EnumeratorTask> _job;
};

}  // namespace Qel::Core
