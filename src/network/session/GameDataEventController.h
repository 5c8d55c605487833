// The record of a shared world on its way to a guest: all that he must know before he enters it. Main thread.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class Peer2PeerManager;

class GameDataEventController {
 public:
  explicit GameDataEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Send(int64_t connectionId, const std::string& playerId);  // host; of all players only he is in it
  void OnEvent(const GameDataEvent& evnt);  // guest; enters the world. Throws RecordError when it is none

 private:
  std::vector<uint8_t> GetFurnitureInfo() const;
  void SetFurniture(int worldId, std::span<const uint8_t> packed);

  Peer2PeerManager& _manager;
};

}  // namespace Qel::Quarvo
