// An event of a player's body, such as a blow with his arm. It is sent with exactly one state, and raised on the other
// devices. Uses the lock of its state.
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
  void Serialize(UdpPacket& packet) { packet.Write(std::exchange(_activated, false)); }  // the caller holds the lock
  void Deserialize(UdpPacket& packet) {
    if (packet.ReadBool()) _listeners.Raise();
  }

 private:
  std::mutex& _lock;
  Engine::Event<> _listeners;
  bool _activated = false;
};

}  // namespace Qel::Quarvo
