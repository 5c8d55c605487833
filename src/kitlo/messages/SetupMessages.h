// The set-up of mini-game maps and rooms, and what happens to distributors and eggs.
#pragma once

#include <map>
#include <unordered_map>

#include "kitlo/enums/WorldTypes.h"
#include "kitlo/messages/Message.h"
#include "kitlo/messages/MinigameRecords.h"
#include "kitlo/records/MinigameMap.h"

namespace Qel::KitloCore {

struct InitSnowballFightMessage : MessageOf<InitSnowballFightMessage> {
  static constexpr auto TYPE = MessageType::InitSnowballFight;

  std::vector<DropPointData> DropPoints;
  // A team has at most one point, and the map writes them in the order of the teams.
  std::map<Team, Vector3i> TeamSpawnPoints;
  uint8_t ReconnectTimeoutInSec = 0;
  uint8_t RoomSize = 0;  // players
  // This and the two fields above are sent from version 4 on; from an older sender they stay 0.
  uint8_t TeamsCount = 0;
};

struct InitEggWarsMessage : MessageOf<InitEggWarsMessage> {  // also for bed wars
  static constexpr auto TYPE = MessageType::InitEggWars;

  std::vector<DistributorData> Distributors;
  std::map<Team, Vector3i> Eggs;  // what each team defends
  std::vector<MinigameShopItem> Goods;
  std::map<Team, Vector3i> TeamSpawnPoints;
  uint8_t ResurectTimeout = 0;
  // Sent from version 3 on, so None can also mean an older sender.
  KitloCore::MultiplayerType MultiplayerType = KitloCore::MultiplayerType::None;
  uint8_t ReconnectTimeoutInSec = 0, RoomSize = 0, TeamsCount = 0;
};

struct InitSpectatorMessage : MessageOf<InitSpectatorMessage> {
  static constexpr auto TYPE = MessageType::InitSpectator;

  uint8_t ReconnectTimeoutInSec = 0, RoomSize = 0, TeamsCount = 0;
  // Stays at its default when the message was read at version 4.
  Vector3i SpawnPos;
};

struct InitSkyWarsMessage : MessageOf<InitSkyWarsMessage> {
  static constexpr auto TYPE = MessageType::InitSkyWars;

  std::map<Team, Vector3i> TeamSpawnPoints;
  // Has one rarity for each position. The order on the wire is that of the hash table, so nothing
  // may depend on it.
  std::unordered_map<Vector3i, ChestRarity> Chests;
  uint8_t ResurectTimeout = 0;
  KitloCore::MultiplayerType MultiplayerType = KitloCore::MultiplayerType::None;
  uint8_t ReconnectTimeoutInSec = 0, RoomSize = 0, TeamsCount = 0;
};

// Position tells which distributor is meant, because its Id is not sent. Fields of Distributor
// that Body does not list carry nothing for the receiver.
struct UpgradeDistributorMessage : MessageOf<UpgradeDistributorMessage> {
  static constexpr auto TYPE = MessageType::UpgradeDistributor;

  int64_t UserId = 0;
  DistributorData Distributor;  // place, tier and rates only
};

struct BrokenEggMessage : MessageOf<BrokenEggMessage> {
  static constexpr auto TYPE = MessageType::BrokenEgg;

  // The team that broke the egg is sent first, then the one that lost it.
  Team KillingTeam = Team::None, LosingTeam = Team::None;
};

}  // namespace Qel::KitloCore
