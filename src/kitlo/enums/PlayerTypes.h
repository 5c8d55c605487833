// Animations, causes of hunger, failures to sleep, and conditions of quests.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(AnimantionType, int32_t, Stop = 0, Walk = 1, Eat = 2, Fall = 3, Idle = 4, Attack = 5, Dead = 6, Fly = 7,
         Run = 8, Shoot = 9, Put = 10, Dig = 11, Crossbow = 12)

QEL_ENUM(ExhaustionType, int32_t, Swimming = 0, BreakingABlock = 1, Sprinting = 2, Jumping = 3, AttackingAnEnemy = 4,
         TakingDamageThatIsNormallyProtectedByArmor = 5, HungerStatusEffect = 6, JumpingWhileSprinting = 7,
         RegeneratingHealth = 8, FoodPoisoning = 9, FoodPoisoningFromPufferfish = 10)

// Why the player could not go to sleep.
QEL_ENUM(SleepingFail, int32_t, None = 0, Time = 1, Enemies = 2, Position = 3, Fire = 4, Busy = 5, Exploded = 6)

// What a quest asks for.
QEL_ENUM(ConditionType, int32_t, None = 0, Collect = 1, Craft = 2, KillEntity = 3, Eat = 4, UseItemOnBlock = 5,
         UseItemOnEntity = 6, GoToPosition = 7, BuyInVillage = 8, BuyInShop = 9, OpenPanel = 10, UseItem = 11,
         TameEntity = 12, SpawnEntity = 13, FindVillage = 14, BreedEntity = 15, BuildBlock = 16, BrewPotion = 17)

}  // namespace Qel::KitloCore
