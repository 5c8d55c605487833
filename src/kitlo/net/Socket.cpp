/*
 * Finds IPv4 addresses for host names, puts errno values into words and sets options on sockets. A
 * caller that must be able to give up takes the ResolveAddress with isWanted, which leaves the
 * blocking search to a detached thread and looks for its result at intervals. Kept to this
 * machine, outgoing connections are bound to its own address.
 */
#include "kitlo/net/Socket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstring>
#include <future>
#include <stdexcept>
#include <thread>

#include "kitlo/net/LocalNetwork.h"

namespace Qel::KitloCore {

Socket::~Socket() {
  if (_handle >= 0) close(_handle);
}

std::string Socket::Shutdown() const {
  return _handle < 0 || shutdown(_handle, SHUT_RDWR) == 0 ? "OK" : SocketError(errno);
}

std::string SocketError(int code) {
  // The relay's client looks for these words and then starts the relay of this device anew.
  if (code == ECONNREFUSED) return "No connection could be made because the target machine actively refused it";
  return std::strerror(code);
}

void ThrowSocketError(const char* call) { throw std::runtime_error(std::string(call) + ": " + SocketError(errno)); }

sockaddr_in ResolveAddress(const std::string& host, int port) {
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  if (LocalNetwork::IsKeptToThisMachine() && host != "localhost") wanted.ai_flags = AI_NUMERICHOST;  // no DNS query
  if (int failure = getaddrinfo(host.c_str(), nullptr, &wanted, &found); failure != 0) {
    throw std::runtime_error(host + ": " + gai_strerror(failure));
  }
  sockaddr_in address;
  // AF_INET in the request makes the first result a sockaddr_in. Its port is 0, as no service was
  // asked for, and is set below.
  std::memcpy(&address, found->ai_addr, sizeof address);
  freeaddrinfo(found);
  address.sin_port = htons(static_cast<uint16_t>(port));
  return address;
}

std::future<std::string> LookUpAddress(const std::string& host) {
  // The host is copied, since the thread may outlive the caller. An exception from ResolveAddress
  // goes into the future, and get() throws it again.
  std::packaged_task<std::string()> search([host] {
    char text[INET_ADDRSTRLEN] = "";
    const sockaddr_in found = ResolveAddress(host, 0);
    inet_ntop(AF_INET, &found.sin_addr, text, sizeof text);
    return std::string(text);
  });
  std::future<std::string> found = search.get_future();
  std::thread(std::move(search)).detach();  // a search for a name cannot be stopped
  return found;
}

sockaddr_in ResolveAddress(const std::string& host, int port, const std::function<bool()>& isWanted) {
  // Digits need no search, and so no thread.
  if (in_addr digits; inet_pton(AF_INET, host.c_str(), &digits) == 1) return ResolveAddress(host, port);
  std::future<std::string> found = LookUpAddress(host);
  while (found.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
    if (!isWanted()) throw std::runtime_error(host + ": no longer wanted");
  // The host is in digits by now, so this call does not wait for DNS.
  return ResolveAddress(found.get(), port);
}

void PrepareConnection(const Socket& socket) {
  int noDelay = 1;
  unsigned unanswered = 30'000;  // ms until bytes that nobody acknowledges end the connection
  int unsent = 64 * 1024;  // unsent bytes that the socket takes; with megabytes, a slow line would seem to stand still
  setsockopt(socket.Handle(), IPPROTO_TCP, TCP_NODELAY, &noDelay, sizeof noDelay);
  setsockopt(socket.Handle(), IPPROTO_TCP, TCP_NOTSENT_LOWAT, &unsent, sizeof unsent);
  setsockopt(socket.Handle(), IPPROTO_TCP, TCP_USER_TIMEOUT, &unanswered, sizeof unanswered);
}

void ConfineConnection(const Socket& socket) {
  if (!LocalNetwork::IsKeptToThisMachine()) return;
  // Port 0 leaves the choice of the local port to the system.
  const sockaddr_in own = ResolveAddress(LocalNetwork::OWN_ADDRESS, 0);
  if (bind(socket.Handle(), reinterpret_cast<const sockaddr*>(&own), sizeof own) != 0) ThrowSocketError("bind");
}

}  // namespace Qel::KitloCore
