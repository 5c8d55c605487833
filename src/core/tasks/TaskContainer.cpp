#include "core/tasks/TaskContainer.h"

#include <stdexcept>
#include <utility>
#include <vector>

#include "core/DebugQel.h"
#include "core/ToStr.h"
#include "core/TypeName.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "core/tasks/Task.h"

namespace Qel::Core {

struct TaskContainerBase::Shared : std::enable_shared_from_this<Shared> {
  using StartedHandler = std::function<void(const std::shared_ptr<Task>&)>;

  std::mutex Lock;  // guards all below; free while factories, handlers and tasks run
  std::atomic<TaskContainerState> State = TaskContainerState::CanStart;
  TaskContainerStartResult StartResult = TaskContainerStartResult::None;
  Factory OnRestart;
  std::any Options;
  std::shared_ptr<Task> CurrentTask;
  std::vector<StartedHandler> Started;
  std::vector<FinishedHandler> Finished;

  void Begin();  // under the lock; then Request
  void Request(Factory factory);
  void CreateTask(Factory factory);
  void OnTaskFinished(bool manual);
};

namespace {

template <class Handler, class... A>
void CallAll(const std::vector<Handler>& handlers, const A&... a) {
  for (const Handler& handler : handlers) {
    try {
      handler(a...);
    } catch (...) {
      DebugQel::LogCaught("A handler of a task container failed");
    }
  }
}

}  // namespace

void TaskContainerBase::Shared::Begin() {
  State = TaskContainerState::Started;
  StartResult = TaskContainerStartResult::Started;
}

void TaskContainerBase::Shared::Request(Factory factory) {
  InvokeInMainThread([shared = shared_from_this(), factory = std::move(factory)] { shared->CreateTask(factory); });
}

void TaskContainerBase::Shared::CreateTask(Factory factory) {
  if (State != TaskContainerState::Started) return;  // the container was disposed of meanwhile
  std::shared_ptr<Task> task;
  try {
    task = Task::Create(std::move(factory));
  } catch (...) {
    DebugQel::LogCaught("A task container could not start");
    std::lock_guard lock(Lock);
    if (State == TaskContainerState::Started)
      State = TaskContainerState::CanStart;  // the handlers wait for the next run
    return;
  }
  std::vector<StartedHandler> handlers;
  {
    std::unique_lock lock(Lock);
    if (State != TaskContainerState::Started) {
      lock.unlock();
      return task->Dispose();  // the factory disposed of the container
    }
    CurrentTask = task;
    State = TaskContainerState::Running;
    handlers = std::exchange(Started, {});
  }
  task->Finished.Add(Engine::Delegate<bool>::Bind<&Shared::OnTaskFinished>(this));
  CallAll(handlers, task);
}

// Everything is ready for the next run before the handlers are called, because they may start it.
void TaskContainerBase::Shared::OnTaskFinished(bool) {
  std::shared_ptr<Shared> keep = shared_from_this();
  std::unique_lock lock(Lock);
  TaskContainerState ended = State;
  std::any options = std::exchange(Options, {});
  std::vector<FinishedHandler> handlers = std::exchange(Finished, {});
  CurrentTask = nullptr;
  if (ended == TaskContainerState::Running) State = TaskContainerState::CanStart;
  lock.unlock();
  CallAll(handlers, options, ended);
  lock.lock();
  // A run that a handler has started may be restarting too, but it has not ended yet.
  if (ended != TaskContainerState::Restarting || State != ended) return;
  Factory next = std::exchange(OnRestart, {});
  Begin();
  lock.unlock();
  Request(std::move(next));
}

TaskContainerBase::TaskContainerBase() : _shared(std::make_shared<Shared>()) {}
TaskContainerBase::~TaskContainerBase() { Dispose(); }

void TaskContainerBase::StartRun(Factory factory) {
  Shared& shared = *_shared;
  std::unique_lock lock(shared.Lock);
  switch (shared.State) {
    case TaskContainerState::CanStart:
      shared.Begin();
      lock.unlock();
      return shared.Request(std::move(factory));
    case TaskContainerState::Running:
      shared.State = TaskContainerState::Restarting;
      shared.OnRestart = std::move(factory);
      shared.StartResult = TaskContainerStartResult::Wait;
      return StopRun(std::move(lock));
    case TaskContainerState::Started:
    case TaskContainerState::Restarting:
      shared.StartResult = TaskContainerStartResult::Ignore;
      return;
    case TaskContainerState::None:
      throw std::out_of_range("_state");
  }
}

// A run that ends by itself before the main thread stops it is reported all the same.
void TaskContainerBase::StopRun(std::unique_lock<std::mutex> lock) {
  std::shared_ptr<Task> task = _shared->CurrentTask;
  lock.unlock();
  if (task) InvokeInMainThread([task] { task->Stop(); });
}

void TaskContainerBase::SetOptions(std::any options) {
  std::lock_guard lock(_shared->Lock);
  _shared->Options.swap(options);
}

void TaskContainerBase::Stop() { StopRun(std::unique_lock(_shared->Lock)); }

void TaskContainerBase::Dispose() {
  std::shared_ptr<Task> task;
  Shared dropped;  // destroyed after the lock is released: what the handlers hold may call back
  {
    std::lock_guard lock(_shared->Lock);
    _shared->State = TaskContainerState::None;
    _shared->StartResult = TaskContainerStartResult::None;
    std::swap(_shared->CurrentTask, task);
    std::swap(_shared->Started, dropped.Started);
    std::swap(_shared->Finished, dropped.Finished);
    std::swap(_shared->OnRestart, dropped.OnRestart);
    std::swap(_shared->Options, dropped.Options);
  }
  if (task) task->Dispose();
}

void TaskContainerBase::OnStarted(std::function<void(const std::shared_ptr<Task>&)> handler) {
  std::lock_guard lock(_shared->Lock);
  _shared->Started.push_back(std::move(handler));
}
void TaskContainerBase::OnFinished(FinishedHandler handler) {
  std::lock_guard lock(_shared->Lock);
  _shared->Finished.push_back(std::move(handler));
}
void TaskContainerBase::OnFinished(std::function<void()> handler) {
  OnFinished([handler = std::move(handler)](const std::any&, TaskContainerState) { handler(); });
}

bool TaskContainerBase::IsRunning() const { return State() > TaskContainerState::CanStart; }
Engine::Wait TaskContainerBase::KeepWaiting() const {
  const auto isOver = [shared = _shared] { return shared->State <= TaskContainerState::CanStart; };
  return Engine::Until(isOver);
}
TaskContainerState TaskContainerBase::State() const { return _shared->State; }
TaskContainerStartResult TaskContainerBase::StartResult() const {
  std::lock_guard lock(_shared->Lock);
  return _shared->StartResult;
}

std::string TaskContainerBase::ToString() const {
  std::lock_guard lock(_shared->Lock);
  std::string text = "{\n";
  const auto add = [&](const char* name, const std::string& value) {
    text.append("  ").append(name).append(": '").append(value).append("',\n");
  };
  add("_state", ToStr(_shared->State.load()));
  add("StartResult", ToStr(_shared->StartResult));
  add("_taskOptions", _shared->Options.has_value() ? TypeName(_shared->Options.type()) : "null");
  add("_task", !_shared->CurrentTask ? "null" : _shared->CurrentTask->Paused() ? "paused" : "running");
  add("_argsOnRestart", _shared->OnRestart ? "given" : "null");
  return text + "}";
}

}  // namespace Qel::Core
