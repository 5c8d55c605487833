// Small conversions between places, vectors and numbers. Pure; any thread. Coordinates and indices are not checked.
#pragma once

#include <cmath>

#include "engine/base/Vec.h"
#include "kitlo/Namespace.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3f.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {
inline namespace Utils {

// --- A block inside its column of 16 x 128 x 16 as one number: z fastest, then x, then y.
constexpr int XyzToIndex(int x, int y, int z) { return z + 16 * x + 256 * y; }
constexpr int XyzToIndex(Vector3i pos) { return XyzToIndex(pos.x, pos.y, pos.z); }
constexpr int ToIndex(Vector3i pos) { return XyzToIndex(pos); }
constexpr Vector3i ToV3i(int index) { return {index >> 4 & 15, index >> 8, index & 15}; }
// --- A cell of the column seen from above.
constexpr int XzToIndex(int x, int z) { return z + 16 * x; }
constexpr Vector2i ToXz(int index) { return {index >> 4, index & 15}; }

// --- Vectors. Blocks are found by rounding, halves to even; columns by cutting off.
inline Engine::Vec3 ToV3(Vector3i v) { return {v.x, v.y, v.z}; }
inline Engine::Vec3 ToV3(Vector3f v) { return {v.x, v.y, v.z}; }
inline Engine::Vec3 ToV3(Vector2i v, int y) { return {v.x, y, v.z}; }
inline Vector3f ToV3f(Engine::Vec3 v) { return {v.x, v.y, v.z}; }
inline Vector3i ToV3i(Engine::Vec3 v) { return {v.x, v.y, v.z}; }
inline Vector3i FloorToV3i(Engine::Vec3 v) {
  return {static_cast<int>(std::floor(v.x)), static_cast<int>(std::floor(v.y)), static_cast<int>(std::floor(v.z))};
}
inline Vector2i ToV2i(Engine::Vec3 v) { return {static_cast<int>(v.x), static_cast<int>(v.z)}; }
inline Engine::Vec2 ToV2(Engine::Vec3 v) { return {v.x, v.z}; }
constexpr Vector3i Scale(Vector3i a, Vector3i b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
constexpr Vector3iD WithDim(Vector3i pos, DimensionType dim) { return {pos, dim}; }

// --- Directions. What is no direction is no step.
constexpr Vector3i ToV3i(Direction direction) {
  constexpr Vector3i STEPS[] = {{0, 0, -1}, {1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {}, {}};
  return STEPS[static_cast<int>(direction) & 7];
}
inline Engine::Vec3 ToV3(Direction direction) { return ToV3(ToV3i(direction)); }
constexpr Direction ToLightTileDir(Vector3i v) {  // the face that looks back along v; None for what is no unit step
  for (Direction direction :
       {Direction::South, Direction::East, Direction::North, Direction::West, Direction::Up, Direction::Down})
    if (ToV3i(direction) == -v) return direction;
  return Direction::None;
}
constexpr uint8_t ToLuminance(Direction direction) {  // how bright a face looks, by where it looks
  constexpr uint8_t BY_FACE[] = {220, 190, 220, 190, 255, 95, 240, 240};
  return BY_FACE[static_cast<int>(direction) & 7];
}

}  // namespace Utils
}  // namespace Qel::Quarvo
