/*
 * Opens a TCP connection to the server about once a second, takes the round-trip time that the
 * kernel measured for it, and drops the connection again. A detached thread does this and shares
 * only the State block with its ServerPing, so either may end first.
 */
#include "kitlo/net/ServerPing.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <chrono>
#include <stdexcept>
#include <thread>

#include "kitlo/net/Socket.h"

namespace Qel::KitloCore {

namespace {

constexpr int PATIENCE = 1000;  // ms

int Measure(const sockaddr_in& address) {  // ms; -1: no answer
  const Socket socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  if (!socket) return -1;
  ConfineConnection(socket);
  connect(socket.Handle(), reinterpret_cast<const sockaddr*>(&address), sizeof address);
  pollfd wait{socket.Handle(), POLLOUT, 0};
  tcp_info info{};
  socklen_t size = sizeof info;
  if (poll(&wait, 1, PATIENCE) != 1 || (wait.revents & (POLLERR | POLLHUP))) return -1;
  if (getsockopt(socket.Handle(), IPPROTO_TCP, TCP_INFO, &info, &size) != 0) return -1;
  // tcpi_rtt counts microseconds: 48,700 becomes 48, and 700 becomes 0, which still counts as an
  // answer.
  return static_cast<int>(info.tcpi_rtt / 1000);
}

}  // namespace

ServerPing::ServerPing(std::string host, int port) {
  std::thread([state = _state, host = std::move(host), port] {
    try {
      const sockaddr_in address = ResolveAddress(host, port);
      while (!state->IsEnding) {
        if (const int time = Measure(address); time >= 0) state->Milliseconds = time;
        // Ten short sleeps instead of one of a second, so that the thread soon notices IsEnding.
        for (int i = 0; i < 10 && !state->IsEnding; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(100));
      }
    } catch (const std::runtime_error&) {  // there is no such host, and so no answer
    }
  }).detach();
}

}  // namespace Qel::KitloCore
