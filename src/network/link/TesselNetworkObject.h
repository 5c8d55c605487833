// Work that waits for the main thread: done in the jobs step of the frame, in the order in which it came. What throws
// is logged, and the rest follows in the same frame.
#pragma once

#include <functional>

#include "engine/frame/FrameLoop.h"
#include "kitlo/ThreadSafeQueue.h"
#include "network/wire/LogLimit.h"

namespace Qel::Quarvo {

class TesselNetworkObject {
 public:
  explicit TesselNetworkObject(Engine::FrameLoop& frames) : _frames(frames) {}

  void Add(std::function<void()> action) { _commands.Enqueue(std::move(action)); }  // any thread

  // The frame loop calls it from now on, until it is stopped; then nothing that waits is done any more.
  void Begin(Engine::Delegate<> afterwards = {});
  void End();
  bool HasWork() const { return _commands.Count() > 0; }

 private:
  void Run();

  Engine::FrameLoop& _frames;
  KitloCore::ThreadSafeQueue<std::function<void()>> _commands;
  Engine::Delegate<> _afterwards;
  Engine::Subscription _hook;
  LogLimit _log;
};

}  // namespace Qel::Quarvo
