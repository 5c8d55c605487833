// The address of a server as players type it: "relay.example.org:7777".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Qel::Quarvo {

struct HostAddress {
  std::string Host;  // a name, or an IPv4 address
  int Port = 0;

  bool operator==(const HostAddress&) const = default;
};

std::optional<HostAddress> ReadHostAddress(std::string_view text, int usualPort);  // spaces around it are ignored

}  // namespace Qel::Quarvo
