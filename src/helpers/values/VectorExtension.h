// Float vectors: which way they point, where they cross a plane, which block they mean. Pure; any thread.
#pragma once

#include <optional>

#include "engine/base/Vec.h"
#include "kitlo/Namespace.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

Direction ToDirection4(Engine::Vec3 forward);  // height is ignored; ties go to z, no length to South
Direction ToDirection6(Engine::Vec3 forward);  // ties go to x, then z; no length to West

bool EqualToByPrecision(Engine::Vec3 a, Engine::Vec3 b, float precision);  // by each component
inline bool EqualTo(Engine::Vec3 a, Engine::Vec3 b) { return EqualToByPrecision(a, b, 0.1f); }
float SquareDistanceTo(Engine::Vec3 a, Engine::Vec3 b);
inline Engine::Vec3 InvertXCoord(Engine::Vec3 v) { return {-v.x, v.y, v.z}; }

// The point between a and b at which x (y, z) has that value.
std::optional<Engine::Vec3> GetIntermediateWithXValue(Engine::Vec3 a, Engine::Vec3 b, float x);
std::optional<Engine::Vec3> GetIntermediateWithYValue(Engine::Vec3 a, Engine::Vec3 b, float y);
std::optional<Engine::Vec3> GetIntermediateWithZValue(Engine::Vec3 a, Engine::Vec3 b, float z);

Vector3i RoundToV3i(Engine::Vec3 v);                          // halves to even
Vector3i RoundToV3i(Engine::Vec3 v, Engine::Vec3 direction);  // up where the direction is positive, else down
Engine::Vec3 RoundToV3(Engine::Vec3 v);
Engine::Vec3 RoundToV3(Engine::Vec3 v, Engine::Vec3 direction);

}  // namespace Qel::Quarvo
