// Conversions between vectors and directions.
#pragma once

#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {
// Being inline, the namespace need not be named: code in Qel::KitloCore calls these functions
// directly.
inline namespace Utils {

constexpr Vector2i ToV2i(Vector3i v) { return {v.x, v.z}; }
constexpr Vector3i ToV3i(Vector2i v, int32_t y) { return {v.x, y, v.z}; }

// Each overload measures one offset, so the distance between two places needs their difference,
// unlike Vector2i::TaxicabDistance, which takes both points.
constexpr int32_t TaxicabDistance(Vector3i v) { return v.manhattan(); }
constexpr int32_t TaxicabDistance(Vector2i v) { return Vector3i(v.x, v.z).manhattan(); }
constexpr int32_t TaxicabDistance(int32_t x, int32_t y, int32_t z) { return Vector3i(x, y, z).manhattan(); }
constexpr int32_t TaxicabDistance(int32_t x, int32_t z) { return Vector3i(x, z).manhattan(); }

// North has no case because the default already gives its answer, South. Default and None end
// there too, so turning twice brings back only the six real directions: None becomes South and
// then North.
constexpr Direction ToOpposite(Direction direction) {
  switch (direction) {
    case Direction::South:
      return Direction::North;
    case Direction::East:
      return Direction::West;
    case Direction::West:
      return Direction::East;
    case Direction::Up:
      return Direction::Down;
    case Direction::Down:
      return Direction::Up;
    default:
      return Direction::South;
  }
}

// The direction of a straight step of any length. Everything else, zero and diagonals included, is South.
constexpr Direction ToDirrection(Vector3i step) {
  // Each test demands that the other two axes are zero: (0, -3, 0) is Down and (0, 0, 5) is North.
  // A step towards -z matches none of them and gets its South from the last line, so a caller
  // cannot tell it from (2, 0, 1) or a zero step by the result.
  if (step.x == 0 && step.z == 0 && step.y != 0) return step.y < 0 ? Direction::Down : Direction::Up;
  if (step.x == 0 && step.y == 0 && step.z > 0) return Direction::North;
  if (step.y == 0 && step.z == 0 && step.x != 0) return step.x > 0 ? Direction::East : Direction::West;
  return Direction::South;
}

}  // namespace Utils
}  // namespace Qel::KitloCore
