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
  static constexpr int BowMinDamage = 1, BowMaxDamage = 9, BowCritDamage = 10, TridentMinDamage = 1,
                       TridentMaxDamage = 8, CrossbowDamage = 9;
  // s of twice the hold: the shortest that draws a weapon, and the one that loads a crossbow.
  static constexpr float BowHoldDuration = 0.25f, MaxCrossbowHoldDuration = 3.5f;
  static constexpr float CrossbowChargedHoldDuration = 1;  // s; who holds a loaded crossbow longer does not shoot

  // What a hit takes at least and at most, by how far the weapon was drawn.
  static int GetMinRangeWeaponDamage(KitloCore::WeaponType weapon);
  static int GetMaxRangeWeaponDamage(KitloCore::WeaponType weapon);

  PlayerShootingController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  bool CanShootFromBow() const;
  bool CanThrowTrident() const;
  bool CanShootFromCrossbow() const;
  bool CanThrow() const;
  bool IsCrossbowArmed() const;                     // he holds a loaded one
  bool IsRiptideActive(const Item& trident) const;  // it would carry him now
  float CoolDown() const;                           // s since he threw something
  bool IsAimingWithItem() const;                    // a loaded crossbow or something to throw, which flies at a tap
  bool TryShootOnDigBlock(float held);              // in every frame of a hold; true: it draws a weapon
  void ShootOnBuildBlock(float held, Engine::Vec3 direction);  // when the hold ends; shoots along `direction`
  bool TryToThrow();
  void StopShooting();

 private:
  struct Launch {  // where a shot starts, and where the player looks
    Engine::Vec3 Place{0}, Angle{0}, Direction{0};
    float Speed = 0;
    int Piercing = 0;
    bool CanDrop = true, CanBePicked = true;
    bool CarriesHim = false;
  };
  struct Shot;

  Launch Aim() const;
  bool IsRiptideCanBeActivated() const;  // only in rain or water
  void ShootFromWeapon(float charge, Engine::Vec3 damageDirection);
  std::shared_ptr<Shot> MakeShot(int damage, Engine::Vec3 damageDirection) const;
  void Send(const Item& item, const Launch& launch, std::shared_ptr<Shot> shot);
  void OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity, KitloCore::Vector3i block);

  // --- Crossbow: a long hold loads it, the next one shoots
  void HoldCrossbow(float held);
  void ChargeCrossbow();
  void ShootFromCrossbow(Engine::Vec3 damageDirection);
  bool ShootRocket(const Item& rocket, const Launch& launch, Engine::Vec3 side);  // false: the rocket cannot fly
  void ExchangeCrossbow(const std::shared_ptr<Item>& other);                      // replaces the held one

  IServiceLocator& _container;
  IClientPlayerController& _player;
  std::shared_ptr<Item> _drawn;                         // the drawn bow or trident; null: none
  std::weak_ptr<BaseProjectile> _fenwhistleProjectile;  // the flying trident that carries the player
  double _lastTimeShoted = -10;                         // s
  bool _shooted = false;                                // the current hold has already shot
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
