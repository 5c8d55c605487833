#include "core/tasks/Task.h"

#include "core/DebugQel.h"
#include "core/jobs/EnumeratorTask.h"
#include "core/tasks/TaskManager.h"

namespace Qel::Core {

std::shared_ptr<Task> Task::CreateFrom(Factory factory, std::shared_ptr<EnumeratorTask> job, bool autoStart) {
  auto task = std::make_shared<Task>(Key());
  task->_factory = std::make_shared<const Factory>(std::move(factory));
  task->_job = std::move(job);
  task->BeginRun();
  if (autoStart) task->Start();
  return task;
}

std::shared_ptr<Task> Task::Create(Engine::Routine routine, bool autoStart) {
  return CreateFrom([routine = std::move(routine)] { return routine; }, nullptr, autoStart);
}

std::shared_ptr<Task> Task::Create(Factory factory, bool autoStart) {
  return CreateFrom(std::move(factory), nullptr, autoStart);
}

std::shared_ptr<Task> Task::Create(std::shared_ptr<EnumeratorTask> job, bool autoStart) {
  return CreateFrom([routine = job->Enumerator] { return routine; }, job, autoStart);
}

void Task::BeginRun() { _state = std::make_shared<TaskState>(TaskState{.MadeBy = _factory, .Routine = (*_factory)()}); }

void Task::Start() {
  _state->Running = true;
  _currentRoutine = TaskManager::Instance().StartC(CallWrapper(shared_from_this(), _state));
}

void Task::Stop() {
  if (!_state) return;
  _state->Running = false;
  _state->Stopped = true;
}

void Task::Restart() {
  Stop();
  _state->IsReplaced = true;
  BeginRun();
  Start();
}

void Task::Dispose() {
  if (!_state) return;
  Stop();
  _state->IsReplaced = true;
  _state = nullptr;
  _factory = nullptr;
  Finished.Clear();
  if (auto job = std::exchange(_job, nullptr)) job->Dispose();
  _currentRoutine.Stop();
}

Engine::Routine Task::CallWrapper(std::shared_ptr<Task> task, std::shared_ptr<TaskState> state) {
  while (state->Running) {
    if (state->Paused) {
      co_await Engine::NextFrame();
      continue;
    }
    try {
      state->Running &= state->Routine.Step();
      if (state->Running) {
        Engine::Wait wait = state->Routine.Current();
        co_await wait;
      }
    } catch (...) {
      DebugQel::LogCaught("Got exception");
      state->Running = false;
      break;
    }
    if (task->_job && task->_job->IsCanceled()) {
      state->Running = false;
      state->Stopped = true;
    }
  }
  if (!state->IsReplaced) TaskManager::Instance().AddCallback(task, state->Stopped);
}

void Task::Report(bool manual) {
  if (!_state) return;  // disposed of meanwhile
  std::shared_ptr<EnumeratorTask> job = _job;
  Finished.Raise(manual);
  if (!job) return;
  if (manual)
    job->OnCanceled();
  else
    job->Complete();
  job->Dispose();
}

}  // namespace Qel::Core
