// Byte buffers of any size from one pool. A buffer still holds what its last user wrote. Any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "core/pools/ConditionalObjectPool.h"

namespace Qel::Core {

class ByteArray {
 public:
  explicit ByteArray(int size) : _size(size), _bytes(std::make_unique_for_overwrite<std::byte[]>(size)) {}

  int Size() const { return _size; }
  std::byte* Data() { return _bytes.get(); }
  std::span<std::byte> Bytes() { return {_bytes.get(), static_cast<size_t>(_size)}; }
  int GetConditionalValue() const { return _size; }

 private:
  int _size;
  std::unique_ptr<std::byte[]> _bytes;
};

enum class ByteArraySize : int32_t { S400K = 0, SBlocks = 1, S32K = 2, S256K = 3 };

// What the game asks for, in bytes.
inline constexpr int ByteArray400kCapacity = 409600, ByteArrayBlocksCapacity = 262144, ByteArray256kCapacity = 262144,
                     LargeByteArrayCapacity = 131072, ByteArray32kCapacity = 32768, SmallByteArrayCapacity = 4096;

class ByteArrayPool {
 public:
  Pooled<ByteArray> Get(int size) { return _arrays.GetAtLeast(size); }  // below 0: of any size
  Pooled<ByteArray> Get(ByteArraySize size);                            // std::out_of_range for an unknown one

  int TotalCount() const { return _arrays.TotalCount(); }
  void Clear() { _arrays.Clear(); }

 private:
  ConditionalObjectPool<ByteArray> _arrays{
      [](int size) { return std::make_unique<ByteArray>(size < 0 ? ByteArray400kCapacity : size); }};
};

}  // namespace Qel::Core
