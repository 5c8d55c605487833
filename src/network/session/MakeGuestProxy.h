// Connects the player at this device, as a guest, with the player whom the host knows. Null in all other games.
#pragma once

#include <memory>
#include <stdexcept>

namespace Qel::Quarvo {

class IServiceLocator;

// The guest must not enter: his host has left meanwhile, or his body cannot be made. The log says which.
struct GuestHasNoProxy : std::runtime_error {
  GuestHasNoProxy() : std::runtime_error("The guest is unknown in the game of friends") {}
};

std::shared_ptr<void> MakeGuestProxy(IServiceLocator& container);  // throws GuestHasNoProxy

}  // namespace Qel::Quarvo
