// What the chests and spawners that come with the land are filled from. The numbers are passed on by the terrain.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// Chests in places without a table of their own have the loot of villages.
QEL_ENUM(LootTableList, int32_t, None = 0, Nether = 1, Igloo = 2, DesertPyramid = 3, JunglePyramid = 4, Mineshaft = 5,
         Village = 6, Dungeons = 7, WoodlandMansion = 8, Stronghold = 9, SwampHut = 10)

QEL_ENUM(SpawnTableList, int32_t, None = 0, Nether = 1, DesertPyramid = 2, JunglePyramid = 3, Mineshaft = 4,
         Dungeons = 5, WoodlandMansion = 6, Stronghold = 7)

}  // namespace Qel::KitloCore
