// How movement takes each kind of block. One table for all; a body holds only what is solid for it alone.
#pragma once

#include <array>

#include "kitlo/enums/ItemId.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

enum class CollisionClass : uint8_t {
  Passable = 0,
  Solid = 1,   // a box of the block's height
  Fence = 2,   // half a block higher than it looks, unless something rests on it; open gates let pass
  Shaped = 3,  // stairs, slabs, doors, trapdoors, snow, cauldrons, slopes
};

class BlockCollisions {
 public:
  CollisionClass Of(ItemId id) const {
    return id == _solid[0] || id == _solid[1] ? CollisionClass::Solid : Table()[uint8_t(id)];
  }
  void SetAdditionalCollider(ItemId id) {  // two at most: the bobber floats on water and lava
    if (id != _solid[0]) _solid[_solid[0] == ItemId::Void ? 0 : 1] = id;
  }

  static bool IsOpenedFence(BlockData block);

 private:
  static const std::array<CollisionClass, 256>& Table();

  std::array<ItemId, 2> _solid{ItemId::Void, ItemId::Void};  // Void: a free slot, since Void is always solid
};

}  // namespace Qel::Quarvo
