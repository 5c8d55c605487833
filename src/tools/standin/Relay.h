// The relay as a program of its own, for friends who cannot reach each other's machines.
#pragma once

#include <string>

#include "network/relay/Host.h"

namespace Qel::Tools {

class RelayService {
 public:
  static constexpr int PORT = 7777;

  explicit RelayService(int port = PORT);  // throws std::runtime_error when the port is taken

  std::string WhatToType() const;  // the commands that start the game with this relay, one for each address

 private:
  Quarvo::Relay::Host _relay;
};

}  // namespace Qel::Tools
