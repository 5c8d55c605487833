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
  void ReanimateFlying();  // switches between flying and a lock that forbids it
  void SetIsFlyingDisabled(bool value) { _isFlyingDisabled = value; }
  void VehicleChanged();
  void SyncFaceDirectionOfPlayerMobAndCamera(IClientPlayerController::SyncDirType type);
  void UpdateRotationIndex(bool update);  // `update`: after a turn, the land in view is built first

 private:
  void ReportVehicle(IVehicle& vehicle) const;

  IServiceLocator& _container;
  IClientPlayerController& _player;
  bool _isFlyingDisabled = false;
  int _rotationIndex = 0;
  int _flyStarts = 0;
};

}  // namespace Qel::Quarvo
