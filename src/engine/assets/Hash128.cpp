/*
 * Computes SHA-256 with OpenSSL, keeps the first 16 of its 32 bytes, and converts them to and from
 * hexadecimal text. Data in memory and data from a file pass through the same digest, so equal
 * bytes give equal hashes however they are split into pieces.
 */
#include "engine/assets/Hash128.h"

#include <openssl/evp.h>

#include <algorithm>
#include <charconv>
#include <memory>
#include <vector>

namespace Qel::Engine {
namespace {

class Sha256 {
 public:
  Sha256() { EVP_DigestInit_ex(_state.get(), EVP_sha256(), nullptr); }
  void Add(std::span<const std::byte> data) { EVP_DigestUpdate(_state.get(), data.data(), data.size()); }
  // Ends the digest: nothing may be added afterwards, and it can be called once.
  Hash128 FirstHalf() {
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    EVP_DigestFinal_ex(_state.get(), digest.data(), nullptr);
    Hash128 hash;
    std::transform(digest.begin(), digest.begin() + hash.Bytes.size(), hash.Bytes.begin(),
                   [](unsigned char value) { return std::byte(value); });
    return hash;
  }

 private:
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> _state{EVP_MD_CTX_new(), &EVP_MD_CTX_free};
};

}  // namespace

Hash128 Hash128::Of(std::span<const std::byte> data) {
  Sha256 digest;
  digest.Add(data);
  return digest.FirstHalf();
}

Hash128 Hash128::Of(std::FILE* file) {
  Sha256 digest;
  std::vector<std::byte> piece(1 << 16);
  while (const size_t count = std::fread(piece.data(), 1, piece.size(), file)) digest.Add({piece.data(), count});
  return digest.FirstHalf();
}

std::optional<Hash128> Hash128::Parse(std::string_view digits) {
  Hash128 hash;
  if (digits.size() != 2 * hash.Bytes.size()) return {};
  for (size_t i = 0; i < hash.Bytes.size(); ++i) {
    unsigned value = 0;
    const char* end = digits.data() + 2 * i + 2;
    // Both digits must be used up: "1g" stops after the 1 and is refused. Capitals are accepted,
    // though ToString writes small letters.
    if (std::from_chars(end - 2, end, value, 16).ptr != end) return {};
    hash.Bytes[i] = std::byte(value);
  }
  return hash;
}

std::string Hash128::ToString() const {
  constexpr char DIGITS[] = "0123456789abcdef";
  std::string text;
  // High half first: 0xA7 gives "a7".
  for (std::byte b : Bytes) text += {DIGITS[int(b) >> 4], DIGITS[int(b) & 15]};
  return text;
}

}  // namespace Qel::Engine
