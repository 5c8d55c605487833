// An array of bytes as the key of a hash table.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace Qel::Quarvo {

int32_t ByteHash(std::span<const uint8_t> bytes);  // 32-bit FNV-1a with another round of mixing

class HashKey {
 public:
  HashKey() = default;  // no array: not equal to an empty one
  explicit HashKey(std::vector<uint8_t> hash) : _hash(std::move(hash)) {}

  bool operator==(const HashKey&) const = default;
  int32_t GetHashCode() const { return _hash && !_hash->empty() ? ByteHash(*_hash) : 0; }

 private:
  std::optional<std::vector<uint8_t>> _hash;
};

}  // namespace Qel::Quarvo

template <>
struct std::hash<Qel::Quarvo::HashKey> {
  size_t operator()(const Qel::Quarvo::HashKey& key) const { return size_t(key.GetHashCode()); }
};
