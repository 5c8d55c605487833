// Rules on block ids that many folders share. Pure; any thread.
#pragma once

#include <span>
#include <vector>

#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"
#include "native/BiomeId.h"

namespace Qel::Quarvo {

constexpr bool IsWaterId(ItemId blockId) { return blockId == ItemId::Flowing_Water; }
constexpr bool IsLavaId(ItemId blockId) { return blockId == ItemId::Flowing_Lava; }

// The full block that a slope is cut from, with its decor; anything else stays as it is.
ItemId ConvertSlopeIdToDefaultId(ItemId itemId, uint8_t& decorId);

inline std::vector<BiomeId> ToBiomeIdArray(std::span<const uint8_t> arr) {
  std::vector<BiomeId> biomes;
  for (uint8_t id : arr) biomes.push_back(BiomeId(id));
  return biomes;
}

// How a lily pad lies: always the same at one place.
Direction GetLiliPadDirection(Vector3i worldPos);

}  // namespace Qel::Quarvo
