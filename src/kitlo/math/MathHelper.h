// The rounding and remainder rules between float and grid coordinates.
#pragma once

#include <bit>
#include <cstdint>

namespace Qel::KitloCore::MathHelper {

// Nearest whole number, an exact half to the even neighbour. Adding 1.5 * 2^52 leaves it in the low bits.
constexpr int32_t RoundToInt(float value) {
  return static_cast<int32_t>(std::bit_cast<int64_t>(static_cast<double>(value) + 6755399441055744.0));
}

constexpr int32_t Floor(float value) {
  auto whole = static_cast<int32_t>(value);
  return value < 0 && static_cast<float>(whole) > value ? whole - 1 : whole;
}

constexpr int64_t Floor(double value) {
  auto whole = static_cast<int64_t>(value);
  return value < 0 && static_cast<double>(whole) > value ? whole - 1 : whole;
}

// Never negative for a positive m: Mod(-1, 16) is 15.
constexpr int32_t Mod(int32_t x, int32_t m) {
  int32_t rest = x % m;
  return rest < 0 ? rest + m : rest;
}

float Mod(float x, int32_t m);
float Pow(float value, float power);
float Sqrt(float value);
float Clamp(float value, float min, float max);  // throws std::invalid_argument when min > max

// Whole numbers of the grid wrap at 32 bits instead of overflowing.
constexpr int32_t WrapAdd(int32_t a, int32_t b) { return static_cast<int32_t>(uint32_t(a) + uint32_t(b)); }
constexpr int32_t WrapSub(int32_t a, int32_t b) { return static_cast<int32_t>(uint32_t(a) - uint32_t(b)); }
constexpr int32_t WrapMul(int32_t a, int32_t b) { return static_cast<int32_t>(uint32_t(a) * uint32_t(b)); }
constexpr int32_t WrapAbs(int32_t a) { return a < 0 ? WrapSub(0, a) : a; }

}  // namespace Qel::KitloCore::MathHelper
