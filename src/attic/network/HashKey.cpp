/*
 * Hashes bytes in unsigned arithmetic, where overflow wraps by definition, and returns the same
 * bits as a signed number.
 */
#include "attic/network/HashKey.h"

namespace Qel::Quarvo {

int32_t ByteHash(std::span<const uint8_t> bytes) {
  uint32_t hash = 2166136261;
  for (uint8_t byte : bytes) hash = (hash ^ byte) * 16777619;
  // A plain unsigned shift would give other hashes: 0x80000000 by 7 becomes 0xFF000000 here, not
  // 0x01000000.
  const auto shiftRight = [](uint32_t value, int bits) { return uint32_t(int32_t(value) >> bits); };  // keeps the sign
  hash += hash << 13;
  hash ^= shiftRight(hash, 7);
  hash += hash << 3;
  hash ^= shiftRight(hash, 17);
  hash += hash << 5;
  return int32_t(hash);
}

}  // namespace Qel::Quarvo
