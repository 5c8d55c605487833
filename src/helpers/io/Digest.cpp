/*
 * Hashes the data with OpenSSL and writes each byte as two digits, the high half first: 0x0a
 * becomes "0a".
 */
#include "helpers/io/Digest.h"

#include <openssl/sha.h>

namespace Qel::Quarvo {

std::string Sha256(std::span<const uint8_t> data) {
  constexpr char DIGITS[] = "0123456789abcdef";
  uint8_t digest[SHA256_DIGEST_LENGTH];
  SHA256(data.data(), data.size(), digest);
  std::string text;
  for (uint8_t byte : digest) text += {DIGITS[byte >> 4], DIGITS[byte & 15]};
  return text;
}

}  // namespace Qel::Quarvo
