/*
 * Holds the arithmetic of the hold and the switch into the drawn state.
 */
#include "player/actions/PlayerRangedWeaponControllerBase.h"

#include "entities/movement/MovementController.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "player/actions/PlayerShootingController.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

float PlayerRangedWeaponControllerBase::GetNormalizedDurationForShooting(float held) {
  // A hold of 0.7 s comes as 1.4 and gives 1; below 0.4 the result is negative.
  return held - PlayerShootingController::BowHoldDuration - 0.15f;
}

// PlayerShootingController::StopShooting takes back all four settings.
void PlayerRangedWeaponControllerBase::ShowDrawn(float zoom) {
  _player.CanDriveBoatVehicle = false;
  _player.PlayerMob()->MovementController()->EnableShoot(true);
  _player.SetEnableCrosshair(true);
  _player.Camera()->OnBow(true, zoom);
}

}  // namespace Qel::Quarvo
