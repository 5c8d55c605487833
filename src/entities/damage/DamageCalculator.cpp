/*
 * Works out how much of a hit gets through, and whose hit it counts as. One formula for armour
 * serves both kinds of victim: for wearers of armour, toughness goes into it and enchantments
 * reduce its result, while for others the effects of the attacking player are added afterwards.
 * Nothing is stored here, and no health is changed; callers get a number or an answer.
 */
#include "entities/damage/DamageCalculator.h"

#include <algorithm>

#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/species/tame/Tameable.h"
#include "helpers/game/EntityKinds.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "player/stats/IArmor.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

float DamageCalculator::CalculateDamage(float value, int armor, int toughness) {
  const auto a = float(armor), t = float(toughness);
  // A hard hit lowers the armour that counts, but never below a fifth of its points. With 20
  // points and no toughness, a hit of 10 gives 20 - 5 = 15 and leaves 4; toughness 8 gives 17.5
  // and leaves 3. A hit of 40 without toughness falls back to 20 / 5 = 4 and leaves 33.6.
  const float reduction = std::min(20.0f, std::max(a / 5, a - value / (2 + t * 0.25f)));
  return std::max(0.0f, value * (1 - reduction / 25));
}

float DamageCalculator::CalculateEntityDamageWithArmor(const DamageableEntity& entity, float value, DamageType type) {
  const IArmor* armor = entity.Armor();
  if (!armor) return value;
  int toughness = 0;
  for (const auto& item : armor->ArmorItems()) {
    if (!item) continue;
    const ItemProperties& properties = item->ItemProperties;
    if (type == DamageType::Magma && properties.Enchantment.Contains(EnchantmentType::FrostWalker)) return 0;
    if (properties.Armor.ArmorType != ArmorType::None && properties.Armor.ItemMaterial == ItemMaterial::Dimond)
      toughness += 2;
  }
  const int factor = entity.Effects() ? entity.Effects()->GetEnchantmentProtectionFactor(type) : 0;
  // The protection factor works on what armour has left, 4 % a point: a factor of 10 lets 60 % of
  // that through.
  return CalculateDamage(value, entity.ArmorPoints(), toughness) * (1 - float(factor) / 25);
}

float DamageCalculator::CalculateDamageWithArmor(int armor, float value, DamageType, IPlayerController* attacker,
                                                 const Entity& entity) {
  float damage = CalculateDamage(value, armor, 0);
  const PlayerMob* body = attacker ? attacker->PlayerMob() : nullptr;
  if (!body) return damage;
  const IEffectManager& effects = *body->Effects();
  // Added after the armour was counted, so the victim's armour does not lessen these bonuses.
  damage += effects.PureDamage();
  using enum KitloCore::EntityId;
  const EntityId id = entity.Id();
  if (id == Zombie || id == ZombieTrader || id == Skeleton) damage += effects.UndeadDamage();
  if (id == Spider) damage += effects.ArthropodsDamage();
  // A ranged weapon in hand leaves out only the melee effects; the bonuses above still count.
  if (body->ItemInHand && IsRangedWeapons(body->ItemInHand->ItemId)) return damage;
  return std::max(0.0f, damage + effects.MeleeDamageBoost() - effects.MeleeDamageReducing());
}

bool DamageCalculator::IsPet(const Entity* who) {
  // A cast of null gives null, so `who` may be null and is then no pet.
  const auto* creature = dynamic_cast<const LivingCreature*>(who);
  const auto* pet = creature ? dynamic_cast<const ITameable*>(creature->Controller()) : nullptr;
  return pet && pet->HasOwner();
}

bool DamageCalculator::IsPlayersDoing(DamageType type, const Entity* who) {
  return type == DamageType::Blast || type == DamageType::Player ||
         (type == DamageType::RocketBlast && dynamic_cast<const PlayerMob*>(who)) || IsPet(who);
}

}  // namespace Qel::Quarvo
