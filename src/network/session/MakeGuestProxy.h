// Connects the player at this device, as a guest, with the player whom the host knows. Null in all other games.
#pragma once

#include <memory>
#include <stdexcept>

namespace Qel::Quarvo {

class IServiceLocator;

// The host has left while his guest was still entering.
struct HostHasGone : std::runtime_error {
  HostHasGone() : std::runtime_error("The host has gone") {}
};

std::shared_ptr<void> MakeGuestProxy(IServiceLocator& container);  // throws if that fails: the guest must not enter

}  // namespace Qel::Quarvo
