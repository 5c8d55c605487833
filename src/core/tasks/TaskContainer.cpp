#include "core/tasks/TaskContainer.h"

#include <stdexcept>
#include <vector>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "core/tasks/Task.h"

namespace Qel::Core {

struct TaskContainerBase::Shared : std::enable_shared_from_this<Shared> {
  using StartedHandler = std::function<void(const std::shared_ptr<Task>&)>;

  std::atomic<TaskContainerState> State = TaskContainerState::CanStart;
  TaskContainerStartResult StartResult = TaskContainerStartResult::None;
  Factory OnRestart;
  std::any Options;
  std::shared_ptr<Task> CurrentTask;
  std::vector<StartedHandler> Started;
  std::vector<FinishedHandler> Finished;

  void Begin(Factory factory);
  void CreateTask(const Factory& factory);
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

void TaskContainerBase::Shared::Begin(Factory factory) {
  State = TaskContainerState::Started;
  StartResult = TaskContainerStartResult::Started;
  InvokeInMainThread([shared = shared_from_this(), factory = std::move(factory)] { shared->CreateTask(factory); });
}

void TaskContainerBase::Shared::CreateTask(const Factory& factory) {
  if (State != TaskContainerState::Started) return;  // disposed of meanwhile
  try {
    CurrentTask = Task::Create(factory());
  } catch (...) {
    DebugQel::LogCaught("A task container could not start");
    State = TaskContainerState::CanStart;  // the handlers wait for the next run
    return;
  }
  CurrentTask->Finished.Add(Engine::Delegate<bool>::Bind<&Shared::OnTaskFinished>(this));
  State = TaskContainerState::Running;
  CallAll(std::exchange(Started, {}), std::shared_ptr(CurrentTask));
}

// Everything is ready for the next run before the handlers are called, because they may start it.
void TaskContainerBase::Shared::OnTaskFinished(bool) {
  std::shared_ptr<Shared> keep = shared_from_this();
  TaskContainerState ended = State;
  std::any options = std::exchange(Options, {});
  std::vector<FinishedHandler> handlers = std::exchange(Finished, {});
  CurrentTask = nullptr;
  if (ended == TaskContainerState::Running) State = TaskContainerState::CanStart;
  CallAll(handlers, options, ended);
  // A run that a handler has started may be restarting too, but it has not ended yet.
  if (ended == TaskContainerState::Restarting && State == ended) Begin(std::exchange(OnRestart, {}));
}

TaskContainerBase::TaskContainerBase() : _shared(std::make_shared<Shared>()) {}
TaskContainerBase::~TaskContainerBase() { Dispose(); }

void TaskContainerBase::StartRun(Factory factory) {
  switch (_shared->State) {
    case TaskContainerState::CanStart:
      return _shared->Begin(std::move(factory));
    case TaskContainerState::Running:
      _shared->State = TaskContainerState::Restarting;
      _shared->OnRestart = std::move(factory);
      _shared->StartResult = TaskContainerStartResult::Wait;
      return _shared->CurrentTask->Stop();
    case TaskContainerState::Started:
    case TaskContainerState::Restarting:
      _shared->StartResult = TaskContainerStartResult::Ignore;
      return;
    case TaskContainerState::None:
      throw std::out_of_range("_state");
  }
}

void TaskContainerBase::SetOptions(std::any options) { _shared->Options = std::move(options); }

void TaskContainerBase::Stop() {
  if (_shared->CurrentTask) _shared->CurrentTask->Stop();
}

void TaskContainerBase::Dispose() {
  _shared->State = TaskContainerState::None;
  _shared->StartResult = TaskContainerStartResult::None;
  if (auto task = std::exchange(_shared->CurrentTask, nullptr)) task->Dispose();
  _shared->Started.clear();
  _shared->Finished.clear();
  _shared->OnRestart = nullptr;
  _shared->Options.reset();
}

void TaskContainerBase::OnStarted(std::function<void(const std::shared_ptr<Task>&)> handler) {
  _shared->Started.push_back(std::move(handler));
}
void TaskContainerBase::OnFinished(FinishedHandler handler) { _shared->Finished.push_back(std::move(handler)); }
void TaskContainerBase::OnFinished(std::function<void()> handler) {
  OnFinished([handler = std::move(handler)](const std::any&, TaskContainerState) { handler(); });
}

bool TaskContainerBase::IsRunning() const { return State() > TaskContainerState::CanStart; }
TaskContainerState TaskContainerBase::State() const { return _shared->State; }
TaskContainerStartResult TaskContainerBase::StartResult() const { return _shared->StartResult; }

Engine::Wait TaskContainerBase::WaitUntilDone() const {
  auto isDone = [shared = _shared] { return shared->State <= TaskContainerState::CanStart; };
  return Engine::Until(isDone);
}

}  // namespace Qel::Core
