/*
 * Pairs adults with their children, cart items with cart entities, and picks out the damage types
 * that ignore immunity. The way from adult to child and back is not exact for traders: the child
 * keeps no profession, so growing up draws a new one through GetRandomTrader.
 */
#include "helpers/game/EntityKinds.h"

#include "core/RandomManager.h"

namespace Qel::Quarvo {

EntityId GetChildFromAdultID(EntityId adult) {
  if (IsTrader(adult)) return EntityId::TraderBaby;
  if (adult == EntityId::Zombie) return EntityId::ZombieBaby;
  return adult == EntityId::ZombieTrader ? EntityId::ZombieTraderBaby : adult;
}

EntityId GetAdultFromChildID(EntityId child) {
  if (child == EntityId::TraderBaby) return GetRandomTrader();
  if (child == EntityId::ZombieBaby) return EntityId::Zombie;
  return child == EntityId::ZombieTraderBaby ? EntityId::ZombieTrader : child;
}

// Draws again on Cartographer instead of replacing it by a fixed id, which would make that one
// more frequent. Needs the professions to lie without gaps between Farmer and Leatherworker.
EntityId GetRandomTrader() {
  constexpr int FIRST = static_cast<int>(EntityId::Farmer), LAST = static_cast<int>(EntityId::Leatherworker);
  for (;;)
    if (auto id = static_cast<EntityId>(Core::RandomManager::Next(FIRST, LAST + 1)); id != EntityId::Cartographer)
      return id;
}

EntityId CartItemIdToEntityId(ItemId itemId) {
  switch (itemId) {
    case ItemId::Minecart:
      return EntityId::Cart;
    case ItemId::CartChest:
      return EntityId::CartChest;
    case ItemId::CartTNT:
      return EntityId::CartTNT;
    case ItemId::CartHopper:
      return EntityId::CartHopper;
    default:
      return EntityId::NotSet;
  }
}

bool DamageDespiteImmunity(DamageType damageType) {
  switch (damageType) {
    case DamageType::None:
    case DamageType::Blast:
    case DamageType::Falling:
    case DamageType::Lightning:
    case DamageType::Lava:
    case DamageType::Anvil:
    case DamageType::RocketBlast:
      return true;
    default:
      return false;
  }
}

}  // namespace Qel::Quarvo
