// What lies in the chests that come with the land.
#pragma once

#include <vector>

#include "items/Item.h"

namespace Qel::Quarvo {

// The terrain tells the table of each chest it places. Those without one of their own have the loot of villages.
QEL_ENUM(LootTableList, int32_t, None = 0, Nether = 1, Igloo = 2, DesertPyramid = 3, JunglePyramid = 4, Mineshaft = 5,
         Village = 6, Dungeons = 7, WoodlandMansion = 8, Stronghold = 9, SwampHut = 10)

namespace ChestLootGenerator {

std::vector<ItemPtr> GetItems(LootTableList lootTableList);  // new stacks for one chest; never empty

}  // namespace ChestLootGenerator
}  // namespace Qel::Quarvo
