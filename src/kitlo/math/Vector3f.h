// Three floats of a record or message. Code that computes uses the engine's Vec3.
#pragma once

#include <iosfwd>
#include <string>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

struct Vector3f {
  static constexpr float Tolerance = 1e-05f;
  static const Vector3f zero;

  float x = 0, y = 0, z = 0;

  constexpr Vector3f() = default;
  constexpr Vector3f(float x, float y, float z = 0) : x(x), y(y), z(z) {}

  bool operator==(const Vector3f& b) const;  // exact, but not-a-number equals itself
  int GetHashCode() const;
  std::string ToString() const;  // "(1.5, 0.0, -2.0)"
};

inline constexpr Vector3f Vector3f::zero{0, 0, 0};

std::ostream& operator<<(std::ostream& out, const Vector3f& value);

}  // namespace Qel::KitloCore
