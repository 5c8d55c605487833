/*
 * Reaches the players through the network container, which may be null and is therefore tested
 * before use. Missing players or bodies come out as null, or are left out of the list.
 */
#include "helpers/game/LocalPlayer.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

IClientPlayerController* LocalPlayer(const IServiceLocator& container) {
  INetworkContainer* network = container.Network();
  // A dynamic_cast of null gives null, so an absent player needs no test of its own.
  return network ? dynamic_cast<IClientPlayerController*>(network->PlayerManager().GetLocalPlayer()) : nullptr;
}

PlayerMob* LocalBody(const IServiceLocator& container) {
  INetworkContainer* network = container.Network();
  IPlayerController* player = network ? network->PlayerManager().GetLocalPlayer() : nullptr;
  return player ? player->PlayerMob() : nullptr;
}

std::vector<PlayerMob*> PlayerBodies(const IServiceLocator& container) {
  std::vector<PlayerMob*> bodies;
  INetworkContainer* network = container.Network();
  if (!network) return bodies;
  for (INetworkPlayer* other : network->PlayerManager().GetPlayers()) {
    // Null for an empty entry as well as for a player of another kind; both are skipped.
    auto* player = dynamic_cast<IPlayerController*>(other);
    if (PlayerMob* body = player ? player->PlayerMob() : nullptr) bodies.push_back(body);
  }
  return bodies;
}

}  // namespace Qel::Quarvo
