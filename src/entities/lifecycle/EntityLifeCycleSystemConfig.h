// Which creatures come by themselves, where and how many: the tables of all editions, as the asset
// "EntityLifeCycleSystemConfig.dat" holds them. Plain records; any thread.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/enums/CloneId.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "native/BiomeId.h"

namespace Qel::Quarvo {

// The groups of creatures that come at different times and by different light.
QEL_ENUM(MobCategory, uint8_t, Passive = 0, Hostile = 1, Water = 2, Ambient = 3)

// The season that a creature belongs to.
QEL_ENUM(MobEventRequirement, uint8_t, None = 0, Halloween = 1, Christmas = 2)

struct EntityBiomeConfigDTO {
  BiomeId Id = BiomeId::Default;
  float SpawnWeight = 0;  // added to the weight that the kind has everywhere
  int32_t SpawnCap = 0;

  bool operator==(const EntityBiomeConfigDTO&) const = default;
};

struct EntityConfigDTO {
  EntityId Id = EntityId::NotSet;
  MobCategory Category = MobCategory::Passive;
  DimensionType Dimension = DimensionType::Upper;
  float SpawnWeight = 0;
  int32_t SpawnCap = 0, ChunkSpawnCap = 0;                // in the loaded world; in one column, 0: any number
  std::vector<EntityBiomeConfigDTO> BiomeSpecificConfig;  // it may come to these biomes in any category's turn
  bool IsPassiveAnimal = false;                           // on grass only
  bool IsAggressiveAnimal = false;                        // counts as a foe
  bool IsAggressiveAtNight = false;
  bool IsAllowedForSpawner = false;  // a spawner that is found in the land may hold it
  bool IsTrader = false;             // in villages only
  bool IsAllowedForSpawnInCaves = false;
  bool IsAllowed = false;
  bool IsAllowedForWorldPopulation = false;  // comes by itself
  bool IsFlying = false;
  bool IsAllowedInPeacefulDifficulty = false;
  bool IsFish = false;
  bool IsFearOfSun = false;
  MobEventRequirement EventRequirement = MobEventRequirement::None;

  bool operator==(const EntityConfigDTO&) const = default;
};

struct SpawnPackCommonConfigDTO {
  int32_t MinSpawnDistance = 0, MaxSpawnDistance = 0;  // blocks from the player; unseen foes beyond the latter go
  int32_t ChunksPercentToSpawn = 0;                    // of the loaded columns, in one pass
  int32_t FindRandomPointAttempts = 0, FindVerticalPointAttempts = 0;
  int32_t MiddlePointBorderOffset = 0, EntityPointBorderOffset = 0;  // blocks; the latter is not read

  bool operator==(const SpawnPackCommonConfigDTO&) const = default;
};

struct EntityLifeCycleSystemCloneConfigDTO {
  EntityId SoloEntity = EntityId::NotSet;  // set: the only kind that comes into the world
  int32_t TotalSpawnCap = 0, TotalPassiveAnimalsCap = 0, TotalHostileAnimalsCap = 0;
  SpawnPackCommonConfigDTO SpawnPackCommon;
  std::map<MobCategory, float> CategoriesSpawnTimeouts;  // ticks between two passes
  std::vector<EntityConfigDTO> Entities;

  bool operator==(const EntityLifeCycleSystemCloneConfigDTO&) const = default;
};

struct EntityLifeCycleSystemConfigDTO {
  static constexpr const char* ConfigRuntimeBinaryPath = "EntityLifeCycleSystemConfig.dat";
  // Where an editor's project keeps the file, and its text.
  static constexpr const char* ConfigEditorBinaryPath = "Assets/Resources/EntityLifeCycleSystemConfig.dat.bytes";
  static constexpr const char* ConfigEditorTextPath = "Assets/Editor/EntityLifeCycleSystemConfig.json";

  std::map<KitloCore::CloneId, EntityLifeCycleSystemCloneConfigDTO> CloneConfigs;

  bool operator==(const EntityLifeCycleSystemConfigDTO&) const = default;
};

namespace EntityLifeCycleBinaryConfigSerializer {
inline constexpr size_t FileSizeInBytes = 50000;  // at most

std::vector<uint8_t> Serialize(const EntityLifeCycleSystemConfigDTO& config);  // RecordError: it is too long
// RecordError: a file that breaks off, or names an edition, a category or a kind twice.
EntityLifeCycleSystemConfigDTO Deserialize(std::span<const uint8_t> file);
}  // namespace EntityLifeCycleBinaryConfigSerializer

}  // namespace Qel::Quarvo
