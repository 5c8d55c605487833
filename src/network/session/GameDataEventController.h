// Sends the record of a shared world to a guest, who needs it to enter the world. Main thread.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class GameData;
class Peer2PeerManager;

class GameDataEventController {
 public:
  explicit GameDataEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Send(int64_t connectionId, const std::string& playerId);  // for the host; the record only has this one player
  void OnEvent(const GameDataEvent& evnt);  // for a guest: enters the world. Throws RecordError if it is invalid

 private:
  std::vector<uint8_t> GetBinaryGameData(const std::string& playerId) const;
  std::shared_ptr<GameData> DeserializeGameData(std::span<const uint8_t> data) const;
  std::vector<uint8_t> GetFurnitureInfo() const;
  void SetFurniture(int worldId, std::span<const uint8_t> packed);

  Peer2PeerManager& _manager;
};

}  // namespace Qel::Quarvo
