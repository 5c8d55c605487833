/*
 * Runs queued actions one after the other by scheduling RunNext on the lane; each run takes the
 * front action, executes it outside the lock and wakes the lane again if more wait. _inputPresent
 * marks a run that is scheduled but has not begun, and a nonempty _currentAction marks an action
 * in progress, which Clear and Join test under the lock. Stop empties the queue but lets the
 * current action finish.
 */
#include "core/extras/ThreadPool2.h"

#include <stdexcept>
#include <thread>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/base/Log.h"

namespace Qel::Core {

void ThreadPool2::Add(ActionItem item, bool isImportant) {
  if (!item.HasValue()) throw std::invalid_argument("Provided action is null.");
  {
    std::lock_guard lock(_lock);
    _actionList.insert(isImportant ? _actionList.begin() : _actionList.end(), std::move(item));
    _isBusy = true;
  }
  if (_isRuning) Wake();
}

void ThreadPool2::Wake() {
  // Only the caller that flips the flag schedules a run. Three quick Adds on an idle queue give
  // one RunNext, which takes the first action and then wakes the lane for the other two.
  if (!_inputPresent.exchange(true)) Schedule([this] { RunNext(); }, _lane);
}

void ThreadPool2::Clear() {
  std::deque<ActionItem> dropped;  // destroyed outside the lock
  std::lock_guard lock(_lock);
  _actionList.swap(dropped);
  _isBusy = !_currentAction.empty();
}

void ThreadPool2::Stop() {
  _isRuning = false;
  Clear();
}

void ThreadPool2::Abort() {
  Stop();
  _isAborted = true;
}

void ThreadPool2::Start() {
  if (!_isRuning.exchange(true) && GetTaskCount() > 0) Wake();
}

void ThreadPool2::Join() {
  std::unique_lock lock(_lock);
  _actionEnded.wait(lock, [this] { return _currentAction.empty(); });
}

void ThreadPool2::RunNext() {
  ActionItem item;
  _inputPresent = false;  // before the look into the queue: whoever adds an action after it wakes the lane again
  {
    std::lock_guard lock(_lock);
    _queueCount = static_cast<int>(_actionList.size());
    if (!_isRuning || _actionList.empty()) return;
    item = std::move(_actionList.front());
    _actionList.pop_front();
    _currentAction = item.ToString();
    // Reset for each action, so an Abort affects only the one that was running when it came.
    _isAborted = false;
  }
  try {
    Run(item);
  } catch (...) {
    // Catching here lets the steps below clear _currentAction; otherwise Join would wait forever.
    DebugQel::LogCaught("An action of " + _type + " failed");
  }
  const auto sleep = _sleep;  // the queue may be gone when its last action has ended
  {
    std::lock_guard lock(_lock);
    _currentAction.clear();
    _isBusy = !_actionList.empty();
    if (_isBusy && _isRuning) Wake();
    _actionEnded.notify_all();
  }
  std::this_thread::sleep_for(sleep);
}

void ThreadPool2::Run(ActionItem& item) {
  const auto start = std::chrono::steady_clock::now();
  item.Action();
  // A running action is not interrupted: the flag is read once Action has returned, and then
  // OnComplete and the timing are both skipped.
  if (_isAborted) return DebugQel::LogWarning("ThreadAbortException");
  if (item.OnComplete) item.OnComplete();
  // Includes OnComplete and rounds down, so 0.9 ms counts as 0 and is not written.
  const auto time = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start);
  std::lock_guard lock(_lock);
  if (_textWriter.is_open() && time.count() >= 1) _textWriter << time.count() << ":\t" << _currentAction << std::endl;
}

int ThreadPool2::GetTaskCount() const {
  std::lock_guard lock(_lock);
  return static_cast<int>(_actionList.size());
}

std::vector<std::string> ThreadPool2::GetTasks() const {
  std::lock_guard lock(_lock);
  std::vector<std::string> tasks;
  for (const ActionItem& item : _actionList) tasks.push_back(item.ToString());
  return tasks;
}

void ThreadPool2::PrintCurrentAction(const std::string& poolName) const {
  std::lock_guard lock(_lock);
  if (!_currentAction.empty() && DebugQel::CanPrint())
    Engine::Log::Info("current action of " + poolName + ": " + _currentAction);
}

void ThreadPool2::StartProfiling() {
  std::lock_guard lock(_lock);
  _textWriter.close();
  _textWriter.open("Profiling" + _type + ".log");
}

void ThreadPool2::StopProfiling() {
  std::lock_guard lock(_lock);
  _textWriter.close();
}

}  // namespace Qel::Core
