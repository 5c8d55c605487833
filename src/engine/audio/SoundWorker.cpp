/*
 * Runs jobs one by one, in the order they were added, on a thread of its own.
 */
#include "engine/audio/SoundWorker.h"

namespace Qel::Engine {

SoundWorker::~SoundWorker() {
  {
    std::lock_guard lock(_lock);
    _isEnding = true;
  }
  _wake.notify_one();
  if (_thread.joinable()) _thread.join();
}

void SoundWorker::Add(std::function<void()> job) {
  std::lock_guard lock(_lock);
  _jobs.push_back(std::move(job));
  if (!_thread.joinable()) _thread = std::thread(&SoundWorker::Work, this);
  _wake.notify_one();
}

void SoundWorker::IsBusy(bool& isPending) {
  std::lock_guard lock(_lock);
  isPending = isPending || !_jobs.empty();
}

void SoundWorker::Work() {
  std::unique_lock lock(_lock);
  for (;;) {
    _wake.wait(lock, [this] { return _isEnding || !_jobs.empty(); });
    if (_isEnding) return;
    // The job stays in the queue while it runs, so IsBusy counts it. Adding to the back of a deque
    // leaves this reference valid.
    const std::function<void()>& job = _jobs.front();
    lock.unlock();
    job();
    lock.lock();
    _jobs.pop_front();
  }
}

}  // namespace Qel::Engine
