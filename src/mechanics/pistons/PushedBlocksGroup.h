// Which blocks go along when a piston moves, and which it breaks. Computed at once; main thread.
#pragma once

#include <vector>

#include "kitlo/enums/DimensionType.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IWorld;

class PushedBlocksGroup {
 public:
  // `sticky`: the head pulls what it touches.
  PushedBlocksGroup(const IWorld& world, DimensionType dimension, Vector3i piston, Direction face, bool push,
                    bool sticky);
  PushedBlocksGroup(BlockData block, Vector3i position) : ToMove{{position, block}}, CanMove(true) {}  // just one block

  std::vector<BlockInfo> ToMove, ToDestroy;  // each once, in the order in which they were found
  bool CanMove = false;

 private:
  struct Search;
};

namespace PistonBlocksInteractions {
bool IsPushable(ItemId id);
bool IsDestroyable(ItemId id, Direction direction);  // by a push that way
bool IsDropping(ItemId id);                          // what is destroyed drops
constexpr bool IsSticky(ItemId id) { return id == ItemId::Slime; }
}  // namespace PistonBlocksInteractions

}  // namespace Qel::Quarvo
