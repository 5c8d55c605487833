// What is to be done with a value that is not there yet: steps are queued until somebody calls Start with it. Main
// thread only. Held by a shared pointer, because a step may wait a frame for it.
#pragma once

#include <deque>
#include <functional>
#include <memory>

#include "core/tasks/Task.h"

namespace Qel::Core {

template <class T>
class DataHandler : public std::enable_shared_from_this<DataHandler<T>> {
 public:
  DataHandler() = default;
  explicit DataHandler(std::shared_ptr<T> data) : _data(std::move(data)) {}

  DataHandler& Execute(std::function<void(T&)> action) {
    return Add([action = std::move(action)](DataHandler& self) { return action(*self._data), Next::GoOn; });
  }
  DataHandler& Execute(std::function<void()> action) {
    return Add([action = std::move(action)](DataHandler&) { return action(), Next::GoOn; });
  }
  DataHandler& StopIf(std::function<bool(const T&)> condition) {  // when true, drops all steps that are queued by then
    return Add([condition = std::move(condition)](DataHandler& self) {
      return condition(*self._data) ? Next::Stop : Next::GoOn;
    });
  }
  DataHandler& WaitFrame() {
    return Add([](DataHandler&) { return Next::Wait; });
  }

  DataHandler& Start(std::shared_ptr<T> data) {
    _data = std::move(data);
    while (!_steps.empty()) {
      Step step = std::move(_steps.front());
      _steps.pop_front();
      Next next = step(*this);
      if (next == Next::Stop) _steps.clear();
      if (next != Next::Wait) continue;
      Task::Create(GoOn(this->shared_from_this()));
      break;
    }
    return *this;
  }
  // Runs the routine that will produce the value and call Start.
  DataHandler& Init(Engine::Routine initialize) {
    Task::Create(std::move(initialize));
    return *this;
  }

 private:
  enum class Next { GoOn, Stop, Wait };
  using Step = std::function<Next(DataHandler&)>;

  DataHandler& Add(Step step) {
    _steps.push_back(std::move(step));
    return _data ? Start(_data) : *this;
  }
  static Engine::Routine GoOn(std::shared_ptr<DataHandler> handler) {
    handler->Start(handler->_data);
    co_return;
  }

  std::shared_ptr<T> _data;
  std::deque<Step> _steps;
};

}  // namespace Qel::Core
