// A queue of actions that run one after the other on a worker lane, where an important one may go first. Any thread;
// must outlive its actions.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <fstream>
#include <mutex>
#include <string>
#include <typeinfo>
#include <utility>
#include <vector>

#include "core/TypeName.h"
#include "core/jobs/Action.h"
#include "core/jobs/Priority.h"

namespace Qel::Core {

struct ActionItem {
  ActionItem() = default;
  template <class F>
  ActionItem(F action, Core::Action onComplete = {})
      : Action(std::move(action)), OnComplete(std::move(onComplete)), Target(&typeid(F)) {}

  bool HasValue() const { return bool(Action); }
  std::string ToString() const { return TypeName(*Target); }  // names the function that the lambda was written in

  Core::Action Action, OnComplete;
  const std::type_info* Target = &typeid(void);
};

class ThreadPool2 {
 public:
  // `sleep`: the pause after each action, in which the whole lane rests.
  explicit ThreadPool2(std::string type = "ThreadPool2", Priority lane = Priority::Caching,
                       std::chrono::milliseconds sleep = {})
      : _type(std::move(type)), _lane(lane), _sleep(sleep) {}

  void AddAction(ActionItem item) { Add(std::move(item), false); }          // std::invalid_argument when it is empty
  void AddImportantAction(ActionItem item) { Add(std::move(item), true); }  // before everything that waits
  void Clear();
  void Stop();         // drops what waits; what comes now waits for Start
  void Abort();        // stops, and the action that runs is not completed: its OnComplete is left out
  void Start();        // runs actions again after Stop; a new queue is started already
  void Join();         // waits until the action that runs has ended
  void Pause(bool) {}  // changes nothing: actions are kept from running by Stop

  bool IsRuning() const { return _isRuning; }
  bool IsBusy() const { return _isBusy; }              // an action waits or runs
  bool InputPresent() const { return _inputPresent; }  // the queue is about to be read on its lane
  int GetTaskCount() const;                            // without the one that runs
  int QueueCount() const { return _queueCount; }       // how many waited when an action was last taken
  std::vector<std::string> GetTasks() const;
  void PrintCurrentAction(const std::string& poolName) const;  // into the log, if one runs

  // Writes how many ms each action takes, if that is one or more, into "Profiling<type>.log" in the working folder.
  void StartProfiling();
  void StopProfiling();

 private:
  void Add(ActionItem item, bool isImportant);
  void Wake();
  void RunNext();
  void Run(ActionItem& item);

  const std::string _type;
  const Priority _lane;
  const std::chrono::milliseconds _sleep;
  mutable std::mutex _lock;
  std::condition_variable _actionEnded;
  std::deque<ActionItem> _actionList;
  std::string _currentAction;
  std::ofstream _textWriter;  // open while actions are timed
  std::atomic<bool> _isRuning = true, _isBusy = false, _inputPresent = false, _isAborted = false;
  std::atomic<int> _queueCount = 0;
};

}  // namespace Qel::Core
