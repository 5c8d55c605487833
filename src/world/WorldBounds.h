// How far the world reaches. It has no edge to be seen, but blocks farther away could no longer be counted. Places that
// come from files, peers or arithmetic are checked before anybody goes there.
#pragma once

#include <cmath>

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo::WorldBounds {

inline constexpr int FARTHEST = 2'000'000'000;

constexpr bool Contain(KitloCore::Vector3i place) {
  auto isNear = [](int at) { return at >= -FARTHEST && at <= FARTHEST; };
  return isNear(place.x) && isNear(place.y) && isNear(place.z);
}
inline bool Contain(Engine::Vec3 place) {  // false for NaN
  auto isNear = [](float at) { return std::abs(at) <= float(FARTHEST); };
  return isNear(place.x) && isNear(place.y) && isNear(place.z);
}

}  // namespace Qel::Quarvo::WorldBounds
