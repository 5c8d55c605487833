// Directions, distances and free cells, as the survivor reckons with them.
#pragma once

#include <string>

#include "blocks/Block.h"
#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"
#include "playtests/suites/WorldSteps.h"

namespace Qel::Quarvo::PlayTests {

inline constexpr Vector3i UP(0, 1, 0);
inline constexpr Vector3i SIDES[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}};

// A block's middle lies at its whole coordinates, so no half is added, and StandNear can round a
// point on a line back to its cell.
inline Engine::Vec3 Middle(Vector3i block) { return {block.x, block.y, block.z}; }

// Squares in 64 bits, since a difference above 46340 would overflow a 32-bit int.
inline int64_t SquaredDistance(Vector3i a, Vector3i b) {
  const Vector3i way = a - b;
  return int64_t(way.x) * way.x + int64_t(way.y) * way.y + int64_t(way.z) * way.z;
}

inline std::string Text(Vector3i p) {
  return std::to_string(p.x) + " " + std::to_string(p.y) + " " + std::to_string(p.z);
}

// Asks only for a collider. Places that must be dry as well need IsWet too.
inline bool IsFree(Vector3i cell) { return !BlockAt(cell).Block().IsCollider(); }
inline bool IsWet(Vector3i cell) { return BlockAt(cell).Block().IsLiquid(); }

}  // namespace Qel::Quarvo::PlayTests
