// The contents of a block beyond its eight bytes, as it stands in saves and travels to peers.
#pragma once

#include <cstdint>
#include <vector>

#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

struct TileEntityRecord {
  static constexpr size_t HEAD = 13;  // bytes

  ItemId Block = ItemId::Air;
  std::vector<uint8_t> Payload;  // a version byte, the place in the world, then what the kind needs

  Vector3i Place() const;  // std::out_of_range when there is none
  bool operator==(const TileEntityRecord&) const = default;
};

}  // namespace Qel::Quarvo
