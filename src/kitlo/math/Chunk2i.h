// The key of one column in one dimension: Pos is the column's corner, in blocks.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector2i.h"

namespace Qel::KitloCore {

struct Chunk2i {
  Vector2i Pos;
  DimensionType Dimension = DimensionType::Upper;

  constexpr Chunk2i() = default;
  constexpr Chunk2i(int32_t x, int32_t z, DimensionType dimension) : Pos(x, z), Dimension(dimension) {}
  constexpr Chunk2i(Vector2i pos, DimensionType dimension) : Pos(pos), Dimension(dimension) {}

  constexpr bool operator==(const Chunk2i&) const = default;
  // The product binds tighter than ^, so only the dimension is multiplied. Column (4, -9) in the
  // Nether gives 4 ^ -9 ^ 4 = -9, the same as column (0, -9) in Upper, so equal codes do not mean
  // equal keys.
  constexpr int32_t GetHashCode() const { return Pos.x ^ Pos.z ^ static_cast<int32_t>(Dimension) * 4; }
  std::string ToString() const;  // "[4,0,-9,1]"
};

std::ostream& operator<<(std::ostream& out, const Chunk2i& value);

}  // namespace Qel::KitloCore

template <>
struct std::hash<Qel::KitloCore::Chunk2i> {
  size_t operator()(const Qel::KitloCore::Chunk2i& v) const {
    // Mixing a second time after adding the dimension spreads the same column of two dimensions
    // apart, instead of leaving their hashes one step from each other.
    return Qel::KitloCore::MixHash(Qel::KitloCore::MixHash(v.Pos.x, v.Pos.z) + static_cast<uint16_t>(v.Dimension));
  }
};
