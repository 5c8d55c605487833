// The thread that decodes sounds, job after job. It starts with the first one.
#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace Qel::Engine {

class SoundWorker {
 public:
  SoundWorker() = default;
  ~SoundWorker();  // waits for the job under way; the others are dropped
  SoundWorker(const SoundWorker&) = delete;

  void Add(std::function<void()> job);  // the job must not throw
  void IsBusy(bool& isPending);

 private:
  void Work();

  std::mutex _lock;
  std::condition_variable _wake;
  std::deque<std::function<void()>> _jobs;  // the first one is running
  bool _isEnding = false;
  std::thread _thread;
};

}  // namespace Qel::Engine
