// What two games of one play test say to each other: messages of some words, over a pair of sockets of which a started
// program inherits one.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kitlo/net/Socket.h"

namespace Qel::Quarvo::PlayTests {

using Words = std::vector<std::string>;  // without zero bytes

class Channel {
 public:
  Channel() = default;
  explicit Channel(KitloCore::Socket socket) : _socket(std::move(socket)) {}

  bool Send(const Words& message) const;  // false: the other side has gone
  // The next message; nothing when none has come within that time, or the other side has gone, which HasEnded shows.
  std::optional<Words> Receive(double seconds);
  bool HasEnded() const { return _hasEnded; }

 private:
  KitloCore::Socket _socket;
  bool _hasEnded = false;
};

}  // namespace Qel::Quarvo::PlayTests
