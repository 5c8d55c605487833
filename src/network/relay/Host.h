// A relay: the meeting point of players who share a world. Each of them, the one whose world it is included, holds one
// link to it; it groups the links into rooms and passes on what is said in them.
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

  // Returns when the relay listens, or when the port can't be had: then it tries again from time to time.
  void Start(std::string ip, int port);
  void Stop();  // tells everybody, and ends all links, threads and ports; it can be started again

  const std::string& Ip() const { return _ip; }
  int Port() const { return _port; }  // the one in use
  bool IsListening() const;
  int Links() const;

 private:
  const RelayLimits _limits;
  std::string _ip;
  int _port = 0;
  std::unique_ptr<RootActor> _root;
};

}  // namespace Qel::Quarvo::Relay
