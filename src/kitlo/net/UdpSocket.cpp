/*
 * Sends and receives IPv4 datagrams over one non-blocking socket, which the constructor opens and
 * binds, so that a port is in place before the other methods run. Receive fills a buffer that the
 * object keeps and hands out a view of it. While LocalNetwork keeps traffic to this machine, the
 * constructor binds more narrowly and Send refuses addresses that don't start with 127.
 */
#include "kitlo/net/UdpSocket.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <stdexcept>

#include "kitlo/net/LocalNetwork.h"

namespace Qel::KitloCore {

UdpSocket::UdpSocket(int port) : _socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {
  if (!_socket) ThrowSocketError("socket");
  const int yes = 1;
  setsockopt(_socket.Handle(), SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes);
  if (port != 0) setsockopt(_socket.Handle(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);

  sockaddr_in address{};
  socklen_t size = sizeof address;
  address.sin_family = AF_INET;
  address.sin_port = htons(static_cast<uint16_t>(port));
  if (LocalNetwork::IsKeptToThisMachine())  // broadcasts only reach sockets on every address, or on the broadcast's
    inet_pton(AF_INET, port ? LocalNetwork::OWN_BROADCAST : LocalNetwork::OWN_ADDRESS, &address.sin_addr);
  if (bind(_socket.Handle(), reinterpret_cast<sockaddr*>(&address), size) != 0) ThrowSocketError("bind");
  // With port 0 the system picks the number during bind, so it has to be asked for afterwards.
  getsockname(_socket.Handle(), reinterpret_cast<sockaddr*>(&address), &size);
  _port = ntohs(address.sin_port);
}

bool UdpSocket::Send(std::span<const uint8_t> data, const std::string& address, int port) const {
  sockaddr_in to{};
  to.sin_family = AF_INET;
  to.sin_port = htons(static_cast<uint16_t>(port));
  if (inet_pton(AF_INET, address.c_str(), &to.sin_addr) != 1) return false;
  if (LocalNetwork::IsKeptToThisMachine() && ntohl(to.sin_addr.s_addr) >> 24 != 127) return false;
  return sendto(_socket.Handle(), data.data(), data.size(), MSG_NOSIGNAL, reinterpret_cast<sockaddr*>(&to),
                sizeof to) == static_cast<ssize_t>(data.size());
}

std::optional<std::span<const uint8_t>> UdpSocket::Receive(Sender& from, int wait) {
  // A negative wait blocks until something comes; a timeout and an interrupted poll both end as no
  // datagram.
  if (pollfd ready{_socket.Handle(), POLLIN, 0}; wait != 0 && poll(&ready, 1, wait) <= 0) return {};
  _received.resize(LARGEST);
  sockaddr_in address{};
  socklen_t size = sizeof address;
  const ssize_t count =
      recvfrom(_socket.Handle(), _received.data(), _received.size(), 0, reinterpret_cast<sockaddr*>(&address), &size);
  // Zero is no failure: an empty datagram yields an empty span, not an empty optional.
  if (count < 0) return {};
  char text[INET_ADDRSTRLEN] = "";
  inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
  from = {text, ntohs(address.sin_port)};
  return std::span<const uint8_t>(_received).first(static_cast<size_t>(count));
}

void UdpSocket::Join(const std::string& group, const std::string& address) const {
  ip_mreq wanted{};
  if (inet_pton(AF_INET, group.c_str(), &wanted.imr_multiaddr) != 1 ||
      inet_pton(AF_INET, address.c_str(), &wanted.imr_interface) != 1)
    throw std::runtime_error("no IP address: " + group + " or " + address);
  // The first option picks the interface that multicasts leave by, the second one has the group's
  // datagrams delivered.
  if (setsockopt(_socket.Handle(), IPPROTO_IP, IP_MULTICAST_IF, &wanted.imr_interface, sizeof(in_addr)) != 0 ||
      setsockopt(_socket.Handle(), IPPROTO_IP, IP_ADD_MEMBERSHIP, &wanted, sizeof wanted) != 0)
    ThrowSocketError("multicast");
}

}  // namespace Qel::KitloCore
