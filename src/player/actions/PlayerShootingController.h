// The player shoots with bow, trident and crossbow, and throws snowballs, eggs and pearls. A weapon is drawn while the
// hold lasts and shoots when it ends; thrown things fly one after another as long as he holds. Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/math/Vector3i.h"
#include "player/actions/PlayerBowTridentController.h"
#include "player/actions/PlayerCrossbowController.h"

namespace Qel::Quarvo {

class Entity;

struct ShotLaunch {  // where a shot starts, and where the player looks
  Engine::Vec3 Place{0}, Angle{0}, Direction{0};
  float Speed = 0;  // blocks a second
  int Piercing = 0;
  bool CanDrop = true, CanBePicked = true;
  bool CarriesHim = false;
  bool IsHeard = true;  // of arrows that leave together, one is
};

class PlayerShootingController {
 public:
  static constexpr int BowMinDamage = PlayerBowTridentController::BowMinDamage,
                       BowMaxDamage = PlayerBowTridentController::BowMaxDamage, BowCritDamage = 10,
                       TridentMinDamage = 1, TridentMaxDamage = 8, CrossbowDamage = 9;
  static constexpr float BowHoldDuration = 0.25f;          // s; a weapon is drawn after half of that time
  static constexpr float CrossbowChargedHoldDuration = 1;  // s; who holds a loaded crossbow longer does not shoot

  // What a hit takes at least and at most, by how far the weapon was drawn.
  static int GetMinRangeWeaponDamage(KitloCore::WeaponType weapon);
  static int GetMaxRangeWeaponDamage(KitloCore::WeaponType weapon);

  PlayerShootingController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container),
        _player(player),
        _bowTrident(container, player, *this),
        _crossbow(container, player, *this) {}

  bool CanShootFromBow() const;
  bool CanThrowTrident() const;
  bool CanShootFromCrossbow() const;
  bool CanThrow() const;
  float CoolDown() const;               // s since he threw something
  bool IsAimingWithItem() const;        // a loaded crossbow or something to throw, which flies at a tap
  bool TryShootOnDigBlock(float held);  // in every frame of a hold; true: it draws a weapon
  void ShootOnBuildBlock(float held, Engine::Vec3 direction);  // when the hold ends; shoots along `direction`
  bool TryToThrow();
  void StopShooting();
  void PointerUp();  // the hold is over: the next one may shoot or load again

  // --- A shot of any weapon
  struct Shot;
  ShotLaunch Aim() const;
  std::shared_ptr<Shot> MakeShot(int damage, Engine::Vec3 damageDirection) const;
  std::shared_ptr<BaseProjectile> Send(const Item& item, const ShotLaunch& launch, std::shared_ptr<Shot> shot);

 private:
  void OnLanded(const Shot& shot, BaseProjectile& projectile, bool reached, Entity* entity, KitloCore::Vector3i block);

  IServiceLocator& _container;
  IClientPlayerController& _player;
  PlayerBowTridentController _bowTrident;
  PlayerCrossbowController _crossbow;
  double _lastTimeShoted = -10;  // s
  std::shared_ptr<Item> _lastThrown;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
