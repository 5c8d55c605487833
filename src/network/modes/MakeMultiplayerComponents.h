// Makes what a world on a server needs: its client and the chat. Null in all others.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

std::shared_ptr<void> MakeMultiplayerComponents(IServiceLocator& container);

}  // namespace Qel::Quarvo
