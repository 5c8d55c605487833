// A creature that travels with the player's record.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kitlo/Guid.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"
#include "kitlo/records/PotionData.h"

namespace Qel::KitloCore {

// The end of a saved record that nobody in this build can read: whatever its kind adds. It is written back as it came,
// so that no creature loses anything.
struct UnreadEntityPart {
  uint8_t Version = 0;
  std::vector<uint8_t> Bytes;  // empty: there is none

  bool operator==(const UnreadEntityPart&) const = default;
};

struct EntityDataBuf {
  std::optional<std::vector<KitloCore::PotionData>> PotionData;
  int16_t AgeLove = 0;  // counts growing up and breeding
  EntityId Id = EntityId::NotSet;
  Vector3i Pos;
  float Rotation = 0;  // degrees
  float HealF = 0;     // health
  std::vector<int32_t> AdditionalData;
  std::string StrData;
  TerrainSpawnType SpawnType = TerrainSpawnType::None;
  KitloCore::Guid Guid;
  int64_t Timestamp = 0;
  int32_t PrefabVariant = 0;
  UnreadEntityPart Unread;
};

}  // namespace Qel::KitloCore
