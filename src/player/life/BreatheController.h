// Air: the player loses it while his head is in a liquid, and gets it back faster when he comes up. Without any he
// drowns; see PlayerStats. Main thread.
#pragma once

#include <cstdint>

#include "core/signals/Subscriptions.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

class BreatheController {
 public:
  static constexpr int OxygenTickCount = 15, OxygenDecrease = -1, OxygenIncrease = 3;

  BreatheController(IServiceLocator& container, IPlayerController& player);

  void BreathInWater();  // every frame

 private:
  void OnTimeShift(int64_t ticks);

  IServiceLocator& _container;
  IPlayerController& _player;
  int64_t _underwaterLostBreatheTick = -1;  // -1: the player breathes and has all his air
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
