/*
 * Lists the IPv4 addresses and broadcast addresses of this device by walking the interfaces of the
 * system. One switch for the whole process decides whether they are looked at; when it is set,
 * Addresses is empty and BroadcastAddresses has only the one of this machine.
 */
#include "kitlo/net/LocalNetwork.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

#include <algorithm>
#include <atomic>

namespace Qel::KitloCore::LocalNetwork {

namespace {

std::atomic<bool> isKeptToThisMachine = false;

std::string AsText(const sockaddr* address) {
  char text[INET_ADDRSTRLEN] = "";
  inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(address)->sin_addr, text, sizeof text);
  return text;
}

template <class Visit>
void ForEachInterface(Visit visit) {  // that is up and speaks IPv4
  ifaddrs* all = nullptr;
  // The switch is tested first, so that no list is requested that would have to be freed.
  if (IsKeptToThisMachine() || getifaddrs(&all) != 0) return;
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    const bool isUsed = (one->ifa_flags & IFF_UP) && !(one->ifa_flags & IFF_LOOPBACK);
    // An interface can come without an address, so the pointer is tested before its family.
    if (isUsed && one->ifa_addr && one->ifa_addr->sa_family == AF_INET) visit(*one);
  }
  freeifaddrs(all);
}

}  // namespace

void KeepToThisMachine(bool isKept) { isKeptToThisMachine = isKept; }
bool IsKeptToThisMachine() { return isKeptToThisMachine; }

std::vector<std::string> Addresses() {
  std::vector<std::string> found;
  ForEachInterface([&](const ifaddrs& one) { found.push_back(AsText(one.ifa_addr)); });
  return found;
}

std::vector<std::string> BroadcastAddresses() {
  std::vector<std::string> found;
  ForEachInterface([&](const ifaddrs& one) {
    // The flag must be tested because the same field holds the address of the other end on
    // point-to-point links.
    if (!(one.ifa_flags & IFF_BROADCAST) || !one.ifa_broadaddr) return;
    std::string address = AsText(one.ifa_broadaddr);
    // Two interfaces in one network share a broadcast address, which is listed once.
    if (std::find(found.begin(), found.end(), address) == found.end()) found.push_back(std::move(address));
  });
  found.push_back(OWN_BROADCAST);
  return found;
}

}  // namespace Qel::KitloCore::LocalNetwork
