/*
 * Draws random cells around a point until one lies in the field. GetNearRandomPosition takes
 * candidates from the virtual GetRandomPosition and leaves the verdict to its own distance test
 * and to Check, so a candidate may be rough. CircleBoundaries supplies both methods for a disc.
 */
#include "attic/world/Boundaries.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "core/RandomManager.h"

namespace Qel::Quarvo {

namespace {

std::string Text(float value) {
  std::ostringstream out;
  out << value;
  return out.str();
}

}  // namespace

Vector2i BoundariesBase::GetNearRandomPosition(Vector2i pos, float maxDist, float minDist) const {
  Vector2i shift;
  for (int attempt = 0; attempt <= 100; ++attempt) {
    shift = GetRandomPosition(pos, maxDist, minDist) - pos;
    const float distance = shift.magnitude();
    // The distance is measured again because cutting to whole cells can change it: from x = 3 a
    // step of -0.5 lands on 2, which is 1 away.
    if (distance >= minDist && distance <= maxDist && Check(pos + shift)) return pos + shift;
  }
  // Reached after 101 failed draws, which is certain when minDist is above maxDist.
  throw BoundariesException("counter > 100\n" + ToString() + " minDist=" + Text(minDist) + " maxDist=" + Text(maxDist) +
                            " pos=" + pos.ToString() + " shift=" + shift.ToString());
}

bool CircleBoundaries::Check(Vector2i pos) const {
  return pos != Vector2i::Undefined && (pos - Center()).magnitude() <= _radius;
}

Vector2i CircleBoundaries::GetRandomPosition(Vector2i pos, float maxDist, float minDist) const {
  using Core::RandomManager::NextFloat;
  float farthest = std::max(maxDist, 0.0f);
  const float nearest = std::max(std::min(minDist, farthest), 0.0f);
  const Vector2i d = pos - Center();
  const double m = d.magnitude();
  if (m >= farthest && _radius < farthest + m && m > 0) {  // the circle around pos reaches over the edge
    const double angle = std::acos(std::min(1.0, 2 * farthest / m)) + std::acos(std::clamp(d.x / m, -1.0, 1.0));
    auto away = [&](double r) { return std::hypot(r * std::cos(angle) - d.x, r * std::sin(angle) - d.z); };
    farthest = float(std::max(away(m - farthest), away(m + farthest)));
  }
  const float u1 = NextFloat(), u2 = NextFloat();
  // dx is spread evenly over -r to r, and dz completes the right triangle: r = 10 and u2 = 0.2
  // give dx = 6 and dz = 8 or -8.
  const float r = nearest + (farthest - nearest) * u1, dx = r * (1 - 2 * u2);
  const float dz = std::sqrt(std::max(0.0f, r * r - dx * dx)) * float(Core::RandomManager::RandomSign());
  return {int(float(pos.x) + dx), int(float(pos.z) + dz)};
}

std::string CircleBoundaries::ToString() const { return "c=" + Center().ToString() + " r=" + Text(_radius); }

}  // namespace Qel::Quarvo
