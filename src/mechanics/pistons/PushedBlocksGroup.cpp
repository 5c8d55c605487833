/*
 * Finds what a piston moves and breaks by spreading from the cell in front of it. Each pass asks
 * for the neighbors of the blocks that the pass before has added, until one adds nothing, a block
 * refuses or there are too many. The lists of the group are filled on the way, so after a refusal
 * they hold a part, and CanMove alone tells whether they count.
 */
#include "mechanics/pistons/PushedBlocksGroup.h"

#include <algorithm>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "kitlo/Utils.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace PistonBlocksInteractions {

using enum KitloCore::ItemId;

namespace {

constexpr bool Breaks(ItemId id) {
  return Is::OneOf<Apple, Shrub, Standing_Sign, Wall_Sign, Bed, Stone_Button, Wooden_Button, Cactus, Cocoa, Crops,
                   Iron_Door, Wooden_door, Fire, Flower, Flower_Pot_Block, Ladder, Leaves, Lever, Lily_Pad, Melon_block,
                   Brown_Mushroom, Red_Mushroom, Nether_Wart, Painting, Stone_Pressure_Plate, Wooden_Pressure_Plate,
                   Pumpkin, Redstone, Redstone_Repeater_active, Redstone_Repeater_inactive, Redstone_Comparator,
                   Redstone_Torch_active, Redstone_Torch_inactive, Snow, String, Sugar_Canes, Torch, Tripwire_Hook,
                   Tripwire, Vines, Weighted_Pressure_Plate_Heavy, Weighted_Pressure_Plate_Light, Dead_Bush, Cobweb,
                   Lantern>(id);
}

}  // namespace

bool IsPushable(ItemId id) {
  return !Is::OneOf<Void, Bedrock, Obsidian, Enchantment_Table, Portal, Monster_Spawner, Piston_Extension, Piston_Head,
                    Beacon>(id);
}
// Rails break when moved up or down and are carried sideways. Air and fluids count as destroyable
// too, which is how a row of pushed blocks comes to its end.
bool IsDestroyable(ItemId id, Direction direction) {
  return Breaks(id) || Is::OneOf<Air, Cake_Block, Item_Frame, Flowing_Lava, Flowing_Water>(id) ||
         (IsRail(id) && (direction == Direction::Up || direction == Direction::Down));
}
bool IsDropping(ItemId id) { return Breaks(id) || IsRail(id); }

}  // namespace PistonBlocksInteractions

using namespace PistonBlocksInteractions;

// An aggregate: the constructor of the group fills the fields in their order and leaves out Way,
// which is then computed from Face and IsPush before it.
struct PushedBlocksGroup::Search {
  using Blocks = std::vector<BlockInfo>;

  PushedBlocksGroup& Group;
  const IWorld& World;
  DimensionType Dimension;
  Vector3i Start;
  Direction Face;
  bool IsPush, IsSticky;
  Vector3i Way = IsPush ? ToV3i(Face) : -ToV3i(Face);

  static void Add(Blocks& blocks, const BlockInfo& block) {
    if (std::ranges::find(blocks, block) == blocks.end()) blocks.push_back(block);
  }
  BlockInfo At(Vector3i pos) const { return {pos, World.GetBlock(Dimension, pos)}; }
  bool IsFree(Vector3i pos) const { return !std::ranges::count(Group.ToMove, pos, &BlockInfo::Position); }

  // The blocks that a set of moving ones runs against, and those that it drags along.
  void FindNeighbors(const Blocks& moving, Blocks& toPush, Blocks& toPull) const {
    const auto add = [&](Blocks& blocks, Vector3i pos) {
      if (IsFree(pos)) Add(blocks, At(pos));
    };
    for (const BlockInfo& block : moving) {
      if (PistonBlocksInteractions::IsSticky(block.BlockData.ItemId())) {
        // Slime takes all six sides along. The block ahead is pushed and can stop the move; the
        // other five are pulled and can stay behind.
        for (const Vector3i& side : Vector3i::Directions6) add(side == Way ? toPush : toPull, block.Position + side);
        continue;
      }
      const bool isHead = block.BlockData.ItemId() == ItemId::Piston_Head;
      // A head that is pulled back runs towards its own base. With the base at height 5 facing up,
      // the head at 6 goes to 5, which is Start; as a pushed block that would refuse every pull.
      if (IsPush || !isHead || block.Position + Way != Start) add(toPush, block.Position + Way);
      if (IsSticky && isHead) add(toPull, block.Position - Way);
    }
  }

  // A pull takes the first cell unasked, since IsPushable refuses a head. A push into air puts
  // that cell into ToDestroy and leaves nothing to spread from, so the move is granted after one
  // pass.
  bool Init() {
    const BlockInfo first = At(Start + ToV3i(Face));
    const ItemId id = first.BlockData.ItemId();
    const bool breaks = IsPush && IsDestroyable(id, Face);
    if (IsPush && !breaks && !IsPushable(id)) return false;
    (breaks ? Group.ToDestroy : Group.ToMove).push_back(first);
    return true;
  }

  bool Run() {
    if (!Init()) return false;
    const size_t limit = IsPush ? 12 : 13;  // the limit includes the piston head that is pulled back
    Blocks moving = Group.ToMove;
    for (size_t pass = 0; pass <= limit + 1; ++pass) {
      const size_t before = Group.ToMove.size();
      Blocks toPush, toPull;
      // Emptied here, so that the next pass spreads from new blocks alone.
      FindNeighbors(std::exchange(moving, {}), toPush, toPull);
      const auto take = [&](const BlockInfo& block) {
        Add(moving, block);
        Add(Group.ToMove, block);
      };
      for (const BlockInfo& block : toPush) {
        const ItemId id = block.BlockData.ItemId();
        // One block that cannot give way stops the whole move, and so does the piston itself when
        // slime would push into it.
        if (block.Position == Start || !IsPushable(id)) return false;
        IsDestroyable(id, Face) ? Add(Group.ToDestroy, block) : take(block);
      }
      for (const BlockInfo& block : toPull) {
        const ItemId id = block.BlockData.ItemId();
        if (block.Position == Start) continue;
        // A pulled block that cannot come is left where it is, except beds and signs, which break.
        if (IsPushable(id) && !IsDestroyable(id, Face))
          take(block);
        else if (Is::OneOf<ItemId::Bed, ItemId::Standing_Sign, ItemId::Wall_Sign>(id))
          Add(Group.ToDestroy, block);
      }
      if (Group.ToMove.size() > limit) return false;
      if (Group.ToMove.size() == before) return true;
    }
    // A pass that does not return has added at least one block, so the limit ends the search
    // before the passes run out.
    Core::DebugQel::LogError("Failed to apply piston");
    return false;
  }
};

PushedBlocksGroup::PushedBlocksGroup(const IWorld& world, DimensionType dimension, Vector3i piston, Direction face,
                                     bool push, bool sticky) {
  CanMove = Search{*this, world, dimension, piston, face, push, sticky}.Run();
}

}  // namespace Qel::Quarvo
