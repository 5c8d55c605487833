// Connects the player at this device, as a guest, with the player whom the host knows. Null in all other games.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

std::shared_ptr<void> MakeGuestProxy(IServiceLocator& container);  // throws if that fails: the guest must not enter

}  // namespace Qel::Quarvo
