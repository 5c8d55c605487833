// A block position that may carry its dimension.
#pragma once

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {

struct Vector3iD {
  static constexpr auto NO_DIMENSION = static_cast<DimensionType>(-32768);

  Vector3i Pos;
  DimensionType Dim = NO_DIMENSION;
  bool DimIsSet = false;  // no part of equality

  constexpr Vector3iD() = default;
  constexpr explicit Vector3iD(Vector3i pos) : Pos(pos) {}
  constexpr Vector3iD(Vector3i pos, DimensionType dim) : Pos(pos), Dim(dim), DimIsSet(true) {}
  constexpr Vector3iD(int32_t x, int32_t y, int32_t z, DimensionType dim) : Vector3iD(Vector3i(x, y, z), dim) {}
  constexpr explicit Vector3iD(Chunk2i chunkPos)
      : Vector3iD(Vector3i(chunkPos.Pos.x, chunkPos.Pos.z), chunkPos.Dimension) {}

  constexpr int32_t x() const { return Pos.x; }
  constexpr int32_t y() const { return Pos.y; }
  constexpr int32_t z() const { return Pos.z; }

  constexpr bool operator==(const Vector3iD& b) const { return Pos == b.Pos && Dim == b.Dim; }
  // Throws std::logic_error when both have a dimension and they differ. The result always counts as set, even when
  // neither had a dimension; so does the negation, which makes a - b stricter than a + b.
  Vector3iD operator+(const Vector3iD& b) const;
  Vector3iD operator+(Vector3i b) const { return *this + Vector3iD(b); }
  Vector3iD operator-(const Vector3iD& b) const { return *this + -b; }
  Vector3iD operator-(Chunk2i b) const { return *this - Vector3iD(b); }
  constexpr Vector3iD operator-() const { return {-Pos, Dim}; }

  constexpr int32_t GetHashCode() const {
    return MathHelper::WrapMul(Pos.GetHashCode(), 397) ^ static_cast<int32_t>(Dim);
  }
  std::string ToString() const;  // "[[3,64,-7],0]"
};

inline Vector3iD operator+(Vector3i a, const Vector3iD& b) { return Vector3iD(a) + b; }

std::ostream& operator<<(std::ostream& out, const Vector3iD& value);

}  // namespace Qel::KitloCore

template <>
struct std::hash<Qel::KitloCore::Vector3iD> {
  size_t operator()(const Qel::KitloCore::Vector3iD& v) const {
    return Qel::KitloCore::MixHash(std::hash<Qel::KitloCore::Vector3i>()(v.Pos) + static_cast<uint16_t>(v.Dim));
  }
};
