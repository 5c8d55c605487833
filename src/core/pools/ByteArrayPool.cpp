#include "core/pools/ByteArrayPool.h"

#include <stdexcept>

namespace Qel::Core {

Pooled<ByteArray> ByteArrayPool::Get(ByteArraySize size) {
  switch (size) {
    case ByteArraySize::S400K:
      return Get(DEFAULT_SIZE);
    case ByteArraySize::SBlocks:
    case ByteArraySize::S256K:
      return Get(262144);
    case ByteArraySize::S32K:
      return Get(32768);
  }
  throw std::out_of_range("size");
}

}  // namespace Qel::Core
