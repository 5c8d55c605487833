// What a comparator can read: how full a container is, or the state of a cake or a frame.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

class IComparatorInput {
 public:
  virtual ~IComparatorInput() = default;
  virtual uint8_t Level() const = 0;  // 0 to 15
};

}  // namespace Qel::Quarvo
