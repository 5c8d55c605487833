// A column position or any other horizontal pair: +x is East, +z is North. Arithmetic wraps at 32 bits.
#pragma once

#include <iosfwd>
#include <string>

#include "kitlo/Namespace.h"
#include "kitlo/math/Hash.h"
#include "kitlo/math/MathHelper.h"

namespace Qel::KitloCore {

struct Vector2i {
  int32_t x = 0, z = 0;

  constexpr Vector2i() = default;
  constexpr Vector2i(int32_t x, int32_t z) : x(x), z(z) {}
  // Cuts towards zero, unlike Vector3i, which rounds.
  constexpr Vector2i(float x, float z) : x(static_cast<int32_t>(x)), z(static_cast<int32_t>(z)) {}

  // Only declared here, since the type is still incomplete inside its own body; the constexpr
  // values follow the struct.
  static const Vector2i Zero, One, Forward, Back, Left, Right;
  static const Vector2i Undefined;      // no position
  static const Vector2i Directions[4];  // Forward, Back, Right, Left

  constexpr bool operator==(const Vector2i&) const = default;
  constexpr Vector2i operator+(Vector2i b) const { return {MathHelper::WrapAdd(x, b.x), MathHelper::WrapAdd(z, b.z)}; }
  constexpr Vector2i operator-(Vector2i b) const { return {MathHelper::WrapSub(x, b.x), MathHelper::WrapSub(z, b.z)}; }
  // Wraps like the subtraction it uses, so INT32_MIN stays INT32_MIN.
  constexpr Vector2i operator-() const { return Vector2i() - *this; }
  constexpr Vector2i operator*(int32_t b) const { return {MathHelper::WrapMul(x, b), MathHelper::WrapMul(z, b)}; }
  constexpr Vector2i& operator+=(Vector2i b) { return *this = *this + b; }
  constexpr Vector2i& operator-=(Vector2i b) { return *this = *this - b; }

  // Exact while both components lie within -32767 to 32767, where the sum is at most 2147352578.
  // Beyond that it can wrap: (50000, 0) gives -1794967296. The same range holds for magnitude(),
  // while SqrDistance squares in float and does not wrap there.
  constexpr int32_t sqrMagnitude() const {
    return MathHelper::WrapAdd(MathHelper::WrapMul(x, x), MathHelper::WrapMul(z, z));
  }
  float magnitude() const { return MathHelper::Sqrt(static_cast<float>(sqrMagnitude())); }

  // Subtracts as integers before going to float, which keeps neighbours apart far from the origin:
  // 20000001 and 20000000 differ by 1 here, but would be the same number as floats.
  static constexpr float SqrDistance(Vector2i a, Vector2i b) {
    auto dx = static_cast<float>((a - b).x), dz = static_cast<float>((a - b).z);
    return dx * dx + dz * dz;
  }
  static float Distance(Vector2i a, Vector2i b) { return MathHelper::Sqrt(SqrDistance(a, b)); }
  static constexpr int32_t TaxicabDistance(Vector2i a, Vector2i b) {
    return MathHelper::WrapAdd(MathHelper::WrapAbs((a - b).x), MathHelper::WrapAbs((a - b).z));
  }

  // The shift is done unsigned so that high bits of z simply drop out. [5,-2] gives 5 ^ -8 = -3,
  // and [1,-1] gives 1 ^ -4 = -3 as well.
  constexpr int32_t GetHashCode() const { return x ^ static_cast<int32_t>(uint32_t(z) << 2); }
  std::string ToString() const;  // "[5,-2]"
};

inline constexpr Vector2i Vector2i::Zero{0, 0};
inline constexpr Vector2i Vector2i::One{1, 1};
inline constexpr Vector2i Vector2i::Forward{0, 1};
inline constexpr Vector2i Vector2i::Back{0, -1};
inline constexpr Vector2i Vector2i::Left{-1, 0};
inline constexpr Vector2i Vector2i::Right{1, 0};
// Compare with this before any arithmetic: adding One wraps both components to INT32_MIN, which no
// longer equals Undefined.
inline constexpr Vector2i Vector2i::Undefined{INT32_MAX, INT32_MAX};
// The index is not a Direction number: entry 0 points north, while Direction 0 is South.
inline constexpr Vector2i Vector2i::Directions[4] = {Forward, Back, Right, Left};

std::ostream& operator<<(std::ostream& out, const Vector2i& value);

}  // namespace Qel::KitloCore

template <>
struct std::hash<Qel::KitloCore::Vector2i> {
  // Packs x and z into separate halves of 64 bits before mixing, so swapping the two makes a
  // different input.
  size_t operator()(Qel::KitloCore::Vector2i v) const { return Qel::KitloCore::MixHash(v.x, v.z); }
};
