// Messages of the balancer, and how they are read from the stream of a TCPSocket.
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
  std::string StringData;  // empty if the message is binary
  bool IsBinary;

  const std::string& GetStringFromBytes() const;  // the bytes as UTF-8, also of a binary message

 private:
  mutable std::optional<std::string> _stringFromBytes;
};

// Reads the next part of a message: a header and a body take turns.
class MessageTransformer {
 public:
  virtual ~MessageTransformer() = default;
  virtual int ExpectingLength() const = 0;
  // `password` decrypts bodies. Without it encrypted ones throw std::runtime_error.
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

class SocketWrapper {  // collects bytes until there are enough
 public:
  explicit SocketWrapper(const KitloCore::Socket& socket) : _socket(socket) {}

  // Waits a moment for bytes. True when all expected bytes are there. Throws when the connection has ended.
  bool TryReceive(int expectingLength, Bytes& chunk);

 private:
  const KitloCore::Socket& _socket;
  Bytes _buffer;
};

}  // namespace Qel::Quarvo::Balancer
