// The packets of an old protocol of the online services: flags, length (int32, low byte first), body.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(HeaderBits, uint8_t, ByteOpCode = 1, OpenSslEncoding = 2, HandShake = 4)
QEL_ENUM(EncryptionMode, int32_t, None = 0, All = 1, Base64 = 2)
QEL_ENUM(VersionState, int32_t, None = 0, NewVersionAvailable = 1, NewVersionDesired = 2, NewVersionRequired = 3)

struct TcpHeader {
  // Throws std::runtime_error "Invalid header" or "Invalid message size".
  explicit TcpHeader(std::span<const uint8_t> packet);

  int32_t MessageSize;
  bool IsBytes, IsOpenSslEncryption, IsHandShake;
  bool IsString() const { return !IsBytes; }

  bool TooBig() const { return MessageSize > (IsBytes ? 2'000'000 : 32'000); }

  static bool IsFlagSet(uint8_t flags, HeaderBits bit) { return flags & static_cast<uint8_t>(bit); }
  static uint8_t SetFlag(bool isSet, HeaderBits bit, uint8_t flags) {
    return isSet ? flags | static_cast<uint8_t>(bit) : flags;
  }

  static std::vector<uint8_t> Handshake(bool encrypt);
  // `pass` comes from the configuration; sealing without one throws.
  static std::vector<uint8_t> WrapMessage(std::span<const uint8_t> message, bool isBinary, bool encrypt,
                                          std::string_view pass, bool handshake = false);
  static std::vector<uint8_t> WrapMessage(std::string_view message, bool encrypt, std::string_view pass);
};

}  // namespace Qel::KitloCore
