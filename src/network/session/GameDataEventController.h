// Sends the record of a shared world to a guest, who needs it to enter the world, and then the pictures of its
// furniture. Main thread.
#pragma once

#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class GameData;
class Peer2PeerManager;

class GameDataEventController {
 public:
  explicit GameDataEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Send(int64_t connectionId, const std::string& playerId);  // for the host; the record only has this one player
  void OnEvent(const GameDataEvent& evnt);  // for a guest: enters the world. Throws RecordError if it is invalid

  static constexpr int ICON_SIZE = 128;  // pixels of each picture of furniture

 private:
  std::vector<uint8_t> GetBinaryGameData(const std::string& playerId) const;
  std::shared_ptr<GameData> DeserializeGameData(std::span<const uint8_t> data) const;
  std::vector<uint8_t> GetFurnitureInfo() const;
  Engine::Routine SendFurnitureIcons(int64_t connectionId);
  void SetFurniture(int worldId, std::span<const uint8_t> packed);
  void SetFurnitureIcons(std::span<const FurnitureIcon> icons);

  Peer2PeerManager& _manager;
  std::map<int64_t, Engine::RunRef> _sending;  // the pictures for each guest
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
