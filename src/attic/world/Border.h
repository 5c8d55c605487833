// One side or one corner of a square ring of cells. The eight of a ring cover it once.
#pragma once

#include <vector>

#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class Border {
 public:
  // `size`: how far the ring is from its middle. The signs are -1, 0 or 1; std::invalid_argument: both are 0.
  Border(int size, int signX, int signZ);

  const int Size, SignX, SignZ;
  const std::vector<Vector2i> Cells;  // offsets from the ring's middle
};

}  // namespace Qel::Quarvo
