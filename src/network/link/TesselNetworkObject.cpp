#include "network/link/TesselNetworkObject.h"

#include "core/DebugQel.h"

namespace Qel::Quarvo {

void TesselNetworkObject::Begin(Engine::Delegate<> afterwards) {
  _afterwards = afterwards;
  if (!_hook) _hook = _frames.AddHook(Engine::Step::Jobs, Engine::Delegate<>::Bind<&TesselNetworkObject::Run>(this));
}

void TesselNetworkObject::End() {
  _hook = {};
  _commands.Clear();
}

void TesselNetworkObject::Run() {
  // Only runs what was waiting at the start: if answers added more work without end, the frame would never end. What
  // many send at once takes several frames.
  std::function<void()> command;
  const auto end = std::chrono::steady_clock::now() + LONGEST;
  for (size_t left = _commands.Count(); left > 0 && _commands.TryDequeue(command); --left) {
    try {
      if (command) command();
    } catch (...) {
      if (!_log.Allows()) continue;
      Core::DebugQel::LogCaught("Message of another player", Core::DebugQel::LogCategory::Multiplayer);
    }
    if (std::chrono::steady_clock::now() > end) break;
  }
  command = nullptr;
  _afterwards();
}

}  // namespace Qel::Quarvo
