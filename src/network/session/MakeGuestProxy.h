// Joins the player of this device, as a guest, to the one whom the host knows. Null in all other games.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;

std::shared_ptr<void> MakeGuestProxy(IServiceLocator& container);  // throws when that cannot be: he must not enter

}  // namespace Qel::Quarvo
