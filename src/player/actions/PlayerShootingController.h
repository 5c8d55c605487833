// The player shoots with bow and trident, and throws snowballs, eggs and pearls. A weapon is drawn while the hold lasts
// and shoots when it ends; thrown things fly one after another as long as he holds. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

class BaseProjectile;
class Entity;
class IClientPlayerController;
class IServiceLocator;
class Item;

class PlayerShootingController {
 public:
  static constexpr int BowMinDamage = 1, BowMaxDamage = 9, BowCritDamage = 10, TridentMaxDamage = 8;

  PlayerShootingController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  bool CanShootFromBow() const;
  bool CanThrowTrident() const;
  bool CanThrow() const;
  bool TryShootOnDigBlock(float held);                         // in every frame of a hold: is it one?
  void ShootOnBuildBlock(float held, Engine::Vec3 direction);  // its end; along the touch
  bool TryToThrow();
  void StopShooting();

 private:
  struct Launch {  // from where, and how he looks
    Engine::Vec3 Place{0}, Angle{0}, Direction{0};
  };
  struct Shot;

  Launch Aim() const;
  void ShootFromWeapon(float charge, Engine::Vec3 damageDirection);
  void Send(const Item& item, const Launch& launch, float speed, std::shared_ptr<Shot> shot, bool canBePicked);
  void OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity, KitloCore::Vector3i block);

  IServiceLocator& _container;
  IClientPlayerController& _player;
  std::shared_ptr<Item> _drawn;  // null: none is
  double _lastTimeShoted = -10;  // s
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
