// What is known of one world besides its blocks: the record of the world file.
// A copy has lists and maps of its own, and can be read by a worker while the game goes on; only the position markers
// stay shared.
#pragma once

#include <map>
#include <unordered_map>

#include "kitlo/enums/AccountTypes.h"
#include "kitlo/records/GeneratorData.h"
#include "kitlo/records/MinigameMap.h"
#include "shell/records/PortalData.h"
#include "shell/records/PositionMarker.h"
#include "shell/records/SharedInfo.h"

namespace Qel::Quarvo {

struct WeatherData {
  KitloCore::WeatherType WeatherType = KitloCore::WeatherType::WaitForEvent;
  int64_t TimeWhenStartWeatherEvent = 0, TimeWhenEndWeatherEvent = 0;                 // ticks
  KitloCore::WeatherType CreativeWeatherType = KitloCore::WeatherType::WaitForEvent;  // chosen by the player

  bool operator==(const WeatherData&) const = default;
};

struct WorldData {
  using MarkerList = std::vector<std::shared_ptr<PositionMarker>>;

  int32_t DataVersion = 0;
  int32_t BiomeMapVersion = 0;
  int32_t WorldId = 0;
  std::string WorldName;
  int64_t Time = 0;     // ticks
  int64_t DayTime = 0;  // ticks of the day
  KitloCore::GameType GameType = KitloCore::GameType::Survival;
  KitloCore::WorldType WorldType = KitloCore::WorldType::Endless;
  int64_t RandomSeed = 0;
  double Size = 0;  // of the files, as last measured
  bool IsNew = false;
  bool AlwaysDay = false;
  int64_t LastTimePlayed = 0;
  Quarvo::WeatherData WeatherData;
  Vector3i WorldSpawnPosition;
  std::vector<PortalData> Portals;
  bool WasCreative = false;
  KitloCore::LevelDifficulty LevelDifficulty = KitloCore::LevelDifficulty::Peaceful;
  KitloCore::WorldAccessLevel WorldAccessLevel = KitloCore::WorldAccessLevel::Public;
  ClientSharedWorldInfo SharedInfo;
  int64_t ChangedBlocksCount = 0;
  std::string IconDigest;
  KitloCore::MultiplayerType MultiplayerType = KitloCore::MultiplayerType::None;
  bool LoadWholeWorld = false;
  std::map<Team, Vector3i> TeamSpawnPoints;
  std::vector<DropPointData> DropPoints;
  std::map<Team, Vector3i> TeamSacredObjectPoints;
  std::vector<DistributorData> Distributors;
  std::vector<TraderData> Traders;
  std::unordered_map<Vector3i, ChestRarity> Chests;
  int64_t LastAnimalsSpawnPerion = 0;  // tick
  int32_t GeneratorVersion = 0;
  KitloCore::GeneratorData GeneratorData;
  std::map<int, MarkerList> Markers = {{0, {}}, {1, {}}};  // by dimension
};

}  // namespace Qel::Quarvo
