/*
 * Ties the local player to the proxy that Peer2PeerManager::Enter made for his id, then has his
 * body created; failure shows only as an exception, since the result is null on success, too.
 */
#include "network/session/MakeGuestProxy.h"

#include "core/DebugQel.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

std::shared_ptr<void> MakeGuestProxy(IServiceLocator& container) {
  if (!container.GameData()->IsPeer2PeerClient) return nullptr;
  Peer2PeerManager& manager = *container.Network()->Peer2PeerManager();
  NetworkPlayerProxy* proxy = manager.GetPlayer(manager.UserId());
  // Peer2PeerManager::Stop removes the proxies, and the link can end by itself, both while the
  // world is loading.
  if (!proxy || !manager.Network().IsRunning()) {
    Core::DebugQel::LogWarning("Unexpected proxy is null!");
    throw GuestHasNoProxy();
  }
  proxy->SetPlayer(manager.LocalPlayer());
  if (!manager.CreateEntity(false)) {
    Core::DebugQel::LogError("Could not create proxy player!");
    throw GuestHasNoProxy();
  }
  return nullptr;
}

}  // namespace Qel::Quarvo
