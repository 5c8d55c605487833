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
// The damage to somebody who wears pieces of armour.
float CalculateEntityDamageWithArmor(const DamageableEntity& entity, float value, KitloCore::DamageType type);
// The damage to a creature or thing with so many points of armour; `attacker`: the player who hit it, or null.
float CalculateDamageWithArmor(int armor, float value, KitloCore::DamageType type, IPlayerController* attacker,
                               const Entity& entity);

bool IsPet(const Entity* who);  // a creature with an owner
// Whether a hit counts as a player's: his own, those of his pets, and every blast.
bool IsPlayersDoing(KitloCore::DamageType type, const Entity* who);

}  // namespace DamageCalculator
}  // namespace Qel::Quarvo
