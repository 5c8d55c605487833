// Datagrams: short messages to one address, or to everybody on a network. They may be lost.
//
//   UdpSocket question;                                    // any free port, on which answers arrive
//   for (auto& to : LocalNetwork::BroadcastAddresses()) question.Send(bytes, to, 7766);
//   UdpSocket::Sender from;
//   while (auto answer = question.Receive(from)) ...       // never waits: fit for the main thread
//
//   UdpSocket server(7766);                                // hears broadcasts, together with others on this machine
//   while (!isEnding) if (auto datagram = server.Receive(from, 500)) server.Send(answer, from.Address, from.Port);
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kitlo/Namespace.h"
#include "kitlo/net/Socket.h"

namespace Qel::KitloCore {

class UdpSocket {
 public:
  static constexpr size_t LARGEST = 65507;  // bytes of a datagram

  struct Sender {
    std::string Address;
    int Port = 0;
  };

  // A port that is named may be in use: every socket on it hears a broadcast, but only one of them what is sent to this
  // device alone. Kept to this machine, such a socket hears nothing but broadcasts. Throws std::runtime_error.
  explicit UdpSocket(int port = 0);

  int Port() const { return _port; }
  // IPv4 in digits. False: it can't be sent there, or not now, or it is elsewhere and all traffic stays on this
  // machine.
  bool Send(std::span<const uint8_t> data, const std::string& address, int port) const;
  // The next datagram, valid until the next call; waits so many milliseconds for it.
  std::optional<std::span<const uint8_t>> Receive(Sender& from, int wait = 0);
  void Join(const std::string& group, const std::string& address) const;  // a multicast group, on this interface

 private:
  Socket _socket;
  int _port;
  std::vector<uint8_t> _received;
};

}  // namespace Qel::KitloCore
