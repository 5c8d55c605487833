// What a comparator reads from a cake: two for each slice that is gone. Main thread.
#pragma once

#include "mechanics/tiles/IComparatorInput.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class CakeComparatorInput final : public IComparatorInput {
 public:
  explicit CakeComparatorInput(BlockData data) : _level(data.DecorId() * 2 & 0xFE) {}

  uint8_t Level() const override { return _level; }
  void SetLevel(uint8_t value) { _level = value; }

 private:
  uint8_t _level;
};

}  // namespace Qel::Quarvo
