// What shared games ask of the local player, and what takes over his view and his input for a while. Main thread.
#pragma once

#include "engine/scene/Ref.h"

namespace Qel::KitloCore {
struct DistributorData;
}

namespace Qel::Quarvo {

class ClientPlayerController;
class IControllable;
class IServiceLocator;
class NetworkPlayerProxy;

class PlayerSessionModes {
 public:
  PlayerSessionModes(IServiceLocator& container, ClientPlayerController& player)
      : _container(container), _player(player) {}

  // --- Mini-games
  bool Deceased() const { return _deceased; }  // there he waits, and nothing ends
  void SetDeceased(bool value);
  void PrepareForMultiplayerMiniGame();
  void EnterMinigameAfterDeathMode(bool activate);
  void InitializeDistributorUpgrade(const KitloCore::DistributorData& data);

  // --- Playing with others
  void PrepareForPeer2Peer();
  void RegisterNetworkPlayerProxy(NetworkPlayerProxy* proxy) { _networkProxy = proxy; }
  NetworkPlayerProxy* NetworkProxy() const { return _networkProxy; }

  // --- Others who are controlled instead of him
  void AttachBlueprintCamera(IControllable& controls, Engine::ObjectRef camera);
  void DetachBlueprintCamera();
  void PlayerSwitchedToQuadCopter();
  void QuadCopterSwitchedToPlayer();

 private:
  void SetIsSeenByOwnCamera(bool value);

  IServiceLocator& _container;
  ClientPlayerController& _player;
  NetworkPlayerProxy* _networkProxy = nullptr;
  bool _deceased = false;
};

}  // namespace Qel::Quarvo
