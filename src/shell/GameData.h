// One world as the game holds it: its record, the players who have played in it, and this device's part in a shared
// game. A copy has a world record of its own; players and diffs stay shared. Main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "shell/records/WorldData.h"

namespace Qel::KitloCore {
struct PlayerData;
}

namespace Qel::Quarvo {

class DiffController;

class GameData {
 public:
  using PlayerList = std::vector<std::shared_ptr<PlayerData>>;

  GameData();

  std::shared_ptr<DiffController> Diffs;  // what peers changed in columns that are not loaded
  Quarvo::WorldData WorldData;
  int64_t BlueprintsLastUpdated = 0;
  std::vector<std::vector<uint8_t>> WaitingBlueprints;  // records of the building plans in this world, as saved

  bool IsPeer2PeerEnabled = false;  // open to others
  std::string Peer2PeerId;          // of the shared game; empty = none
  bool IsPeer2PeerServer = false, IsPeer2PeerClient = false;
  int HostsWorldId = 0;  // of a guest: the number that the world has on its host's device
  bool IsPeer2Peer() const { return IsPeer2PeerServer || IsPeer2PeerClient; }

  bool IsCreative() const { return WorldData.GameType == KitloCore::GameType::Creative; }
  bool IsSurvival() const { return !IsCreative(); }

  // The record of that player; a fresh one is made and kept when he is new here.
  std::shared_ptr<PlayerData> GetPlayerData(std::string_view playerId, bool* isNewPlayer = nullptr);
  // Takes the place of the last record with the same id. Without an id it becomes that of the player at this device.
  void SetPlayerData(std::shared_ptr<PlayerData> player);
  void RemovePlayerData(std::string_view playerId);
  void UpdatePlayerId(std::string_view oldId, std::string_view newId);
  void UpdateWorldOwner(std::string_view playerId);
  PlayerList GetPlayers() const { return *_players; }
  void ClearPlayers() { _players = std::make_shared<PlayerList>(); }  // other copies keep theirs

  GameData Copy() const { return *this; }
  // What a guest may know: nothing is shared, and of all players only he is there.
  GameData CopyFor(std::string_view playerId) const;
  bool CheckIfLessThen(const GameData& other) const {  // the most recently played comes first
    return other.WorldData.LastTimePlayed < WorldData.LastTimePlayed;
  }

  static inline std::string LocalPlayerId;  // of the account at this device, once there is one

 private:
  std::shared_ptr<PlayerList> _players;
};

}  // namespace Qel::Quarvo
