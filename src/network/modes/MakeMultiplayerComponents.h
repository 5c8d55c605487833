// Makes the client of a world on a server.
#pragma once

#include <memory>

#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class IMultiplayerMode;
class IServiceLocator;

std::unique_ptr<IMultiplayerMode> MakeMultiplayerMode(IServiceLocator& container, KitloCore::MultiplayerType type);

// The client and the chat of the loaded world, as long as the result lives. Null in worlds that are not on a server.
std::shared_ptr<void> MakeMultiplayerComponents(IServiceLocator& container);

}  // namespace Qel::Quarvo
