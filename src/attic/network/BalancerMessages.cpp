/*
 * Cuts a byte stream into messages with two alternating states: one parses a header of five bytes,
 * the other takes length and flags from it and builds the message. Transform returns the state
 * that must replace the current one, and its ExpectingLength gives the size of the next chunk to
 * ask of SocketWrapper. Only the body step fills the result.
 */
#include "attic/network/BalancerMessages.h"

#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <stdexcept>

#include "kitlo/EncryptionLib.h"
#include "kitlo/bytes/ByteReader.h"

namespace Qel::Quarvo::Balancer {

ByteStringMessage::ByteStringMessage(std::string stringData, Bytes byteData, bool isBinary)
    : ByteData(std::move(byteData)), StringData(isBinary ? "" : std::move(stringData)), IsBinary(isBinary) {}

const std::string& ByteStringMessage::GetStringFromBytes() const {
  if (!_stringFromBytes) _stringFromBytes = KitloCore::ByteReader(ByteData).ReadText(ByteData.size());
  return *_stringFromBytes;
}

std::unique_ptr<MessageTransformer> HeaderTransformer::Transform(const Bytes& data, const std::string&,
                                                                 std::optional<ByteStringMessage>&) {
  return std::make_unique<TailTransformer>(KitloCore::TcpHeader(data));
}

std::unique_ptr<MessageTransformer> TailTransformer::Transform(const Bytes& data, const std::string& password,
                                                               std::optional<ByteStringMessage>& result) {
  // Decryption has to come first, because the text is read from the plain bytes.
  Bytes body = _header.IsOpenSslEncryption ? KitloCore::Encryption::Decrypt(data, password) : data;
  std::string text = _header.IsBytes ? "" : KitloCore::ByteReader(body).ReadText(body.size());
  result.emplace(std::move(text), std::move(body), _header.IsBytes);
  return std::make_unique<HeaderTransformer>();
}

// An incomplete chunk stays in _buffer, so the caller repeats the same length until this returns
// true. With 3 of 5 bytes there, the next call reads at most 2, which leaves the following part in
// the socket.
bool SocketWrapper::TryReceive(int expectingLength, Bytes& chunk) {
  const size_t expected = size_t(expectingLength), before = _buffer.size();
  if (before < expected) {
    pollfd wait{_socket.Handle(), POLLIN, 0};
    if (poll(&wait, 1, 10) <= 0) return false;
    _buffer.resize(expected);
    const ssize_t count = recv(_socket.Handle(), _buffer.data() + before, expected - before, MSG_DONTWAIT);
    _buffer.resize(before + size_t(std::max<ssize_t>(count, 0)));
    if (count == 0) throw std::runtime_error("Read 0 bytes!");
    // EAGAIN and EINTR mean that nothing came this time; the size check below then returns false.
    if (count < 0 && errno != EAGAIN && errno != EINTR) KitloCore::ThrowSocketError("recv");
    if (_buffer.size() < expected) return false;
  }
  chunk = std::exchange(_buffer, {});
  return true;
}

}  // namespace Qel::Quarvo::Balancer
