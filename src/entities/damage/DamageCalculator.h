// What is left of a hit behind armour, and what enchantments and potions of the attacker add. Pure; main thread, since
// they read living things.
#pragma once

#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo {

class DamageableEntity;
class Entity;
class IPlayerController;

namespace DamageCalculator {

// Each point of armour saves 4 %, up to 80 %; hard hits pierce it, toughness holds them back.
float CalculateDamage(float value, int armor, int toughness);
// To somebody who wears pieces of armour.
float CalculateEntityDamageWithArmor(const DamageableEntity& entity, float value, KitloCore::DamageType type);
// To a creature or thing; `attacker`: the player who hit it, or null.
float CalculateDamageWithArmor(int armor, float value, KitloCore::DamageType type, IPlayerController* attacker,
                               const Entity& entity);

}  // namespace DamageCalculator
}  // namespace Qel::Quarvo
