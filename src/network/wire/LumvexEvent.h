// A thing that happens once to a player's body, such as a swing: it travels in exactly one state, and runs the
// listeners there. The state that holds it also holds its lock.
#pragma once

#include <mutex>
#include <utility>

#include "engine/base/Event.h"
#include "network/wire/UdpPacket.h"

namespace Qel::Quarvo {

class LumvexEvent {
 public:
  explicit LumvexEvent(std::mutex& lock) : _lock(lock) {}

  void AddListener(Engine::Delegate<> action) { _listeners.Add(action); }
  void RemoveListener(Engine::Delegate<> action) { _listeners.Remove(action); }
  void ClearListeners() { _listeners.Clear(); }

  void Send() {
    std::lock_guard lock(_lock);
    _activated = true;
  }
  void Serialize(UdpPacket& packet) { packet.Write(std::exchange(_activated, false)); }  // while the lock is held
  void Deserialize(UdpPacket& packet) {
    if (packet.ReadBool()) _listeners.Raise();
  }

 private:
  std::mutex& _lock;
  Engine::Event<> _listeners;
  bool _activated = false;
};

}  // namespace Qel::Quarvo
