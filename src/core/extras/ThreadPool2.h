// A queue of actions that run one after the other on a worker lane, where an important one may go first. Any thread;
// must outlive its actions.
#pragma once

#include <deque>
#include <mutex>
#include <stdexcept>

#include "core/jobs/ThreadProcessorExtentions.h"

namespace Qel::Core {

class ThreadPool2 {
 public:
  explicit ThreadPool2(Priority lane = Priority::Caching) : _lane(lane) {}

  void AddAction(Action action) { Add(std::move(action), false); }
  void AddImportantAction(Action action) { Add(std::move(action), true); }  // before everything that waits
  void Clear() {
    std::lock_guard lock(_lock);
    _actionList.clear();
  }
  int GetTaskCount() {
    std::lock_guard lock(_lock);
    return static_cast<int>(_actionList.size());
  }

 private:
  void Add(Action action, bool isImportant) {
    if (!action) throw std::invalid_argument("Provided action is null.");
    {
      std::lock_guard lock(_lock);
      _actionList.insert(isImportant ? _actionList.begin() : _actionList.end(), std::move(action));
    }
    Schedule([this] { RunNext(); }, _lane);
  }
  void RunNext() {
    std::unique_lock lock(_lock);
    if (_actionList.empty()) return;
    Action action = std::move(_actionList.front());
    _actionList.pop_front();
    lock.unlock();
    action();
  }

  const Priority _lane;
  std::mutex _lock;
  std::deque<Action> _actionList;
};

}  // namespace Qel::Core
