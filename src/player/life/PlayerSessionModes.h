// What mini-games and shared games change about the local player, and the cameras that replace his view and input for a
// while. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/MinigameTypes.h"

namespace Qel::KitloCore {
struct DistributorData;
}

namespace Qel::Quarvo {

class ClientPlayerController;
class IControllable;
class IServiceLocator;
class NetworkPlayerProxy;
enum class MinigameStatsState : int32_t;

class PlayerSessionModes {
 public:
  PlayerSessionModes(IServiceLocator& container, ClientPlayerController& player)
      : _container(container), _player(player) {}

  // --- Mini-games
  bool Deceased() const { return _deceased; }  // dead in a round, waiting to come back or to watch
  void SetDeceased(bool value);
  void PrepareForMultiplayerMiniGame();
  void EnterMinigameAfterDeathMode(bool activate);
  void InitializeDistributorUpgrade(const KitloCore::DistributorData& data);
  bool IsSpendingInRound() const { return _isSpendingInRound; }  // a round that uses items up, even in a creative world

  // --- Playing with others
  void PrepareForPeer2Peer();
  void RegisterNetworkPlayerProxy(NetworkPlayerProxy* proxy) { _networkProxy = proxy; }
  NetworkPlayerProxy* NetworkProxy() const { return _networkProxy; }

  // --- Cameras and quadcopters that are controlled instead of the player
  void AttachBlueprintCamera(IControllable& controls, Engine::ObjectRef camera);
  void DetachBlueprintCamera();
  void PlayerSwitchedToQuadCopter();
  void QuadCopterSwitchedToPlayer();

 private:
  void OnMinigameStateChanged(KitloCore::WorldState state);
  void ShowStats(MinigameStatsState state) const;
  void SetIsSeenByOwnCamera(bool value);

  IServiceLocator& _container;
  ClientPlayerController& _player;
  NetworkPlayerProxy* _networkProxy = nullptr;
  bool _deceased = false, _isSpendingInRound = false;
  Core::Subscriptions _round;
};

}  // namespace Qel::Quarvo
