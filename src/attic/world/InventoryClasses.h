// An older order of the inventory, without food and equipment. The game shows what stands in items/catalogue.
#pragma once

#include "blocks/BlockInventoryType.h"

namespace Qel::Quarvo::BlockSet {

// The class that a block or item is in: None to DecorativeBlock. std::out_of_range for ids that are in no class.
BlockInventoryType GetBlockInventoryType(ItemId itemId);

}  // namespace Qel::Quarvo::BlockSet
