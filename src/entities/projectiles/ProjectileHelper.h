// Turns an item into the thing that flies, and lands the shots that are not the local player's own. Main thread.
#pragma once

#include "entities/projectiles/BaseProjectile.h"
#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo::ProjectileHelper {

// Null for an item that is no projectile. `fenwhistle`: the trident carries its thrower.
std::shared_ptr<BaseProjectile> GetProjectile(const Item& item, DimensionType dimension, Engine::Vec3 position,
                                              IServiceLocator& container, bool fenwhistle = false);

struct Shot {            // of a creature or a dispenser
  ItemPtr Item, Weapon;  // what flies, and what it was shot with, or null
  KitloCore::DamageType DamageType = DamageType::None;
  IPlayerController* Who = nullptr;  // the player it counts for, or null
  KitloCore::DimensionType Dimension = DimensionType::Upper;
  Engine::Vec3 Position{0}, Angle{0};  // see BaseProjectile::Shoot
  Engine::Vec3 ShootDirection{0}, DamageDirection{0};
  float Speed = 0;
  int Damage = 0;
  bool IsBobber = false;
  Entity *Exclude1 = nullptr, *Exclude2 = nullptr;
  bool FirstBlocks = false;
};
void ShootProjectile(const Shot& shot, IServiceLocator& container);  // ignores items that do not fly

// What a landing does besides: damage, the potion it carries, fire for TNT and campfires, a painting comes down, and a
// player's shot frees whoever is tied to a fence. `entity`: whom it hit, or null. True: it has struck something down,
// and an arrow ends with that.
bool OnFlyFinish(bool reachDestination, const Item* weapon, BaseProjectile& projectile,
                 KitloCore::DamageType damageType, IPlayerController* who, Entity* entity, float damage,
                 Engine::Vec3 impactDirection, Vector3i blockWorldPos, IServiceLocator& container);

}  // namespace Qel::Quarvo::ProjectileHelper
