// The player draws a bow or a trident while he holds, and shoots when he lets go. A trident with Riptide carries him
// along, in rain or water. Main thread.
#pragma once

#include <memory>

#include "player/actions/PlayerRangedWeaponControllerBase.h"

namespace Qel::Quarvo {

class BaseProjectile;
class Item;

class PlayerBowTridentController final : public PlayerRangedWeaponControllerBase {
 public:
  static constexpr int BowMinDamage = 1, BowMaxDamage = 9;

  using PlayerRangedWeaponControllerBase::PlayerRangedWeaponControllerBase;

  void ShootOnDigBlock(float held);                            // in every frame of a hold
  void ShootOnBuildBlock(float held, Engine::Vec3 direction);  // when the hold ends

  static bool IsRiptide(const Item& trident);
  bool IsRiptideActive(const Item& trident) const { return IsRiptide(trident) && IsRiptideCanBeActivated(); }

 private:
  bool IsRainy() const;
  bool IsRiptideCanBeActivated() const;
  void ShootFromWeapon(float charge, Engine::Vec3 damageDirection);

  std::shared_ptr<Item> _drawn;                         // null: none
  std::weak_ptr<BaseProjectile> _fenwhistleProjectile;  // the flying trident that carries the player
};

}  // namespace Qel::Quarvo
