// Which addresses this device has on its networks, and how far the game may reach at all.
#pragma once

#include <string>
#include <vector>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore::LocalNetwork {

inline constexpr const char* OWN_ADDRESS = "127.0.0.1";
inline constexpr const char* OWN_BROADCAST = "127.255.255.255";  // heard by every program of this machine

// From now on every socket of friends, rounds and the relay stays within this machine, in both directions. Set it
// before the first of them is made.
void KeepToThisMachine(bool isKept);
bool IsKeptToThisMachine();

// IPv4 addresses of the interfaces that are up, without loopback; none when kept to this machine.
std::vector<std::string> Addresses();
// Where an announcement goes: the broadcast address of each of these interfaces, and OWN_BROADCAST, which works without
// any network.
std::vector<std::string> BroadcastAddresses();

}  // namespace Qel::KitloCore::LocalNetwork
