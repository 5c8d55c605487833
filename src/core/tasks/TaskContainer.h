// Holds a routine and runs at most one copy of it: repeated triggers restart it instead of piling up. Any thread may
// start and stop it; it is made and destroyed on the main thread, where factories and handlers run. Destroying it ends
// the run without a report.
//
//   TaskContainer<int> _blink{[this](int times) { return Blink(times); }};
//   _blink.Start(3).OnFinished([this] { Show(); });
#pragma once

#include <any>
#include <functional>
#include <memory>
#include <mutex>
#include <tuple>
#include <utility>

#include "engine/frame/Routine.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Core {

class Task;

// None: disposed of. CanStart: idle. Started: asked for; its task is being made on the main thread. Running: its task
// runs. Restarting: the old run was stopped; the new one starts when that has ended.
QEL_ENUM(TaskContainerState, int32_t, None = 0, CanStart = 1, Started = 2, Running = 3, Restarting = 4)

QEL_ENUM(TaskContainerStartResult, int32_t, None = 0, Started = 1, Wait = 2, Ignore = 3)

class TaskContainerBase {
 public:
  using FinishedHandler = std::function<void(const std::any& options, TaskContainerState state)>;

  TaskContainerBase(const TaskContainerBase&) = delete;

  void Stop();  // the state changes when the end is reported
  void Dispose();

  // Both kinds of handlers are called once, for the next run or end, then forgotten. Restarting tells a Finished
  // handler that another run follows.
  void OnStarted(std::function<void(const std::shared_ptr<Task>&)> handler);
  void OnFinished(FinishedHandler handler);
  void OnFinished(std::function<void()> handler);

  bool IsRunning() const;
  Engine::Wait KeepWaiting() const;  // for co_await: until nothing runs
  TaskContainerState State() const;
  TaskContainerStartResult StartResult() const;
  std::string ToString() const;  // what it does now, for a developer; several lines

 protected:
  using Factory = std::function<Engine::Routine()>;

  TaskContainerBase();
  ~TaskContainerBase();
  void StartRun(Factory factory);
  void SetOptions(std::any options);

 private:
  struct Shared;
  void StopRun(std::unique_lock<std::mutex> lock);
  std::shared_ptr<Shared> _shared;  // jobs that wait for the main thread hold it too
};

template <class... T>
class TaskContainer : public TaskContainerBase {
 public:
  using RoutineFactory = std::function<Engine::Routine(T...)>;

  // `defaults` belong to the last parameters. Parameters that are neither given nor have a default are empty values.
  template <class... Defaults>
  explicit TaskContainer(RoutineFactory factory, Defaults... defaults) : _factory(std::move(factory)) {
    static_assert(sizeof...(Defaults) <= sizeof...(T));
    Assign<sizeof...(T) - sizeof...(Defaults)>(_defaults, std::make_index_sequence<sizeof...(Defaults)>(),
                                               std::move(defaults)...);
  }

  template <class... Given>
  TaskContainer& Start(Given... given) {
    static_assert(sizeof...(Given) <= sizeof...(T));
    std::tuple<T...> all = _defaults;
    Assign<0>(all, std::make_index_sequence<sizeof...(Given)>(), std::move(given)...);
    StartRun([factory = _factory, all = std::move(all)] { return std::apply(factory, all); });
    return *this;
  }
  // The first argument also goes to the handlers of OnFinished.
  template <class First, class... Rest>
  TaskContainer& StartWithFirstAsOptions(First first, Rest... rest) {
    SetOptions(first);
    return Start(std::move(first), std::move(rest)...);
  }

  template <class Handler>
  TaskContainer& OnStarted(Handler handler) {
    TaskContainerBase::OnStarted(std::move(handler));
    return *this;
  }
  template <class Handler>
  TaskContainer& OnFinished(Handler handler) {
    TaskContainerBase::OnFinished(std::move(handler));
    return *this;
  }

 private:
  template <size_t FROM, size_t... I, class... Values>
  static void Assign(std::tuple<T...>& to, std::index_sequence<I...>, Values... values) {
    ((std::get<FROM + I>(to) = std::move(values)), ...);
  }

  RoutineFactory _factory;
  std::tuple<T...> _defaults;
};

// Starts a container as other work is scheduled. From another thread, its routine still runs on the main thread.
template <class... T, class... Given>
TaskContainer<T...>& ScheduleToMainThread(TaskContainer<T...>& container, Given... given) {
  return container.Start(std::move(given)...);
}

}  // namespace Qel::Core
