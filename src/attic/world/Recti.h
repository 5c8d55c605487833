// A rectangle of block columns. Its lower edges are inside, its upper edges outside; sizes may be negative.
#pragma once

#include <string>

#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

struct Recti {
  int32_t x = 0, z = 0, width = 0, height = 0;

  constexpr Recti() = default;
  constexpr Recti(int32_t x, int32_t z, int32_t width, int32_t height) : x(x), z(z), width(width), height(height) {}
  constexpr Recti(Vector2i position, Vector2i size) : Recti(position.x, position.z, size.x, size.z) {}
  static constexpr Recti MinMaxRect(int32_t xMin, int32_t zMin, int32_t xMax, int32_t zMax) {
    return {xMin, zMin, xMax - xMin, zMax - zMin};
  }

  constexpr int32_t xMax() const { return x + width; }
  constexpr int32_t zMax() const { return z + height; }
  constexpr Vector2i min() const { return {x, z}; }
  constexpr Vector2i max() const { return {xMax(), zMax()}; }
  constexpr Vector2i size() const { return {width, height}; }
  constexpr Vector2i center() const { return {x + width / 2, z + height / 2}; }
  constexpr void SetMin(Vector2i p) { *this = MinMaxRect(p.x, p.z, xMax(), zMax()); }  // the other corner stays
  constexpr void SetMax(Vector2i p) { *this = MinMaxRect(x, z, p.x, p.z); }
  constexpr void SetCenter(Vector2i p) { *this = {p.x - width / 2, p.z - height / 2, width, height}; }

  // With allowInverse a negative size means the range between its ends; without it, an empty rectangle.
  constexpr bool Contains(Vector2i p, bool allowInverse = false) const {
    return IsWithin(p.x, x, xMax(), allowInverse) && IsWithin(p.z, z, zMax(), allowInverse);
  }
  constexpr bool Contains(Vector3i p, bool allowInverse = false) const {
    return Contains(Vector2i(p.x, p.z), allowInverse);
  }
  constexpr bool Overlaps(const Recti& other, bool allowInverse = false) const {
    if (allowInverse) return OrderMinMax(*this).Overlaps(OrderMinMax(other));
    return other.xMax() > x && other.x < xMax() && other.zMax() > z && other.z < zMax();
  }
  static constexpr Recti OrderMinMax(Recti r) {
    if (r.width < 0) r = {r.xMax(), r.z, -r.width, r.height};
    if (r.height < 0) r = {r.x, r.zMax(), r.width, -r.height};
    return r;
  }

  // Converts between the corners and their numbers, 0 or 1 on each axis.
  static constexpr Vector2i NormalizedToPoint(const Recti& r, Vector2i t) {
    return {t.x > 0 ? r.xMax() : r.x, t.z > 0 ? r.zMax() : r.z};
  }
  static constexpr Vector2i PointToNormalized(const Recti& r, Vector2i p) {
    return {Reaches(p.x, r.x, r.width), Reaches(p.z, r.z, r.height)};
  }

  constexpr bool operator==(const Recti&) const = default;
  constexpr int32_t GetHashCode() const { return x ^ int32_t(uint32_t(width) << 2) ^ (z >> 2) ^ (height >> 1); }
  std::string ToString() const {
    return "(x:" + std::to_string(x) + ", z:" + std::to_string(z) + ", width:" + std::to_string(width) +
           ", height:" + std::to_string(height) + ")";
  }

 private:
  static constexpr bool IsWithin(int32_t p, int32_t from, int32_t to, bool allowInverse) {
    return (p >= from && p < to) || (allowInverse && to < from && p <= from && p > to);
  }
  static constexpr int32_t Reaches(int32_t p, int32_t from, int32_t size) {
    return size > 0 ? p >= from + size : size < 0 && p <= from + size;
  }
};

}  // namespace Qel::Quarvo
