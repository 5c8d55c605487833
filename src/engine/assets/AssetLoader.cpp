/*
 * Runs jobs one after the other on a single thread and posts the function each returns to the
 * FrameLoop. Lock guards Jobs and IsEnding, but is not held while a job runs, so Add does not wait
 * for it.
 */
#include "engine/assets/AssetLoader.h"

#include <cassert>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/frame/FrameLoop.h"

namespace Qel::Engine {
namespace {

AssetLoader* current = nullptr;

}  // namespace

struct AssetLoader::State {
  FrameLoop& Frames;
  std::mutex Lock;
  std::condition_variable Wake;
  std::deque<std::function<std::function<void()>()>> Jobs;
  bool IsEnding = false;
  std::thread Thread;  // starts with the first job

  void Work() {
    std::unique_lock lock(Lock);
    for (;;) {
      Wake.wait(lock, [this] { return IsEnding || !Jobs.empty(); });
      // Ending goes before waiting jobs: those are not run any more.
      if (IsEnding) return;
      // The reference stays valid while Add appends, as push_back on a deque moves no elements.
      auto& job = Jobs.front();  // stays there until it is done: it counts as pending
      lock.unlock();
      std::function<void()> rest = job();
      job = nullptr;  // destroyed before the rest is posted, so that shared captures are freed on the main thread
      // Posted before the job leaves Jobs, so IsBusy never misses work that is not posted yet.
      Frames.Post(std::move(rest));
      lock.lock();
      Jobs.pop_front();
    }
  }

  void IsBusy(bool& isPending) {
    std::lock_guard lock(Lock);
    isPending = isPending || !Jobs.empty();
  }
};

AssetLoader::AssetLoader(FrameLoop& frames) : _state(new State{.Frames = frames}) {
  assert(!current && "one loader at a time");
  current = this;
  frames.AddBusyTest(Delegate<bool&>::Bind<&State::IsBusy>(_state.get()));
}

AssetLoader::~AssetLoader() {
  _state->Frames.RemoveBusyTest(Delegate<bool&>::Bind<&State::IsBusy>(_state.get()));
  {
    std::lock_guard lock(_state->Lock);
    _state->IsEnding = true;
  }
  _state->Wake.notify_one();
  // Waits for the job that is running, which still uses the State.
  if (_state->Thread.joinable()) _state->Thread.join();
  current = nullptr;
}

AssetLoader* AssetLoader::Current() { return current; }

void AssetLoader::Add(std::function<std::function<void()>()> job) {
  State& s = *_state;
  std::lock_guard lock(s.Lock);
  s.Jobs.push_back(std::move(job));
  if (!s.Thread.joinable()) s.Thread = std::thread(&State::Work, &s);
  s.Wake.notify_one();
}

}  // namespace Qel::Engine
