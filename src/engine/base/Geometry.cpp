/*
 * Answers containment, overlap, distance and ray questions for upright boxes and planes.
 */
#include "engine/base/Geometry.h"

#include <algorithm>
#include <glm/common.hpp>
#include <utility>

#include "engine/base/Maths.h"

namespace Qel::Engine {

bool Bounds::Contains(Vec3 p) const {
  return p.x >= Min.x && p.y >= Min.y && p.z >= Min.z && p.x <= Max.x && p.y <= Max.y && p.z <= Max.z;
}
bool Bounds::Overlaps(const Bounds& o) const {
  return o.Min.x <= Max.x && o.Min.y <= Max.y && o.Min.z <= Max.z && Min.x <= o.Max.x && Min.y <= o.Max.y &&
         Min.z <= o.Max.z;
}
// Only ever widens the box. A default Bounds already holds the origin, so a box around points has
// to start from the first of them.
void Bounds::Include(Vec3 point) { Min = glm::min(Min, point), Max = glm::max(Max, point); }
void Bounds::Include(const Bounds& other) { Min = glm::min(Min, other.Min), Max = glm::max(Max, other.Max); }
void Bounds::Grow(Vec3 size) { Min -= size * 0.5f, Max += size * 0.5f; }
Vec3 Bounds::ClosestPoint(Vec3 p) const { return glm::clamp(p, Min, Max); }
float Bounds::SquaredDistance(Vec3 p) const { return SquaredLength(p - ClosestPoint(p)); }

std::optional<float> Bounds::Hit(const Ray& ray) const {
  // The ray is inside the box where its stretches between the three pairs of faces overlap.
  // Starting at 0 rules out boxes behind it and gives 0 from inside.
  float enter = 0, leave = 3.4e38f;
  for (int axis = 0; axis < 3; ++axis) {
    float origin = ray.Origin[axis], direction = ray.Direction[axis];
    if (direction == 0) {  // dividing would give 0/0 for a ray that runs along a face
      if (origin < Min[axis] || origin > Max[axis]) return {};
      continue;
    }
    float a = (Min[axis] - origin) / direction, b = (Max[axis] - origin) / direction;
    // A ray going down an axis meets the upper face first: from 6 with direction -1, faces at 2
    // and 4 give 4 and 2, swapped to 2 and 4.
    if (a > b) std::swap(a, b);
    enter = std::max(enter, a);
    leave = std::min(leave, b);
    if (enter > leave) return {};
  }
  return enter;
}

Plane Plane::Through(Vec3 point, Vec3 normal) {
  normal = Normalize(normal);
  return {normal, -Dot(normal, point)};
}
std::optional<float> Plane::Hit(const Ray& ray) const {
  float slope = Dot(Normal, ray.Direction);
  if (std::abs(slope) < 1e-7f) return {};
  // From height 5 straight down to a plane at height 3, Distance is 2 and slope -1, which gives 2.
  float distance = -Distance(ray.Origin) / slope;
  return distance < 0 ? std::nullopt : std::optional(distance);
}

}  // namespace Qel::Engine
