#include "kitlo/EncryptionLib.h"

#include <openssl/sha.h>

namespace Qel::KitloCore {

std::string Hex::ToHexString(std::span<const uint8_t> bytes) {
  constexpr char DIGITS[] = "0123456789abcdef";
  std::string text(bytes.size() * 2, '0');
  for (size_t i = 0; i < bytes.size(); ++i) {
    text[i * 2] = DIGITS[bytes[i] >> 4];
    text[i * 2 + 1] = DIGITS[bytes[i] & 15];
  }
  return text;
}

namespace EncryptionLib {

static std::span<const uint8_t> BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

Digest GetDigest(std::span<const uint8_t> bytes) {
  Digest digest;
  SHA256(bytes.data(), bytes.size(), digest.data());
  return digest;
}

Digest GetDigest(std::string_view text) { return GetDigest(BytesOf(text)); }
std::string GetDigestAsString(std::span<const uint8_t> bytes) { return Hex::ToHexString(GetDigest(bytes)); }
std::string GetDigestAsString(std::string_view text) { return GetDigestAsString(BytesOf(text)); }

}  // namespace EncryptionLib
}  // namespace Qel::KitloCore
