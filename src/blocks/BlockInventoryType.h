// The tabs of the inventory.
#pragma once

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

QEL_ENUM(BlockInventoryType, int32_t, None = 0, BuildingBlock = 1, NormalItem = 2, Tool = 3, DecorativeBlock = 4,
         Furniture = 5, SharedFurniture = 6, Food = 7, Equipment = 8, Decoration = 9, Blocks = 10, Other = 11,
         Mechanisms = 12)

}  // namespace Qel::Quarvo
