#pragma once

#include <vector>

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class PlayerMob;

// The player on this device; null while there is nobody, as outside a world. Main thread.
IClientPlayerController* LocalPlayer(const IServiceLocator& container);
PlayerMob* LocalBody(const IServiceLocator& container);

// The bodies of all players, the local one's too. A copy: a hit may end one of them.
std::vector<PlayerMob*> PlayerBodies(const IServiceLocator& container);

}  // namespace Qel::Quarvo
