#include "helpers/game/LocalPlayer.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

IClientPlayerController* LocalPlayer(const IServiceLocator& container) {
  INetworkContainer* network = container.Network();
  return network ? dynamic_cast<IClientPlayerController*>(network->PlayerManager().GetLocalPlayer()) : nullptr;
}

}  // namespace Qel::Quarvo
