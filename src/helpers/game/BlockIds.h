// Rules on block ids that many folders share. Pure; any thread.
#pragma once

#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

constexpr bool IsWaterId(ItemId blockId) { return blockId == ItemId::Flowing_Water; }
constexpr bool IsLavaId(ItemId blockId) { return blockId == ItemId::Flowing_Lava; }

// The full block that a slope is cut from, with its decor; anything else stays as it is.
ItemId ConvertSlopeIdToDefaultId(ItemId itemId, uint8_t& decorId);

// How a lily pad lies: always the same at one place.
Direction GetLiliPadDirection(Vector3i worldPos);

}  // namespace Qel::Quarvo
