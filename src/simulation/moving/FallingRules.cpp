/*
 * Decides from the ids and shapes of blocks whether a falling block passes, comes to rest or
 * breaks. The falling block is first sorted into one of three families, and the tables below list
 * the exceptions of each; whatever they don't list is judged by IsCube. IsStopsFalling joins the
 * answers during the fall, and DropsFallingBlock is asked again at the landing.
 */
#include "blocks/Block.h"
#include "blocks/Is.h"
#include "simulation/moving/FallingManager.h"

namespace Qel::Quarvo {

using enum KitloCore::ItemId;

namespace {

enum class Family { Anvil, Snow, Sand };
Family FamilyOf(BlockData block) {
  // Sand is the rule for everything else that falls, such as Concrete_Powder.
  return block.ItemId() == Anvil ? Family::Anvil : block.ItemId() == Snow ? Family::Snow : Family::Sand;
}

// Snow_Stairs are left out, so they are judged by the other tests.
bool IsStairsOrSlab(ItemId id) { return (Is::Stairs(id) && id != Snow_Stairs) || Is::Slab(id); }

// Blocks that break whatever lands on them.
bool Destroys(Family family, ItemId id) {
  if (IsStairsOrSlab(id) || Is::OneOf<Lily_Pad, Farmland>(id)) return true;
  switch (family) {
    case Family::Anvil:
      return Is::PressurePlate(id) || Is::Sign(id) || Is::DoorType(id) ||
             Is::OneOf<Cake_Block, Iron_Trapdoor, Wooden_Trapdoor, Item_Frame, Bed, Daylight_Sensor, Oak_Fence,
                       Nether_Brick_Fence, EndStone_Fence>(id);
    case Family::Snow:
      return Is::OneOf<Cactus, Iron_Trapdoor, Wooden_Trapdoor, Chest, Enchantment_Table, Sapling, Carpet,
                       EndStone_Fence>(id);
    case Family::Sand:
      return id == Cactus;
  }
  return false;
}

// These carry a falling block even if they are no cube. EndStone_Fence is also in the Snow list of
// Destroys, and that one wins because DropsFallingBlock asks it first.
bool Stops(Family family, ItemId id) {
  if (Is::OneOf<Anvil, Monster_Spawner, Piston_Head>(id)) return true;
  return family == Family::Snow && (Is::FenceGate(id) || Is::OneOf<Nether_Brick_Fence, Oak_Fence, EndStone_Fence>(id));
}

}  // namespace

// Concerns the block in the cell that the fall is about to enter: a yes ends the fall in that
// cell.
bool FBI::DestroysFallingThroughBlock(BlockData fallingBlock, BlockData blockOnSamePosition) {
  const ItemId id = blockOnSamePosition.ItemId();
  if (IsStairsOrSlab(id) || Is::OneOf<Lily_Pad, Daylight_Sensor, EndStone_Fence>(id)) return true;
  return FamilyOf(fallingBlock) == Family::Snow ? Is::Torch(id) || id == Lantern
                                                : Is::OneOf<Oak_Fence, Nether_Brick_Fence>(id);
}

bool FBI::DropsGroundedBlock(BlockData fallingBlock, BlockData groundedBlock) {
  const ItemId id = groundedBlock.ItemId();
  switch (FamilyOf(fallingBlock)) {
    case Family::Anvil:
      return (!groundedBlock.Block().IsCube() && !Stops(Family::Anvil, id)) || id == Cactus ||
             DestroysFallingThroughBlock(fallingBlock, groundedBlock);
    case Family::Snow:
      return Is::OneOf<Shrub, Sunflower, Vines>(id) || Is::Torch(id);
    case Family::Sand:
      return Is::OneOf<Shrub, Sunflower, Vines, Snow, Fire>(id);
  }
  return false;
}

bool FBI::DropsFallingBlock(BlockData fallingBlock, BlockData groundedBlock) {
  const Family family = FamilyOf(fallingBlock);
  const ItemId id = groundedBlock.ItemId();
  if (Destroys(family, id)) return true;
  // What remains carries the falling block if it is a cube, and breaks it if it neither stops it
  // nor gives way.
  return !Stops(family, id) && !groundedBlock.Block().IsCube() && !DropsGroundedBlock(fallingBlock, groundedBlock);
}

// Breaking has priority over giving way. For an Anvil above a Lily_Pad both tests say yes, so the
// anvil does not pass.
bool FBI::AllowFallThrough(BlockData fallingBlock, BlockData groundedBlock) {
  return Is::GasOrLiquid(groundedBlock.ItemId()) ||
         (DropsGroundedBlock(fallingBlock, groundedBlock) && !DropsFallingBlock(fallingBlock, groundedBlock));
}

bool FBI::IsStopsFalling(BlockData fallingBlock, BlockData blockUnder, BlockData blockOnSamePosition) {
  return !AllowFallThrough(fallingBlock, blockUnder) || DestroysFallingThroughBlock(fallingBlock, blockOnSamePosition);
}

}  // namespace Qel::Quarvo
