// Classes, materials and colours of items.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(ToolType, int32_t, None = 0, Axe = 1, Hoe = 2, Shears = 3, Pickaxe = 4, Shovel = 5, Bucket = 6,
         FlintAndSteel = 7, FishingRod = 8, Lead = 9, Hammer = 10, Trowel = 11, CarrotOnStick = 12)

// InHand and Shield are the held slots.
QEL_ENUM(ArmorType, uint8_t, None = 0, Helmet = 1, Chestplate = 2, Leggings = 3, Boots = 4, InHand = 5, Shield = 6)

QEL_ENUM(WeaponType, int32_t, None = 0, Sword = 1, Bow = 2, Trident = 3, Crossbow = 4)

QEL_ENUM(ItemMaterial, int32_t, None = 0, Wooden = 1, Stone = 2, Iron = 3, Dimond = 4, Golden = 5, Leather = 6, Bow = 7,
         Hammer = 8, Trowel = 9, Trident = 10, Crossbow = 11)

// The half of the block that a slab fills.
QEL_ENUM(SlabType, int32_t, None = 0, Up = 1, Down = 2)

QEL_ENUM(ColorId, int16_t, None = -1, White = 0, Orange = 1, Magenta = 2, LightBlue = 3, Yellow = 4, Lime = 5, Pink = 6,
         Gray = 7, LightGray = 8, Cyan = 9, Purple = 10, Blue = 11, Brown = 12, Green = 13, Red = 14, Black = 15)

// No potion is None, not 0.
QEL_ENUM(PotionType, int32_t, None = 100, WaterBottle = 0, Akward = 1, Thick = 2, Mundane = 3, Uncraftable = 4,
         Regeneration = 5, Swiftness = 6, FireResistance = 7, Poison = 8, Healing = 9, NightVision = 10, Weakness = 11,
         Strength = 12, Slowness = 13, Leaping = 14, Harming = 15, WaterBreathing = 16, Invisibility = 17, Luck = 18,
         Decay = 19, Experience = 20, Haste = 21, Hunger = 1024, Absorption = 1025)

}  // namespace Qel::KitloCore
