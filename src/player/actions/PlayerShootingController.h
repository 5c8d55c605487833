// The player shoots with bow, trident and crossbow, and throws snowballs, eggs and pearls. A weapon is drawn while the
// hold lasts and shoots when it ends; thrown things fly one after another as long as he holds. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/math/Vector3i.h"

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
  bool CanShootFromCrossbow() const;
  bool CanThrow() const;
  bool IsAimingWithItem() const;  // it flies at a touch: a loaded crossbow, or something to throw
  bool TryShootOnDigBlock(float held);                         // in every frame of a hold: is it one?
  void ShootOnBuildBlock(float held, Engine::Vec3 direction);  // its end; along the touch
  bool TryToThrow();
  void StopShooting();

 private:
  struct Launch {  // from where, and how he looks
    Engine::Vec3 Place{0}, Angle{0}, Direction{0};
    float Speed = 0;
    int Piercing = 0;
    bool CanDrop = true, CanBePicked = true;
    bool CarriesHim = false;
  };
  struct Shot;

  Launch Aim() const;
  bool IsRiptideCanBeActivated() const;  // in rain and water
  void ShootFromWeapon(float charge, Engine::Vec3 damageDirection);
  std::shared_ptr<Shot> MakeShot(int damage, Engine::Vec3 damageDirection) const;
  void Send(const Item& item, const Launch& launch, std::shared_ptr<Shot> shot);
  void OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity, KitloCore::Vector3i block);

  // --- Crossbow: a long hold loads it, the next one shoots
  void HoldCrossbow(float held);
  void ChargeCrossbow();
  void ShootFromCrossbow(Engine::Vec3 damageDirection);
  bool ShootRocket(const Item& rocket, const Launch& launch, Engine::Vec3 side);  // false: it cannot fly
  void ExchangeCrossbow(const std::shared_ptr<Item>& other);                      // for the held one, in its slots

  IServiceLocator& _container;
  IClientPlayerController& _player;
  std::shared_ptr<Item> _drawn;                         // null: none is
  std::weak_ptr<BaseProjectile> _fenwhistleProjectile;  // that carries him
  double _lastTimeShoted = -10;                         // s
  bool _shooted = false;                                // by this hold
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
