/*
 * Holds the out-of-line part of the vector types: float helpers, addition with dimensions,
 * equality and hash of float vectors, and the text forms. Integer positions build their text
 * through Join, float vectors through their own formatting. Each stream operator prints what
 * ToString returns, so a change of format reaches both.
 */
#include <cmath>
#include <cstdio>
#include <ostream>
#include <stdexcept>

#include "kitlo/math/Vector3f.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::KitloCore {

namespace MathHelper {

// fmod keeps the sign of x, so a negative rest is moved up by m: Mod(-1, 16) is -1 + 16 = 15,
// Mod(17, 16) is 1. Expects a positive m.
float Mod(float x, int32_t m) {
  float rest = std::fmod(x, static_cast<float>(m));
  return rest < 0 ? rest + static_cast<float>(m) : rest;
}

float Pow(float value, float power) { return static_cast<float>(std::pow(double{value}, double{power})); }

float Sqrt(float value) { return std::sqrt(value); }

// Equal bounds are allowed. Not-a-number fails both comparisons and comes back unchanged.
float Clamp(float value, float min, float max) {
  if (min > max) throw std::invalid_argument("<max> must be greater of <min>!");
  if (value > max) value = max;
  return value < min ? min : value;
}

}  // namespace MathHelper

namespace {

// The first number stands apart so that commas come only between numbers.
template <class... Numbers>
std::string Join(int32_t first, Numbers... rest) {
  std::string text = "[" + std::to_string(first);
  ((text += "," + std::to_string(rest)), ...);
  return text + "]";
}

}  // namespace

std::string Vector2i::ToString() const { return Join(x, z); }
std::string Vector3i::ToString() const { return Join(x, y, z); }
// The fixed 0 fills the place of y: chunk 3, -7 in dimension 0 reads "[3,0,-7,0]".
std::string Chunk2i::ToString() const { return Join(Pos.x, 0, Pos.z, static_cast<int>(Dimension)); }
std::string Vector3iD::ToString() const {
  return "[" + Pos.ToString() + "," + std::to_string(static_cast<int>(Dim)) + "]";
}

// The side that has a dimension passes it on: [1,0,0] in dimension 0 plus a bare [0,1,0] is
// [[1,1,0],0].
Vector3iD Vector3iD::operator+(const Vector3iD& b) const {
  if (DimIsSet && b.DimIsSet && Dim != b.Dim) throw std::logic_error("a.Dim != b.Dim");
  return {Pos + b.Pos, DimIsSet ? Dim : b.Dim};
}

bool Vector3f::operator==(const Vector3f& b) const {
  auto same = [](float p, float q) { return p == q || (std::isnan(p) && std::isnan(q)); };
  return same(x, b.x) && same(y, b.y) && same(z, b.z);
}

int Vector3f::GetHashCode() const {
  // 0 and -0 are equal but differ in their bits, so both count as 0 here.
  auto bits = [](float f) { return f == 0 ? 0 : std::bit_cast<int32_t>(f); };
  // y is shifted as unsigned to drop high bits without signed overflow. The shift of z binds
  // tighter than ^.
  return bits(x) ^ static_cast<int32_t>(uint32_t(bits(y)) << 2) ^ bits(z) >> 2;
}

std::string Vector3f::ToString() const {
  auto number = [](float f) {
    // The largest float has 39 digits before the point, so sign, fraction and terminator fit as
    // well.
    char text[64];
    std::snprintf(text, sizeof text, "%.1f", static_cast<double>(f));
    return std::string(text);
  };
  return "(" + number(x) + ", " + number(y) + ", " + number(z) + ")";
}

std::ostream& operator<<(std::ostream& out, const Vector2i& value) { return out << value.ToString(); }
std::ostream& operator<<(std::ostream& out, const Vector3i& value) { return out << value.ToString(); }
std::ostream& operator<<(std::ostream& out, const Chunk2i& value) { return out << value.ToString(); }
std::ostream& operator<<(std::ostream& out, const Vector3iD& value) { return out << value.ToString(); }
std::ostream& operator<<(std::ostream& out, const Vector3f& value) { return out << value.ToString(); }

}  // namespace Qel::KitloCore
