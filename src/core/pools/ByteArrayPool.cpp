/*
 * Maps the named sizes to capacities; SBlocks and S256K both ask for 262144 bytes, so they share
 * buffers.
 */
#include "core/pools/ByteArrayPool.h"

#include <stdexcept>

namespace Qel::Core {

Pooled<ByteArray> ByteArrayPool::Get(ByteArraySize size) {
  switch (size) {
    case ByteArraySize::S400K:
      return Get(ByteArray400kCapacity);
    case ByteArraySize::SBlocks:
      return Get(ByteArrayBlocksCapacity);
    case ByteArraySize::S256K:
      return Get(ByteArray256kCapacity);
    case ByteArraySize::S32K:
      return Get(ByteArray32kCapacity);
  }
  // Reached by values cast from outside the enum.
  throw std::out_of_range("size");
}

}  // namespace Qel::Core
