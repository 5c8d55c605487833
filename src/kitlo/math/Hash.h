// Hashes for our own tables. GetHashCode() of the vectors is a fixed formula that collides heavily on neighbouring
// blocks; std::hash of the same types mixes every bit, so std::unordered_map<Vector3i, ...> is good as it is.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Qel::KitloCore {

constexpr uint64_t MixHash(uint64_t value) {
  unsigned __int128 product = static_cast<unsigned __int128>(value ^ 0x9E3779B97F4A7C15u) * 0xD6E8FEB86659FD93u;
  return static_cast<uint64_t>(product >> 64) ^ static_cast<uint64_t>(product);
}

constexpr uint64_t MixHash(int32_t a, int32_t b) {
  return MixHash(static_cast<uint64_t>(static_cast<uint32_t>(a)) << 32 | static_cast<uint32_t>(b));
}

}  // namespace Qel::KitloCore
