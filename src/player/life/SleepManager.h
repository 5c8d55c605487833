// Lets the night pass when everybody lies in bed: waits, then moves the clock to the morning. The waits are engine
// routines, which run on while the game's tick is paused, and end with the world. Main thread.
#pragma once

#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/frame/Hold.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/enums/PlayerTypes.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IPlayerController;
class IServiceLocator;

class SleepManager {
 public:
  static constexpr float CanGetUpTime = 2, SleepTime = 3;  // seconds

  explicit SleepManager(IServiceLocator& container);
  ~SleepManager();

  Engine::Event<> OnSleepStart;       // all players have fallen asleep
  Engine::Event<bool> OnSleepFinish;  // true: the night has passed; false: somebody got up

  void Sleep(IPlayerController& player);
  void CancelSleep(IPlayerController& player);
  void FinishSleep();
  bool IsPlayerSleeping(const std::string& playerId) const;

  static std::string GetTextForSleepFailReason(SleepingFail reason);  // in the player's language

 private:
  void CheckSleeping();
  Engine::Routine Night();
  void OnPlayerRemoved(INetworkPlayer& player);
  void Stop();

  IServiceLocator& _container;
  std::vector<IPlayerController*> _sleepers;
  Engine::RunRef _night;
  Engine::Hold _pause;  // of the game's tick
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
