// What bow, trident and crossbow have in common: they are drawn while the player holds. Main thread.
#pragma once

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class PlayerShootingController;

class PlayerRangedWeaponControllerBase {
 public:
  PlayerRangedWeaponControllerBase(IServiceLocator& container, IClientPlayerController& player,
                                   PlayerShootingController& shootingController)
      : _container(container), _player(player), _shootingController(shootingController) {}

  // The part of a hold that gives a shot its strength, in s. `held`: twice the time of the hold.
  static float GetNormalizedDurationForShooting(float held);

 protected:
  void ShowDrawn(float zoom);  // 0..1

  IServiceLocator& _container;
  IClientPlayerController& _player;
  PlayerShootingController& _shootingController;
};

}  // namespace Qel::Quarvo
