// A block position or a step between blocks: +x is East, +y up, +z North. Arithmetic wraps at 32 bits.
#pragma once

#include "kitlo/math/Vector2i.h"

namespace Qel::KitloCore {

// The constructors overload on int and float, so all three arguments must share one of these
// types: a mix such as (1, 2.0f, 3) is ambiguous and does not compile.
struct Vector3i {
  int32_t x = 0, y = 0, z = 0;

  constexpr Vector3i() = default;
  constexpr Vector3i(int32_t x, int32_t y, int32_t z) : x(x), y(y), z(z) {}
  // Two arguments are x and z, and y stays 0: Vector3i(3, -7) is [3,0,-7].
  constexpr Vector3i(int32_t x, int32_t z) : x(x), z(z) {}
  constexpr Vector3i(float x, float y, float z)
      : x(MathHelper::RoundToInt(x)), y(MathHelper::RoundToInt(y)), z(MathHelper::RoundToInt(z)) {}

  static const Vector3i Zero, One, Forward, Back, Up, Down, Left, Right;
  static const Vector3i ForwardLeft, ForwardRight, BackLeft, BackRight;
  // An ordinary value to the operators: Undefined + Up wraps y and no longer equals Undefined.
  // Compare before computing.
  static const Vector3i Undefined;  // no position

  static const Vector3i Directions4[4];            // Right, Left, Forward, Back
  static const Vector3i Directions6[6];            // Right, Left, Forward, Back, Up, Down
  // Even indexes are the straight directions, odd ones the diagonals. The opposite of index i is
  // (i + 4) % 8: 1 is ForwardRight, 5 is BackLeft.
  static const Vector3i Directions8xz[8];          // the horizontal ring, clockwise from Forward
  // A diagonal step is 10 / sqrt(2) = 7.07 on each axis, kept as 7.
  static const Vector3i Directions8xzCircle10[8];  // the same ring on a circle of radius 10
  // The centre is left out, hence 26. Ring index i has its neighbour above at i + 9 and the one
  // below at i + 18: 2 is {1, 0, 0}, 11 is {1, 1, 0} and 20 is {1, -1, 0}.
  static const Vector3i Directions27[26];          // the ring, Up, the ring above, Down, the ring below

  constexpr bool operator==(const Vector3i&) const = default;
  constexpr Vector3i operator+(Vector3i b) const {
    return {MathHelper::WrapAdd(x, b.x), MathHelper::WrapAdd(y, b.y), MathHelper::WrapAdd(z, b.z)};
  }
  constexpr Vector3i operator-(Vector3i b) const {
    return {MathHelper::WrapSub(x, b.x), MathHelper::WrapSub(y, b.y), MathHelper::WrapSub(z, b.z)};
  }
  // Moves horizontally; the two-argument constructor gives the step a y of 0, so the height stays.
  constexpr Vector3i operator+(Vector2i b) const { return *this + Vector3i(b.x, b.z); }
  constexpr Vector3i operator-(Vector2i b) const { return *this - Vector3i(b.x, b.z); }
  // Subtracting from zero takes the wrapping path, so INT32_MIN stays INT32_MIN instead of
  // overflowing.
  constexpr Vector3i operator-() const { return Vector3i() - *this; }
  constexpr Vector3i operator*(int32_t b) const {
    return {MathHelper::WrapMul(x, b), MathHelper::WrapMul(y, b), MathHelper::WrapMul(z, b)};
  }
  // Three floats in the braces select the rounding constructor. A float holds whole numbers
  // exactly only up to 16777216, so larger coordinates can shift even when b is 1.
  constexpr Vector3i operator*(float b) const {  // rounds each component
    return {static_cast<float>(x) * b, static_cast<float>(y) * b, static_cast<float>(z) * b};
  }
  // Rounds instead of cutting off, also for a whole divisor: 7 / 4 is 7 * 0.25 = 1.75 and becomes
  // 2. b must not be 0.
  constexpr Vector3i operator/(float b) const { return *this * (1 / b); }
  constexpr Vector3i& operator+=(Vector3i b) { return *this = *this + b; }
  constexpr Vector3i& operator-=(Vector3i b) { return *this = *this - b; }

  // Exact while the sum fits 32 bits: [46340,0,0] gives 2147395600, but 46341 squared is past
  // INT32_MAX and wraps.
  constexpr int32_t sqrMagnitude() const {
    return MathHelper::WrapAdd(MathHelper::WrapAdd(MathHelper::WrapMul(x, x), MathHelper::WrapMul(y, y)),
                               MathHelper::WrapMul(z, z));
  }
  // Shares the range of sqrMagnitude; Distance reaches further.
  float magnitude() const { return MathHelper::Sqrt(static_cast<float>(sqrMagnitude())); }
  constexpr int32_t manhattan() const {
    return MathHelper::WrapAdd(MathHelper::WrapAdd(MathHelper::WrapAbs(x), MathHelper::WrapAbs(y)),
                               MathHelper::WrapAbs(z));
  }

  // The squares are formed in float, so they do not wrap for long distances; the price is that
  // large results are rounded. The subtraction before them still wraps.
  static constexpr float SqrDistance(Vector3i a, Vector3i b) {
    Vector3i d = a - b;
    auto dx = static_cast<float>(d.x), dy = static_cast<float>(d.y), dz = static_cast<float>(d.z);
    return dx * dx + dy * dy + dz * dz;
  }
  static float Distance(Vector3i a, Vector3i b) { return MathHelper::Sqrt(SqrDistance(a, b)); }
  // Steps along the axes: from [1,2,3] to [4,0,3] it is 3 + 2 + 0 = 5.
  static constexpr int32_t TaxicabDistance(Vector3i a, Vector3i b) { return (a - b).manhattan(); }

  // The order of the components matters: [1,2,3] gives 397 ^ 2 = 399, then 399 * 397 = 158403,
  // then ^ 3 = 158400.
  constexpr int32_t GetHashCode() const { return MathHelper::WrapMul(MathHelper::WrapMul(x, 397) ^ y, 397) ^ z; }
  std::string ToString() const;  // "[3,64,-7]"
};

// The struct is incomplete inside its own braces, so its constants are only declared there and
// defined here. The named directions must come before the tables that copy them.
inline constexpr Vector3i Vector3i::Zero{0, 0, 0};
inline constexpr Vector3i Vector3i::One{1, 1, 1};
inline constexpr Vector3i Vector3i::Forward{0, 0, 1};
inline constexpr Vector3i Vector3i::Back{0, 0, -1};
inline constexpr Vector3i Vector3i::Up{0, 1, 0};
inline constexpr Vector3i Vector3i::Down{0, -1, 0};
inline constexpr Vector3i Vector3i::Left{-1, 0, 0};
inline constexpr Vector3i Vector3i::Right{1, 0, 0};
inline constexpr Vector3i Vector3i::ForwardLeft{-1, 0, 1};
inline constexpr Vector3i Vector3i::ForwardRight{1, 0, 1};
inline constexpr Vector3i Vector3i::BackLeft{-1, 0, -1};
inline constexpr Vector3i Vector3i::BackRight{1, 0, -1};
inline constexpr Vector3i Vector3i::Undefined{INT32_MAX, INT32_MAX, INT32_MAX};
inline constexpr Vector3i Vector3i::Directions4[4] = {Right, Left, Forward, Back};
inline constexpr Vector3i Vector3i::Directions6[6] = {Right, Left, Forward, Back, Up, Down};
inline constexpr Vector3i Vector3i::Directions8xz[8] = {Forward, ForwardRight, Right, BackRight,
                                                        Back,    BackLeft,     Left,  ForwardLeft};
inline constexpr Vector3i Vector3i::Directions8xzCircle10[8] = {{0, 0, 10},  {7, 0, 7},   {10, 0, 0},  {7, 0, -7},
                                                                {0, 0, -10}, {-7, 0, -7}, {-10, 0, 0}, {-7, 0, 7}};
inline constexpr Vector3i Vector3i::Directions27[26] = {
    {0, 0, 1},  {1, 0, 1},  {1, 0, 0},  {1, 0, -1}, {0, 0, -1},  {-1, 0, -1}, {-1, 0, 0},   {-1, 0, 1},               //
    {0, 1, 0},  {0, 1, 1},  {1, 1, 1},  {1, 1, 0},  {1, 1, -1},  {0, 1, -1},  {-1, 1, -1},  {-1, 1, 0},  {-1, 1, 1},  //
    {0, -1, 0}, {0, -1, 1}, {1, -1, 1}, {1, -1, 0}, {1, -1, -1}, {0, -1, -1}, {-1, -1, -1}, {-1, -1, 0}, {-1, -1, 1}};

std::ostream& operator<<(std::ostream& out, const Vector3i& value);

}  // namespace Qel::KitloCore

template <>
struct std::hash<Qel::KitloCore::Vector3i> {
  // Separate from GetHashCode, so the two values must not be mixed. y is added as unsigned: -1
  // adds 4294967295 and is not sign-extended to 64 bits.
  size_t operator()(const Qel::KitloCore::Vector3i& v) const {
    return Qel::KitloCore::MixHash(Qel::KitloCore::MixHash(v.x, v.z) + static_cast<uint32_t>(v.y));
  }
};
