// Where a ray meets a box.
#pragma once

#include <compare>

#include "world/SurroundingBlock.h"

namespace Qel::Quarvo {

// Ordered and compared by distance alone, so that `hit != AABBRaycastResult::None` asks whether anything was hit.
// Equals compares what was hit.
struct AABBRaycastResult {
  Quarvo::SurroundingBlock SurroundingBlock;  // what was hit; empty for a plain box
  Engine::Vec3 Normal{0};                     // of the face hit, along one axis
  Engine::Vec3 Point{0};
  float Distance = 0;

  static const AABBRaycastResult None;

  int CompareTo(const AABBRaycastResult& other) const;  // not-a-number comes first
  std::weak_ordering operator<=>(const AABBRaycastResult& other) const { return CompareTo(other) <=> 0; }
  bool operator==(const AABBRaycastResult& other) const { return CompareTo(other) == 0; }
  bool Equals(const AABBRaycastResult& other) const;
};

}  // namespace Qel::Quarvo
