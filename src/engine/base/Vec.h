// Vectors and rounding: the light part of the maths, for headers that only store or pass positions.
// +x East, +y up, +z North, left-handed. glm's == compares exactly; use Same() for "equal" in the game's sense.
#pragma once
#include <cmath>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

namespace Qel::Engine {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;

// Halves go to the even neighbour. std::round would put block borders elsewhere.
inline int RoundToInt(float value) { return static_cast<int>(std::lrint(value)); }
inline int RoundToInt(double value) { return static_cast<int>(std::lrint(value)); }
inline int FloorToInt(float value) { return static_cast<int>(std::floor(value)); }
inline int CeilToInt(float value) { return static_cast<int>(std::ceil(value)); }

inline float SquaredLength(Vec2 v) { return v.x * v.x + v.y * v.y; }
inline float SquaredLength(Vec3 v) { return v.x * v.x + v.y * v.y + v.z * v.z; }
inline float SquaredLength(Vec4 v) { return v.x * v.x + v.y * v.y + v.z * v.z + v.w * v.w; }

// Closer than 1e-5.
inline bool Same(Vec2 a, Vec2 b) { return SquaredLength(a - b) < 1e-10f; }
inline bool Same(Vec3 a, Vec3 b) { return SquaredLength(a - b) < 1e-10f; }
inline bool Same(Vec4 a, Vec4 b) { return SquaredLength(a - b) < 1e-10f; }

}  // namespace Qel::Engine
