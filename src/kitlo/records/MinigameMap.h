// What a mini-game map has besides its blocks.
#pragma once

#include <vector>

#include "kitlo/Guid.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {

struct TraderData {
  EntityId Id = EntityId::NotSet;
  KitloCore::Team Team = KitloCore::Team::None;
  Vector3i Position;
};

struct DropPointData {
  KitloCore::Team Team = KitloCore::Team::None;
  Vector3i DropPosition;

  bool operator==(const DropPointData&) const = default;
};

struct DistributorData {  // hands out an item again and again
  static constexpr int SerializationSize = 36;

  EntityId Id = EntityId::NotSet;
  uint8_t Tier = 0, MaxTier = 0;
  Vector3i Position;
  ItemId Item = ItemId::Air;
  uint8_t DecorId = 0;
  Vector3i DropPosition;
  uint8_t StackCount = 0, DropInterval = 0, UpgradeCost = 0;
  uint8_t MaxDropCount = 0, MaxStackCount = 0;
  std::vector<Guid> Drop;  // ids of the items that lie there

  bool operator==(const DistributorData&) const = default;
};

}  // namespace Qel::KitloCore
