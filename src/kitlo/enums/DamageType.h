// Causes of damage and death.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// These numbers are not those of EntityId, even where the names agree: Zombie is 13 here and 1
// there, and a 13 cast to EntityId would be PolarBear. Go from one to the other by name or by an
// explicit table.
QEL_ENUM(DamageType, int32_t, None = 0, Mob = 1, Hunger = 2, Drowning = 3, Blast = 4, Cactus = 5, Natural = 6,
         Player = 7, Falling = 8, Fire = 9, Suffocation = 10, Lightning = 11, Lava = 12, Zombie = 13, Spider = 14,
         Skeleton = 15, Lion = 16, Scorpion = 17, PolarBear = 18, GrizzlyBear = 19, AfterBurning = 20,
         ServerPlayer = 21, AggressiveFish = 22, PlayerProjectile = 23, Mummy = 24, BlackSkeleton = 25, Mantis = 26,
         Anvil = 27, Magma = 28, Potion = 29, Wolf = 30, Ocelot = 31, IronGolem = 32, Witch = 33, Enderman = 34,
         Ghast = 35, Slime = 36, Fireball = 37, ZombieTrader = 38, Campfire = 39, EnderPearl = 40, RocketBlast = 41,
         CursedFrank = 42, Ghost = 43, PumpkinJack = 44, CookieAngry = 45, Creebez = 46, Poison = 47)

}  // namespace Qel::KitloCore
