// The frames of the balancer, and how they are put together again. See TCPSocket.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "kitlo/net/Socket.h"
#include "kitlo/net/TcpHeader.h"

namespace Qel::Quarvo::Balancer {

using Bytes = std::vector<uint8_t>;

struct ByteStringMessage {
  ByteStringMessage(std::string stringData, Bytes byteData, bool isBinary);

  Bytes ByteData;
  std::string StringData;  // empty in a binary one
  bool IsBinary;

  const std::string& GetStringFromBytes() const;  // UTF-8, whatever the message is

 private:
  mutable std::optional<std::string> _stringFromBytes;
};

// What the next bytes mean: a head and a body take turns.
class MessageTransformer {
 public:
  virtual ~MessageTransformer() = default;
  virtual int ExpectingLength() const = 0;
  // `password` opens sealed bodies; without one they are refused (std::runtime_error).
  virtual std::unique_ptr<MessageTransformer> Transform(const Bytes& data, const std::string& password,
                                                        std::optional<ByteStringMessage>& result) = 0;
};

class HeaderTransformer final : public MessageTransformer {
 public:
  int ExpectingLength() const override { return 5; }
  std::unique_ptr<MessageTransformer> Transform(const Bytes& data, const std::string& password,
                                                std::optional<ByteStringMessage>& result) override;
};

class TailTransformer final : public MessageTransformer {
 public:
  explicit TailTransformer(const KitloCore::TcpHeader& header) : _header(header) {}
  int ExpectingLength() const override { return _header.MessageSize; }
  std::unique_ptr<MessageTransformer> Transform(const Bytes& data, const std::string& password,
                                                std::optional<ByteStringMessage>& result) override;

 private:
  const KitloCore::TcpHeader _header;
};

class SocketWrapper {  // collects pieces of a stream
 public:
  explicit SocketWrapper(const KitloCore::Socket& socket) : _socket(socket) {}

  // Waits a moment for bytes. True when there are as many as expected; throws when the connection has ended.
  bool TryReceive(int expectingLength, Bytes& chunk);

 private:
  const KitloCore::Socket& _socket;
  Bytes _buffer;
};

}  // namespace Qel::Quarvo::Balancer
