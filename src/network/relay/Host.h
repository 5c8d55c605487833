// A relay, over which the players of a shared world are connected. Each of them, also the host, has one connection to
// it. It puts the connections into rooms, and passes on messages within a room.
//
//   Relay::Host relay;
//   relay.Start("127.0.0.1", 7755);   // listens on every address of this machine, unless all traffic is kept to it
//   relay.Stop();
//
// Any thread, but Stop and the destructor wait for the relay's own threads.
#pragma once

#include <memory>
#include <string>

#include "network/relay/RelayContext.h"

namespace Qel::Quarvo::Relay {

class RootActor;

class Host {
 public:
  explicit Host(const RelayLimits& limits = {});
  ~Host();

  // Returns when the relay listens, or when the port is taken: then it tries again from time to time.
  void Start(std::string ip, int port);
  void Stop();  // tells all players, and closes all connections and ports; Start can follow

  const std::string& Ip() const { return _ip; }
  int Port() const { return _port; }  // the port in use
  bool IsListening() const;
  int Links() const;

 private:
  const RelayLimits _limits;
  std::string _ip;
  int _port = 0;
  std::unique_ptr<RootActor> _root;
};

}  // namespace Qel::Quarvo::Relay
