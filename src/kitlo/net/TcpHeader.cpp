/*
 * Builds and reads packets of a flag byte, a four-byte length and a body. Handshake and both forms
 * of WrapMessage end in Pack; the constructor reads only the five bytes of the header and leaves
 * the body to its caller. In a sealed packet the length counts the encrypted bytes, not the plain
 * ones.
 */
#include "kitlo/net/TcpHeader.h"

#include "kitlo/EncryptionLib.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::KitloCore {

namespace {

constexpr size_t SIZE = 5;

std::vector<uint8_t> Pack(std::span<const uint8_t> body, bool isBinary, bool isSealed, bool isHandshake) {
  ByteWriter out(body.size() + SIZE);
  uint8_t flags = TcpHeader::SetFlag(isBinary, HeaderBits::ByteOpCode, 0);
  flags = TcpHeader::SetFlag(isSealed, HeaderBits::OpenSslEncoding, flags);
  // A sealed binary message gets the flags 1 | 2 = 3; for a body of 300 bytes, the length follows
  // as 2C 01 00 00.
  out.Write<uint8_t>(TcpHeader::SetFlag(isHandshake, HeaderBits::HandShake, flags));
  out.WriteLittle(static_cast<int32_t>(body.size()));
  out.WriteBytes(body);
  return out.Take();
}

}  // namespace

TcpHeader::TcpHeader(std::span<const uint8_t> packet) {
  if (packet.size() < SIZE) throw std::runtime_error("Invalid header");
  ByteReader in(packet);
  auto flags = in.Read<uint8_t>();
  MessageSize = in.ReadLittle<int32_t>();
  IsBytes = IsFlagSet(flags, HeaderBits::ByteOpCode);
  IsOpenSslEncryption = IsFlagSet(flags, HeaderBits::OpenSslEncoding);
  IsHandShake = IsFlagSet(flags, HeaderBits::HandShake);
  // TooBig looks at IsBytes, so the flags have to be set before: 40,000 passes for bytes and
  // throws for a string.
  if (MessageSize < 0 || TooBig()) throw std::runtime_error("Invalid message size");
}

std::vector<uint8_t> TcpHeader::Handshake(bool encrypt) { return Pack({}, false, encrypt, true); }

std::vector<uint8_t> TcpHeader::WrapMessage(std::span<const uint8_t> message, bool isBinary, bool encrypt,
                                            std::string_view pass, bool handshake) {
  if (!encrypt) return Pack(message, isBinary, false, handshake);
  return Pack(Encryption::Encrypt(message, pass), isBinary, true, handshake);
}

std::vector<uint8_t> TcpHeader::WrapMessage(std::string_view message, bool encrypt, std::string_view pass) {
  return WrapMessage({reinterpret_cast<const uint8_t*>(message.data()), message.size()}, false, encrypt, pass);
}

}  // namespace Qel::KitloCore
