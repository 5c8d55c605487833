// The player loads a crossbow by a long hold; the next press shoots. Whether it is loaded, and with what, is kept in
// the crossbow itself (CrossbowHelper). Main thread.
#pragma once

#include <memory>

#include "player/actions/PlayerRangedWeaponControllerBase.h"

namespace Qel::Quarvo {

class Item;
struct ShotLaunch;

class PlayerCrossbowController final : public PlayerRangedWeaponControllerBase {
 public:
  static constexpr float MaxCrossbowHoldDuration = 3.5f;  // s; half of it loads one without Quick Charge

  using PlayerRangedWeaponControllerBase::PlayerRangedWeaponControllerBase;

  bool IsCrossbowArmed() const;                                // he holds a loaded one
  void ShootOnDigBlock(float held);                            // in every frame of a hold
  void ShootOnBuildBlock(float held, Engine::Vec3 direction);  // when the hold ends
  void PointerUp() { _shooted = false; }                       // also when a screen ends the hold

 private:
  float GetMaxCrossbowHoldDuration() const;  // of the held one
  void ChargeCrossbow();
  void ShootFromWeapon(Engine::Vec3 damageDirection);
  bool ShootRocket(const Item& rocket, const ShotLaunch& launch, Engine::Vec3 side);  // false: it cannot fly
  void ExchangeCrossbow(const std::shared_ptr<Item>& other);                          // replaces the held one

  bool _shooted = false;  // the current hold has already shot
};

}  // namespace Qel::Quarvo
