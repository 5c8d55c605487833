/*
 * Starts the relay during construction or throws, so WhatToType can only be asked of a relay that
 * got its port.
 */
#include "tools/standin/Relay.h"

#include <stdexcept>

#include "kitlo/net/LocalNetwork.h"

namespace Qel::Tools {

RelayService::RelayService(int port) {
  _relay.Start("", port);
  if (!_relay.IsListening()) throw std::runtime_error("Port " + std::to_string(port) + " is taken.");
}

std::string RelayService::WhatToType() const {
  // Only a port other than PORT is spelled out: 7777 adds nothing, 7800 adds ":7800".
  const std::string port = _relay.Port() == PORT ? "" : ":" + std::to_string(_relay.Port());
  std::string lines = "  ./play --relay " + (KitloCore::LocalNetwork::OWN_ADDRESS + port) + "    on this machine\n";
  for (const std::string& address : KitloCore::LocalNetwork::Addresses())
    lines += "  ./play --relay " + address + port + "    on this network\n";
  return lines;
}

}  // namespace Qel::Tools
