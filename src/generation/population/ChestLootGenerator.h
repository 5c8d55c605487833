// The loot in the chests that come with the land.
#pragma once

#include <vector>

#include "items/Item.h"
#include "kitlo/enums/LootTableList.h"

namespace Qel::Quarvo {

namespace ChestLootGenerator {

std::vector<ItemPtr> GetItems(LootTableList lootTableList);  // new stacks for one chest; never empty

}  // namespace ChestLootGenerator
}  // namespace Qel::Quarvo
