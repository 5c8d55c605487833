// How long a server takes to answer, measured once a second by connecting to its port: an ICMP echo needs rights that a
// game seldom has.
//
// Runs on a thread of its own, which may hang in the search for a name; nobody waits for it.
#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

class ServerPing {
 public:
  ServerPing(std::string host, int port);
  ~ServerPing() { _state->IsEnding = true; }
  ServerPing(const ServerPing&) = delete;

  int Milliseconds() const { return _state->Milliseconds; }  // the last answer; -1: none yet

 private:
  struct State {
    std::atomic<bool> IsEnding = false;
    std::atomic<int> Milliseconds = -1;
  };
  const std::shared_ptr<State> _state = std::make_shared<State>();
};

}  // namespace Qel::KitloCore
