// The groups in which the creative inventory shows items.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// Gives each group a fixed number, running without gaps from None at 0 to EventItems at 62, with
// None as the default in ItemFields. The numbers are written out, so a new group can follow at the
// end without moving the others, while one put in between would shift those after it and change
// what a stored number means.
QEL_ENUM(ItemContainerType, int32_t, None = 0, Vegetables = 1, Meat = 2, Fish = 3, Swords = 4, Axes = 5, Pickaxes = 6,
         Shovels = 7, Hoes = 8, Helmets = 9, Chestplates = 10, Leggings = 11, Boots = 12, HorseArmor = 13,
         ElephantArmor = 14, Potions = 15, SplashPotions = 16, TippedArrows = 17, EnchantedBooks = 18, Plants = 19,
         Saplings = 20, Leaves = 21, FenceGates = 22, Fences = 23, Slabs = 24, Stairs = 25, GlassPanes = 26,
         Carpets = 27, Wood = 28, WoodPlanks = 29, Stones = 30, Sand = 31, Bricks = 32, Clay = 33, Ores = 34,
         Glass = 35, OreBlocks = 36, Concrete = 37, ConcretePowder = 38, Wool = 39, SlopeStone = 40, SlopeWood = 41,
         SlopeConcrete = 42, SlopeConcretePowder = 43, SlopeClay = 44, SlopeWoodenPlanks = 45, SlopeGlass = 46,
         SlopeWool = 47, SlopeSpecial = 48, SlopeSand = 49, SlopeBrick = 50, Seeds = 51, Dyes = 52, OreItems = 53,
         Rockets = 54, Rails = 55, Carts = 56, PressurePlates = 57, SpawnEgg = 58, GiftBox = 59, Bed = 60,
         Wooden_doors = 61, EventItems = 62)

}  // namespace Qel::Quarvo
