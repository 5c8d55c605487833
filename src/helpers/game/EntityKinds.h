// Small rules on kinds of entities, items and damage. Pure but for the random professions; any thread.
#pragma once

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

constexpr bool IsSpectator(EntityId id) { return id == EntityId::SpectatorBoy || id == EntityId::SpectatorGirl; }
constexpr bool IsChildEntity(EntityId id) {
  return id == EntityId::TraderBaby || id == EntityId::ZombieBaby || id == EntityId::ZombieTraderBaby;
}
constexpr bool IsTrader(EntityId id) {  // a villager with a profession, or without one
  return (id >= EntityId::Farmer && id <= EntityId::Leatherworker) || id == EntityId::Trader;
}
EntityId GetChildFromAdultID(EntityId adult);  // what has no child of its own stays as it is
EntityId GetAdultFromChildID(EntityId child);  // a young villager takes up some profession
EntityId GetRandomTrader();                    // nobody becomes a cartographer

constexpr bool IsCart(EntityId id) {
  return id == EntityId::Cart || (id >= EntityId::CartChest && id <= EntityId::CartTNT);
}
constexpr bool IsCart(ItemId id) {
  return id == ItemId::Minecart || id == ItemId::CartChest || id == ItemId::CartTNT || id == ItemId::CartHopper;
}
EntityId CartItemIdToEntityId(ItemId itemId);  // NotSet for what is no cart

// Whether damage of that type also hurts in the moment after another hit.
bool DamageDespiteImmunity(DamageType damageType);

constexpr bool IsRangedWeapons(ItemId itemId) { return itemId == ItemId::Bow || itemId == ItemId::Crossbow; }
constexpr bool IsProjectile(ItemId itemId) { return itemId == ItemId::Snowball || itemId == ItemId::Egg; }  // thrown

namespace CrossbowHelper {
constexpr uint8_t GetDecorId(ItemId projectile) {  // of the crossbow that is loaded with it
  return projectile == ItemId::Arrow ? 1 : projectile == ItemId::Rocket ? 2 : 0;
}
}  // namespace CrossbowHelper

}  // namespace Qel::Quarvo
