/*
 * Runs a connection on a thread of its own. Connect starts Listen, which connects, sends the
 * handshake and then cuts the incoming bytes into messages with a chain of transformers. The first
 * message supplies the salt and raises OnOpen; those after it go to OnMessage. Send may be called
 * from other threads and shares the socket with Listen, while Close stops the thread and waits for
 * it.
 */
#include "attic/network/TCPSocket.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <stdexcept>

namespace Qel::Quarvo::Balancer {

using KitloCore::TcpHeader;

TCPSocket::TCPSocket(std::string ip, int port, std::string password)
    : _host(std::move(ip)), _port(port), _password(std::move(password)) {}

void TCPSocket::Connect() {
  // Assigning to a std::thread that is still joinable would end the program, so an earlier
  // listener is joined first.
  Close();
  _hasSalt = false;
  _socket = KitloCore::Socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  _started = true;
  _listener = std::thread([this] { Listen(); });
}

void TCPSocket::Listen() {
  try {
    const sockaddr_in address = KitloCore::ResolveAddress(_host, _port);
    if (connect(_socket.Handle(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
      KitloCore::ThrowSocketError("connect");
    // Set before the handshake, because SendFrame sends nothing while this is false.
    _isConnected = true;
    SendFrame(TcpHeader::Handshake(false));

    SocketWrapper stream(_socket);
    std::unique_ptr<MessageTransformer> transformer = std::make_unique<HeaderTransformer>();
    for (Bytes chunk; _started;) {
      if (!stream.TryReceive(transformer->ExpectingLength(), chunk)) continue;
      std::optional<ByteStringMessage> result;
      // Each step consumes one chunk and returns the transformer for the next; the result stays
      // empty until a message is complete.
      transformer = transformer->Transform(chunk, _password.empty() ? "" : _password + _salt, result);
      if (!result) continue;
      if (_hasSalt) {
        OnMessage.Raise(*result);
      } else {
        _salt = result->StringData;
        _hasSalt = !result->IsBinary;
        OnOpen.Raise();
      }
    }
  } catch (const std::exception& failure) {
    // After Close a failure is expected, and it is not reported.
    if (_started) OnError.Raise({failure.what()});
  }
  _isConnected = false;
}

void TCPSocket::Close() {
  // Cleared first, so that Listen leaves its loop and keeps quiet about the shutdown. The handle
  // is released after the join, since Listen uses it until then.
  _started = false;
  _socket.Shutdown();
  if (_listener.joinable()) _listener.join();
  _socket = {};
}

void TCPSocket::Send(std::span<const uint8_t> data) { SendFrame(TcpHeader::WrapMessage(data, true, false, "")); }
void TCPSocket::Send(std::string_view data) { SendFrame(TcpHeader::WrapMessage(data, false, "")); }

void TCPSocket::SendFrame(const Bytes& frame) {
  std::lock_guard lock(_lock);
  for (size_t sent = 0; _isConnected && sent < frame.size();) {
    // The system may take only a part: if 600 of 1000 bytes went out, the next round sends 400
    // from offset 600. MSG_NOSIGNAL turns a broken connection into an error code instead of a
    // signal that ends the process.
    const ssize_t count = send(_socket.Handle(), frame.data() + sent, frame.size() - sent, MSG_NOSIGNAL);
    if (count >= 0) {
      sent += size_t(count);
    } else if (errno != EINTR) {
      return OnError.Raise({KitloCore::SocketError(errno)});
    }
  }
}

bool TCPSocket::IsAlive() const {
  if (!_isConnected) return false;
  pollfd state{_socket.Handle(), POLLIN, 0};
  char next;
  // Nothing to read means that the connection is still open. If there is something, a peek tells
  // data from the end of the stream, which gives 0, and leaves the byte for Listen.
  return poll(&state, 1, 0) == 0 || recv(_socket.Handle(), &next, 1, MSG_PEEK | MSG_DONTWAIT) > 0;
}

}  // namespace Qel::Quarvo::Balancer
