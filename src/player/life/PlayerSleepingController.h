// The local player lies down in a bed, falls asleep and gets up again. Whether he may, and when the night has passed,
// is up to the bed manager. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BedManager;
class IClientPlayerController;
class IServiceLocator;

class PlayerSleepingController {
 public:
  PlayerSleepingController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}
  ~PlayerSleepingController() { StopSleepCoroutine(); }

  bool InBed() const { return _inBed; }
  void SleepInBed(Vector3i bedPos);
  void CancelSleep();  // in the morning, or when the player gets up before
  void GetPlayerOutOfBed();
  void StopSleepCoroutine() { _fallingAsleep.Stop(); }  // it gets no darker

 private:
  BedManager* Beds() const;
  void OnSleepStart();
  Engine::Routine FallAsleep();

  IServiceLocator& _container;
  IClientPlayerController& _player;
  bool _inBed = false;
  float _playerBeforeBedRotation = 0, _cameraBeforeBedRotation = 0;  // degrees before the sleep: yaw, camera's pitch
  Engine::RunRef _fallingAsleep;
  Engine::Life _life;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
