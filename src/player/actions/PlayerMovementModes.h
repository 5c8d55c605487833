// Walking, running, sneaking, flying and riding, with the rules by which the player changes between them. Main thread.
#pragma once

#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

class IVehicle;

class PlayerMovementModes {
 public:
  PlayerMovementModes(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  void EnableFly(bool enable);
  void EnableRun(bool enable);
  void EnableSneaking(bool enable);
  void ReanimateFlying();  // locks flying, or allows it and begins
  void SetIsFlyingDisabled(bool value) { _isFlyingDisabled = value; }
  void VehicleChanged();
  void SyncFaceDirectionOfPlayerMobAndCamera(IClientPlayerController::SyncDirType type);
  void UpdateRotationIndex(bool update);  // `update`: what he looks at now comes first

 private:
  void ReportVehicle(IVehicle& vehicle) const;

  IServiceLocator& _container;
  IClientPlayerController& _player;
  bool _isFlyingDisabled = false;
  int _rotationIndex = 0;
  int _flyStarts = 0;
};

}  // namespace Qel::Quarvo
