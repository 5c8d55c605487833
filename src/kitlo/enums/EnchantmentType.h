// Enchantments.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// One byte wide: 37 to 255 are free for new members, and a larger number does not compile. A cast
// from a wider integer keeps only the low eight bits, so 257 would turn into Protection.
QEL_ENUM(EnchantmentType, uint8_t, None = 0, Protection = 1, FireProtection = 2, FeatherFalling = 3,
         BlastProtection = 4, ProjectileProtection = 5, Respiration = 6, AquaAffinity = 7, Thorns = 8, DepthStrider = 9,
         FrostWalker = 10, BindingCurse = 11, Sharpness = 12, Smite = 13, BaneOfArthropods = 14, Knockback = 15,
         FireAspect = 16, Looting = 17, Efficiency = 18, SilkTouch = 19, Unbreaking = 20, Fortune = 21, Power = 22,
         Punch = 23, Flame = 24, Infinity = 25, LuckOfTheSea = 26, Lure = 27, Mending = 28, VanishingCurse = 29,
         Loyalty = 30, Impaler = 31, Riptide = 32, Channeling = 33, QuickCharge = 34, Multishot = 35, Piercing = 36)

}  // namespace Qel::KitloCore
