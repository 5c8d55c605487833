/*
 * Makes blocks fall or break when what held them is gone. CheckFallingBlock collects a column
 * upwards from one cell, gives it to the FallingManager and, if asked, sends each cell under the
 * column's blocks to BreakWhatHungOn. That looks for neighbours which point at the gone block, and
 * DestroyAdheredBlock removes them, with a second look at vines through VinesHasTrunk. The height
 * of the topmost falling block travels along, because vines beside the column are judged by it.
 */
#include "building/support/Support.h"

#include <algorithm>
#include <vector>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/digging/Destruction.h"
#include "building/placing/PaintingController.h"
#include "helpers/values/DirectionExtension.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "simulation/moving/FallingManager.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

bool IsLeverOrButton(ItemId id) { return id == ItemId::Lever || Is::Button(id); }

bool IsLikeVines(const BlockDataPosition& place) { return place.Chunk && place.BlockData().Block().IsLikeVines(); }

// Whether a block around this one may hang on it, such as a torch or vines.
bool CheckAdheredBlock(const BlockDataPosition& place) { return std::ranges::any_of(place.Neighbors6(), IsLikeVines); }

bool CanBeTrunk(const BlockDataPosition& place, bool vines, bool upIsFalling) {
  // Comes before the test for falling, so vines at the edge of the loaded world stay even then.
  if (!place.Chunk) return true;  // blocks that are not loaded count as a hold
  if (upIsFalling) return false;
  return vines ? place.BlockData().ItemId() == ItemId::Vines : place.BlockData().Block().IsCollider();
}

}  // namespace

// True if blocks were handed to the FallingManager; things that merely broke off do not count.
bool Support::CheckFallingBlock(const BlockDataPosition& place, bool checkVines) {
  if (!place.Chunk) return false;
  std::vector<BlockData> blocks;
  std::vector<BlockDataPosition> positions;
  BlockDataPosition at = place;
  BlockData below = place.Down().Chunk ? place.Down().BlockData() : BlockDatas::VoidBlock;
  // Over vines or a torch the column is left alone, and just the check for hanging blocks can
  // follow.
  if (below.ItemId() != ItemId::Vines && !Is::Torch(below.ItemId())) {
    for (; at.Chunk && !at.BlockData().Block().CanLevitate(); at = at.Up()) {
      BlockData current = at.BlockData();
      // This can stop the column just at its first block. After that, below is marked as falling,
      // so the loop runs on to a block that can levitate or to the end of the loaded world.
      if (!Is::GasOrLiquid(below.ItemId()) && !below.IsFalling() && !FBI::DropsGroundedBlock(current, below)) break;
      // Marks a copy: the world is unchanged until the manager gets the list.
      current.SetIsFalling(true);
      blocks.push_back(current);
      positions.push_back(at);
      below = current;
    }
  }
  std::optional<int> fallingDownHeight;
  if (!blocks.empty() && _container.FallingManager()) {
    // The last entry is the highest, since the column was collected upwards.
    fallingDownHeight = positions.back().WorldPos.y;
    _container.FallingManager()->ProcessFallingBlocks(blocks, positions);
    for (const BlockDataPosition& left : positions) Destruction::CheckAndRemoveFire(left);
  }
  if (checkVines) {
    // One cell more than fell, because the loop looks below each entry. If blocks at 10 and 11
    // fall, the entries are 10, 11 and 12, and the cells checked are 9, 10 and 11.
    positions.push_back(at.Chunk ? at : place);
    for (const BlockDataPosition& p : positions) BreakWhatHungOn(p.Down(), fallingDownHeight);
  }
  return fallingDownHeight.has_value();
}

void Support::BreakWhatHungOn(const BlockDataPosition& gone, std::optional<int> fallingDownHeight) {
  if (!gone.Chunk) return;
  // Lanterns come before the early return, which asks just for neighbours like vines.
  CheckLantern(gone);
  if (!CheckAdheredBlock(gone)) return;
  const BlockDataPosition above = gone.Up(), below = gone.Down();
  if (above.Chunk) {
    const BlockData block = above.BlockData();
    // A torch without a direction stands on the ground. Levers and buttons name the side of their
    // hold, so Down means this gone block.
    if ((Is::Torch(block.ItemId()) && block.OverlayDirection() == Direction::None) ||
        (IsLeverOrButton(block.ItemId()) && block.OverlayDirection() == Direction::Down))
      DestroyAdheredBlock(above, fallingDownHeight);
  }
  if (below.Chunk) {
    const BlockData block = below.BlockData();
    if ((block.ItemId() == ItemId::Vines && !VinesHasTrunk(below, false, false)) ||
        (IsLeverOrButton(block.ItemId()) && block.OverlayDirection() == Direction::Up))
      DestroyAdheredBlock(below, fallingDownHeight);
  }
  for (Direction side : All4) {
    // Looks on the far side for a block that points back: for North, the cell to the south whose
    // direction is North. Kinds that cannot hang pass this test too, but DestroyAdheredBlock
    // ignores them.
    const BlockDataPosition beside = gone.Shift(Anti(side));
    if (beside.Chunk && beside.BlockData().OverlayDirection() == side) DestroyAdheredBlock(beside, fallingDownHeight);
  }
}

void Support::DestroyAdheredBlock(const BlockDataPosition& place, std::optional<int> fallingDownHeight) {
  using enum KitloCore::ItemId;
  const BlockData block = place.BlockData();
  // Kept from before the removal, because the drop comes when the cell is already air.
  const ItemId id = block.ItemId();
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  auto drop = [&] {
    if (IDropManager* drops = _container.DropManager())
      drops->DropItem(dimension, place.WorldPos, id, 0, false, false, nullptr, 0);
  };

  if (Is::OneOf<Vines, Garland>(id)) {
    // With a height of 11, a vine at 11 or above gets no hold from a loaded wall, while one at 10
    // is judged by the block now beside it.
    const bool upIsFalling = fallingDownHeight && place.WorldPos.y >= *fallingDownHeight;
    const BlockDataPosition above = place.Up();
    // Vines directly above are hold enough; otherwise the vine's own wall decides. What is removed
    // here drops nothing.
    if ((above.Chunk && CanBeTrunk(above, true, false)) || VinesHasTrunk(place, upIsFalling, false)) return;
    place.SetBlock(BlockDatas::AirBlock, true, true);
  } else if (id == Painting) {
    PaintingController::Remove(place, block);
    drop();
  } else if (Is::Torch(id) || Is::OneOf<Lantern, Wall_Sign, Item_Frame>(id) ||
             Is::OneOf<Ladder, Lever, Stone_Button, Cocoa, Tripwire_Hook, Wooden_Button>(id)) {
    if (ITileEntityManager* entities = _container.TileEntityManager()) {
      if (id == Item_Frame) {
        // The framed item has to spill before the entry is unregistered below.
        if (ITileEntity* frame = entities->FindOrRepair(id, dimension, place.WorldPos))
          SpillContents(*frame, dimension, place.WorldPos, _container);
      }
      entities->UnregisterTileEntity(dimension, block, place.WorldPos);
    }
    place.SetBlock(BlockDatas::AirBlock, true, true);
    drop();
  }
}

// A block that is not like vines counts as held. With checkUpper, vines above or at the wall's
// place are enough as well; the calls in BreakWhatHungOn and DestroyAdheredBlock do without this.
bool Support::VinesHasTrunk(const BlockDataPosition& place, bool upIsFalling, bool checkUpper) {
  if (!place.Chunk) return false;
  const BlockData block = place.BlockData();
  if (!block.Block().IsLikeVines()) return true;
  const BlockDataPosition above = place.Up();
  if (checkUpper && above.Chunk && above.BlockData().ItemId() == ItemId::Vines) return true;
  const Direction side = block.OverlayDirection();
  if (side == Direction::Up || side == Direction::Down) return false;
  const BlockDataPosition trunk = place.Shift(side);
  return CanBeTrunk(trunk, false, upIsFalling) || (checkUpper && CanBeTrunk(trunk, true, upIsFalling));
}

// Lanterns stand on a block, or hang from it.
void Support::CheckLantern(const BlockDataPosition& gone) {
  // Up means that a lantern hangs, so it loses its hold when the block above it goes. With any
  // other direction it stands, and falls to the loss of the block below.
  const BlockDataPosition below = gone.Down(), above = gone.Up();
  if (below.Chunk && below.BlockData().ItemId() == ItemId::Lantern &&
      below.BlockData().OverlayDirection() == Direction::Up)
    DestroyAdheredBlock(below, {});
  if (above.Chunk && above.BlockData().ItemId() == ItemId::Lantern &&
      above.BlockData().OverlayDirection() != Direction::Up)
    DestroyAdheredBlock(above, {});
}

}  // namespace Qel::Quarvo
