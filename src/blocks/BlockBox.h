// A box inside one block cell: the cell reaches from -0.5 to 0.5, +x is East, +y up, +z North.
#pragma once

#include "engine/base/Vec.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

struct BlockBox {
  Engine::Vec3 Center{0}, Size{1};

  // How high it reaches above the floor of its cell: an upper slab is thin, and yet reaches to the ceiling.
  float Top() const { return 0.5f + Center.y + Size.y / 2; }
  // As carpets and plates: whoever stands on it still fits into two cells.
  bool IsThin() const { return Top() <= 3 / 16.0f; }

  bool operator==(const BlockBox&) const = default;
};

namespace BoundBoxDefaults {
BlockBox SlabLikeBounds(SlabType slabType, float height, int additionalData);
// A thin or short box, flat against the side of the cell that `overlay` names.
BlockBox NonCubeBounds(float width, float height, Direction overlay);
BlockBox ButtonBounds(Direction overlay);
}  // namespace BoundBoxDefaults

}  // namespace Qel::Quarvo
