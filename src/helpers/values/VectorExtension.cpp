/*
 * Turns float vectors into directions, blocks and points on a plane. The three GetIntermediate
 * functions differ only in the axis number they give Intermediate. Both forms of RoundToV3 go
 * through RoundToV3i and back, so they agree with it on the block.
 */
#include "helpers/values/VectorExtension.h"

#include <cmath>

#include "helpers/values/Conversions.h"

namespace Qel::Quarvo {

namespace {

std::optional<Engine::Vec3> Intermediate(Engine::Vec3 a, Engine::Vec3 b, int axis, float value) {
  float distance = b[axis] - a[axis];
  // Nearly level along this axis, by less than about 0.0003: the division would blow up. A segment
  // that lies in the plane gives nothing too.
  if (distance * distance < 1e-7f) return std::nullopt;
  // The share of the way from a to b: from 2 to 6, the value 3 gives t = 0.25. Both ends count as
  // hits.
  float t = (value - a[axis]) / distance;
  if (t < 0 || t > 1) return std::nullopt;
  return a + (b - a) * t;
}

}  // namespace

Direction ToDirection4(Engine::Vec3 forward) {
  if (std::abs(forward.x) > std::abs(forward.z)) return forward.x > 0 ? Direction::East : Direction::West;
  return forward.z > 0 ? Direction::North : Direction::South;
}

Direction ToDirection6(Engine::Vec3 forward) {
  float x = std::abs(forward.x), y = std::abs(forward.y), z = std::abs(forward.z);
  // Only sizes are compared, the sign comes after: (-2, 2, 2) gives West.
  if (x >= z && x >= y) return forward.x > 0 ? Direction::East : Direction::West;
  if (z >= y) return forward.z > 0 ? Direction::North : Direction::South;
  return forward.y > 0 ? Direction::Up : Direction::Down;
}

bool EqualToByPrecision(Engine::Vec3 a, Engine::Vec3 b, float precision) {
  Engine::Vec3 d = a - b;
  // Strictly less, so a precision of 0 matches nothing, not even equal vectors.
  return std::abs(d.x) < precision && std::abs(d.y) < precision && std::abs(d.z) < precision;
}

float SquareDistanceTo(Engine::Vec3 a, Engine::Vec3 b) { return Engine::SquaredLength(a - b); }

std::optional<Engine::Vec3> GetIntermediateWithXValue(Engine::Vec3 a, Engine::Vec3 b, float x) {
  return Intermediate(a, b, 0, x);
}
std::optional<Engine::Vec3> GetIntermediateWithYValue(Engine::Vec3 a, Engine::Vec3 b, float y) {
  return Intermediate(a, b, 1, y);
}
std::optional<Engine::Vec3> GetIntermediateWithZValue(Engine::Vec3 a, Engine::Vec3 b, float z) {
  return Intermediate(a, b, 2, z);
}

Vector3i RoundToV3i(Engine::Vec3 v) { return {v.x, v.y, v.z}; }

Vector3i RoundToV3i(Engine::Vec3 v, Engine::Vec3 direction) {
  // With d above 0, 2.3 gives 3 and -2.3 gives -2; otherwise 2 and -3. Whole numbers stay.
  auto round = [](float value, float d) { return static_cast<int>(d > 0 ? std::ceil(value) : std::floor(value)); };
  return {round(v.x, direction.x), round(v.y, direction.y), round(v.z, direction.z)};
}

Engine::Vec3 RoundToV3(Engine::Vec3 v) { return ToV3(RoundToV3i(v)); }
Engine::Vec3 RoundToV3(Engine::Vec3 v, Engine::Vec3 direction) { return ToV3(RoundToV3i(v, direction)); }

}  // namespace Qel::Quarvo
