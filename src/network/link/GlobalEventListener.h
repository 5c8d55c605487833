// Listens to the state of the connection to the other players.
#pragma once

#include <cstdint>
#include <string>

namespace Qel::Quarvo {

class GlobalEventListener {
 public:
  virtual ~GlobalEventListener() = default;

  virtual void Connected(int64_t /*connectionId*/) {}  // this player is in the room
  virtual void ConnectAttempt(const std::string& /*endpoint*/) {}
  virtual void ConnectFailed(const std::string& /*endpoint*/) {}
  virtual void ConnectRefused(const std::string& /*endpoint*/) {}
};

}  // namespace Qel::Quarvo
