/*
 * Sorts the block ids into the collision classes by which columns are measured. The table is
 * filled once, on first use, and shared by all bodies; what is solid for one body alone is kept
 * outside it. The class says only which rule applies: for fences and shaped blocks the caller must
 * still look at the block's data, and IsOpenedFence does that for gates.
 */
#include "entities/movement/BlockCollisions.h"

#include "blocks/BlockSet.h"

namespace Qel::Quarvo {

// The 256 entries cover each value of the uint8_t by which Of() indexes, so no lookup can leave
// the array.
const std::array<CollisionClass, 256>& BlockCollisions::Table() {
  using enum KitloCore::ItemId;
  // Gates are listed with the fences whether open or closed, because the table sees only ids.
  // IsOpenedFence tells the two states apart later.
  static constexpr KitloCore::ItemId FENCES[] = {
      Oak_Fence,         Nether_Brick_Fence, Cobblestone_Wall,  EndStone_Fence,      Oak_fence_gate,
      Spruce_fence_gate, Birch_fence_gate,   Jungle_fence_gate, Dark_Oak_fence_gate, Acacia_fence_gate};
  static constexpr KitloCore::ItemId SHAPED[] = {Stone_Stairs,
                                                 Oak_Wood_Stairs,
                                                 Cobblestone_Stairs,
                                                 Brick_Stairs,
                                                 Stone_Brick_Stairs,
                                                 Nether_Brick_Stairs,
                                                 Sandstone_Stairs,
                                                 Spruce_Wood_Stairs,
                                                 Birch_Wood_Stairs,
                                                 Jungle_Wood_Stairs,
                                                 Quartz_Stairs,
                                                 Acacia_Wood_Stairs,
                                                 Dark_Oak_Wood_Stairs,
                                                 Red_Sandstone_Stairs,
                                                 Snow_Stairs,
                                                 EndStone_Stairs,
                                                 MossStone_Stairs,
                                                 Stone_Slab,
                                                 Wood_Slab,
                                                 Red_Sandstone_Slab,
                                                 EndStone_Slab,
                                                 Wooden_door,
                                                 Iron_Door,
                                                 Wooden_Trapdoor,
                                                 Iron_Trapdoor,
                                                 Snow,
                                                 Cauldron,
                                                 SlopeWood,
                                                 SlopeStone,
                                                 SlopeGlass,
                                                 SlopeStainedClay,
                                                 SlopeConcrete,
                                                 SlopeConcretePowder,
                                                 SlopeWoodenPlanks,
                                                 SlopeWool,
                                                 SlopeSpecial};
  // The lambda runs at the first call, when the static is initialised, so BlockSet must be ready
  // by then. Its steps go from general to special, and a later one overrides an earlier one.
  static const std::array<CollisionClass, 256> table = [] {
    std::array<CollisionClass, 256> classes{};
    // The counter is an int because a uint8_t would wrap from 255 to 0 and the loop would not end.
    for (int id = 0; id < 256; ++id)
      if (BlockSet::GetBlock(KitloCore::ItemId(id), 0).IsCollider()) classes[size_t(id)] = CollisionClass::Solid;
    // Set after the loop, so cocoa lets bodies pass whatever its IsCollider() says.
    classes[size_t(Cocoa)] = CollisionClass::Passable;
    // Of() answers Solid for an id found in a slot of _solid, and free slots hold Void. The table
    // has to agree, or the answer for Void would change once both slots are taken.
    classes[size_t(Void)] = CollisionClass::Solid;
    for (KitloCore::ItemId id : FENCES) classes[size_t(id)] = CollisionClass::Fence;
    for (KitloCore::ItemId id : SHAPED) classes[size_t(id)] = CollisionClass::Shaped;
    return classes;
  }();
  return table;
}

// Meant for blocks of class Fence: an id that is not one of the four named here counts as a gate,
// so a stone with non-zero data would pass as open.
bool BlockCollisions::IsOpenedFence(BlockData block) {
  using enum KitloCore::ItemId;
  const KitloCore::ItemId id = block.ItemId();
  // Fences and walls stay closed whatever their data: Cobblestone_Wall with data 1 gives false,
  // Birch_fence_gate with data 1 gives true, and the same gate with 0 gives false.
  return id != Oak_Fence && id != Nether_Brick_Fence && id != Cobblestone_Wall && id != EndStone_Fence &&
         block.AdditionalData() != 0;
}

}  // namespace Qel::Quarvo
