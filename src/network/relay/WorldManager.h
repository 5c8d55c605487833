// The worlds of a relay: finds or makes the one that a Hello asks for, and closes those that everybody has left.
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
  std::map<int64_t, bool> Players;  // ids of the users who are there

  int32_t Online() const { return static_cast<int32_t>(Players.size()); }
  void AddPlayer(int64_t userId) { Players.emplace(userId, true); }
  void RemovePlayer(int64_t userId) { Players.erase(userId); }
};

class WorldManager {
 public:
  explicit WorldManager(RelayContext& relay);

  void OnMessage(const Hello& message, const std::shared_ptr<Player>& sender);
  void OnMessage(const StopPlayer& message);

  // Null: there is no world for this guest. If `message` asked for the only room, its RoomId is filled in.
  std::shared_ptr<WorldData> GetOrCreateWorld(KitloCore::HelloMessage& message, const std::shared_ptr<Player>& sender);
  void CloseWorld(const WorldData& worldData);
  void Close();  // tells all players that the relay ends

 private:
  void MakeRoom();

  RelayContext& _relay;
  std::vector<std::shared_ptr<WorldData>> _worlds;  // the oldest first
};

}  // namespace Qel::Quarvo::Relay
