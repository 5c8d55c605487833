// The places in a column of the world from which one can walk away: out of it and of the eight around it, a block up or
// down at a step. Whoever stands elsewhere is on a ledge or an island.
#pragma once

#include <functional>
#include <vector>

#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class OpenGround {
 public:
  using Read = std::function<BlockData(Vector3i)>;  // the block there, seen from the corner of the column

  OpenGround(const Read& read, int top);  // looks below `top` alone
  bool Has(Vector3i place) const { return IsInside(place) && _places[Index(place)]; }

 private:
  static constexpr int LOW = -16, SIDE = 48;

  bool IsInside(Vector3i p) const {
    return p.x >= LOW && p.x < LOW + SIDE && p.z >= LOW && p.z < LOW + SIDE && p.y > 0 && p.y < _top;
  }
  static size_t Index(Vector3i p) { return size_t((p.y * SIDE + p.x - LOW) * SIDE + p.z - LOW); }

  const int _top;
  std::vector<bool> _places;
};

}  // namespace Qel::Quarvo
