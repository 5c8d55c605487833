// Makes the client and the chat of a world on a server. Null in all other worlds.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

std::shared_ptr<void> MakeMultiplayerComponents(IServiceLocator& container);

}  // namespace Qel::Quarvo
