/*
 * Wraps OpenSSL's block functions, which leave the sizing of buffers and the handling of padding
 * to the caller.
 */
#include "helpers/io/Base64.h"

#include <openssl/evp.h>

namespace Qel::Quarvo {

std::string ToBase64(std::span<const uint8_t> bytes) {
  // Each started group of three bytes takes four characters: 4 bytes give 8.
  std::string text((bytes.size() + 2) / 3 * 4, '\0');
  EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), bytes.data(), int(bytes.size()));
  return text;
}

std::optional<std::vector<uint8_t>> FromBase64(const std::string& text) {
  std::vector<uint8_t> bytes(text.size() / 4 * 3);
  const auto* source = reinterpret_cast<const unsigned char*>(text.data());
  if (text.size() % 4 != 0 || EVP_DecodeBlock(bytes.data(), source, int(text.size())) < 0) return std::nullopt;
  // OpenSSL decodes padding as zero bytes, which are cut off here.
  bytes.resize(bytes.size() - (text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0));
  return bytes;
}

}  // namespace Qel::Quarvo
