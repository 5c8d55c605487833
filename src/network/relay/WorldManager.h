// The relay's worlds: finds or makes the one that a Hello asks for, and closes those that everybody has left.
#pragma once

#include <map>
#include <vector>

#include "network/relay/RelayContext.h"
#include "network/relay/RelayMessages.h"
#include "network/relay/Room.h"

namespace Qel::Quarvo::Relay {

struct WorldData {
  std::shared_ptr<Room> World;
  KitloCore::MultiplayerType MultiplayerType;
  int64_t WorldId;
  KitloCore::Guid RoomId;
  int32_t MaxOnline = INT32_MAX;
  std::map<int64_t, bool> Players;  // the users who count as there

  int32_t Online() const { return static_cast<int32_t>(Players.size()); }
  void AddPlayer(int64_t userId) { Players.emplace(userId, true); }
  void RemovePlayer(int64_t userId) { Players.erase(userId); }
};

class WorldManager {
 public:
  explicit WorldManager(RelayContext& relay);

  void OnMessage(const Hello& message, const std::shared_ptr<Player>& sender);
  void OnMessage(const StopPlayer& message);

  // None: a guest found no world. `message` learns which room it is when it asked for the only one.
  std::shared_ptr<WorldData> GetOrCreateWorld(KitloCore::HelloMessage& message, const std::shared_ptr<Player>& sender);
  void CloseWorld(const WorldData& worldData);
  void Close();  // tells everybody that the relay ends

 private:
  void MakeRoom();

  RelayContext& _relay;
  std::vector<std::shared_ptr<WorldData>> _worlds;  // in order of their making
};

}  // namespace Qel::Quarvo::Relay
