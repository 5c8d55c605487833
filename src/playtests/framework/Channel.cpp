/*
 * Packs words into a single message, each followed by a zero byte, and cuts them apart again at
 * those bytes: "step" and "a" travel as 7 bytes. It relies on a socket that keeps the borders of
 * messages. A message needs at least one word, because receiving zero bytes counts as the end.
 */
#include "playtests/framework/Channel.h"

#include <poll.h>
#include <sys/socket.h>

#include <cerrno>

namespace Qel::Quarvo::PlayTests {

bool Channel::Send(const Words& message) const {
  std::string bytes;
  for (const std::string& word : message) (bytes += word) += '\0';
  ssize_t sent = -1;
  do {
    sent = send(_socket.Handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
  } while (sent < 0 && errno == EINTR);
  return sent == ssize_t(bytes.size());
}

std::optional<Words> Channel::Receive(double seconds) {
  if (_hasEnded) return {};
  pollfd wait{.fd = _socket.Handle(), .events = POLLIN, .revents = 0};
  int ready = -1;
  do {
    ready = poll(&wait, 1, int(seconds * 1000));
  } while (ready < 0 && errno == EINTR);
  if (ready <= 0) return {};
  static char bytes[1 << 18];  // more than the system takes in one message
  const ssize_t length = recv(_socket.Handle(), bytes, sizeof bytes, 0);
  if (length <= 0) {
    _hasEnded = true;
    return {};
  }
  Words message;
  for (ssize_t start = 0; start < length; start += ssize_t(message.back().size()) + 1)
    message.emplace_back(bytes + start);
  return message;
}

}  // namespace Qel::Quarvo::PlayTests
