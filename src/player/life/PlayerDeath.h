// The local player dies and comes back: what death takes from him, the last look round, and the screen that asks whether
// he goes on. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

class PlayerDeath {
 public:
  PlayerDeath(IServiceLocator& container, ClientPlayerController& player) : _container(container), _player(player) {}

  void Follow();  // listens to the player's death
  void OnDeath(KitloCore::DamageType cause);
  void Resurrect();  // at his bed, or where he first came into the world

 private:
  void DropExperience();
  void ShowScreen(KitloCore::DamageType cause);
  void LeaveWorld();
  void ResetStats();

  IServiceLocator& _container;
  ClientPlayerController& _player;
  Core::Subscriptions _subscriptions;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
