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
  // The player did not get into the room: nobody answered, or the relay sent him away. TesselNetwork::Lost follows.
  virtual void ConnectFailed(const std::string& /*endpoint*/) {}
  virtual void ConnectRefused(const std::string& /*endpoint*/) {}
};

// Hears that a connection could not be made, for whatever reason.
class IConnectionEventListener {
 public:
  virtual ~IConnectionEventListener() = default;

  virtual void ConnectionFailed() = 0;
};

}  // namespace Qel::Quarvo
