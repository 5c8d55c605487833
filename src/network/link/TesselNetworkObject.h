// A list of work for the main thread, which is done in order in the jobs step of the frame. If something throws, this
// is logged, and the rest is done all the same.
#pragma once

#include <chrono>
#include <functional>

#include "engine/frame/FrameLoop.h"
#include "kitlo/ThreadSafeQueue.h"
#include "network/wire/LogLimit.h"

namespace Qel::Quarvo {

class TesselNetworkObject {
 public:
  explicit TesselNetworkObject(Engine::FrameLoop& frames) : _frames(frames) {}

  void Add(std::function<void()> action) { _commands.Enqueue(std::move(action)); }  // any thread

  // Does the waiting work in every frame until End, which drops what is left. `afterwards` is called after it.
  void Begin(Engine::Delegate<> afterwards = {});
  void End();
  bool HasWork() const { return _commands.Count() > 0; }

 private:
  static constexpr std::chrono::milliseconds LONGEST{50};  // time for queued actions in one frame

  void Run();

  Engine::FrameLoop& _frames;
  KitloCore::ThreadSafeQueue<std::function<void()>> _commands;
  Engine::Delegate<> _afterwards;
  Engine::Subscription _hook;
  LogLimit _log;
};

}  // namespace Qel::Quarvo
