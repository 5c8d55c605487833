// Names for groups of block kinds, so that rules need no lists of ids. They read nothing but their arguments; a
// blueprint cell reads as air. Any thread.
#pragma once

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct AABBRaycastResult;

namespace Is {

template <ItemId... IDS>
constexpr bool OneOf(ItemId id) {
  return ((id == IDS) || ...);
}

constexpr bool Stairs(ItemId id) {
  using enum KitloCore::ItemId;
  return OneOf<Stone_Stairs, Oak_Wood_Stairs, Cobblestone_Stairs, Brick_Stairs, Stone_Brick_Stairs, Nether_Brick_Stairs,
               MossStone_Stairs, Sandstone_Stairs, Spruce_Wood_Stairs, Birch_Wood_Stairs, Jungle_Wood_Stairs,
               Quartz_Stairs, Acacia_Wood_Stairs, Dark_Oak_Wood_Stairs, Red_Sandstone_Stairs, Snow_Stairs,
               EndStone_Stairs>(id);
}
constexpr bool Slab(ItemId id) {
  return OneOf<ItemId::Stone_Slab, ItemId::Wood_Slab, ItemId::Red_Sandstone_Slab, ItemId::EndStone_Slab>(id);
}

constexpr bool Fence(ItemId id) { return OneOf<ItemId::Oak_Fence, ItemId::EndStone_Fence>(id); }
constexpr bool NetherFence(ItemId id) { return id == ItemId::Nether_Brick_Fence; }
constexpr bool Wall(ItemId id) { return id == ItemId::Cobblestone_Wall; }
constexpr bool FenceWall(ItemId id) { return Fence(id) || NetherFence(id) || Wall(id); }
constexpr bool FenceWallPane(ItemId id) { return Fence(id) || Wall(id); }  // no pane, whatever its name says
constexpr bool FenceGate(ItemId id) {
  using enum KitloCore::ItemId;
  return OneOf<Oak_fence_gate, Spruce_fence_gate, Birch_fence_gate, Jungle_fence_gate, Dark_Oak_fence_gate,
               Acacia_fence_gate>(id);
}
// Blocks that fences join although one can see through them.
constexpr bool FanceAdhesive(ItemId id) { return FenceGate(id) || OneOf<ItemId::Piston, ItemId::Piston_Extension>(id); }
constexpr bool NotFanceAdhesive(ItemId id) {
  using enum KitloCore::ItemId;
  return OneOf<Bed, TNT, Chest, Crafting_Table, Furnace, Burning_Furnace, Cactus, Pumpkin, Melon_block>(id);
}

constexpr bool DoorType(ItemId id) { return OneOf<ItemId::Wooden_door, ItemId::Iron_Door>(id); }
constexpr bool PressurePlate(ItemId id) {
  using enum KitloCore::ItemId;
  return OneOf<Stone_Pressure_Plate, Wooden_Pressure_Plate, Weighted_Pressure_Plate_Light,
               Weighted_Pressure_Plate_Heavy>(id);
}
constexpr bool Button(ItemId id) { return OneOf<ItemId::Stone_Button, ItemId::Wooden_Button>(id); }
// Blocks that a tap uses whatever the player holds, such as those that open a screen.
constexpr bool Operable(ItemId id) {
  using enum KitloCore::ItemId;
  return DoorType(id) || FenceGate(id) || Button(id) ||
         OneOf<Wooden_Trapdoor, Iron_Trapdoor, Lever, Redstone_Repeater_inactive, Redstone_Repeater_active,
               Redstone_Comparator, Daylight_Sensor, Dispenser, Dropper, Hopper, Chest, Furnace, Burning_Furnace,
               Crafting_Table, Enchantment_Table, Brewing_stand, Beacon, Anvil, Bed, Cake_Block, Item_Frame>(id);
}
// Blocks that a second tap puts back as they were. Fences and walls are those to which animals are tied.
constexpr bool Toggled(ItemId id) {
  using enum KitloCore::ItemId;
  return DoorType(id) || FenceGate(id) || FenceWall(id) ||
         OneOf<Wooden_Trapdoor, Iron_Trapdoor, Lever, Redstone_Comparator, Daylight_Sensor>(id);
}
constexpr bool Torch(ItemId id) {
  return OneOf<ItemId::Torch, ItemId::Redstone_Torch_inactive, ItemId::Redstone_Torch_active>(id);
}
constexpr bool TorchForAdheredBlock(ItemId id) { return Torch(id); }
constexpr bool Sign(ItemId id) { return OneOf<ItemId::Standing_Sign, ItemId::Wall_Sign>(id); }

constexpr bool Flower(ItemId id) { return OneOf<ItemId::Dandelion, ItemId::Flower, ItemId::Sunflower>(id); }
constexpr bool Crops(ItemId id) {
  using enum KitloCore::ItemId;
  return OneOf<Crops, Pumpkin_Stem, Melon_Stem, Carrot_Block, Potato_Block, Beetroot_Block>(id);
}
constexpr bool Mushroom(ItemId id) { return OneOf<ItemId::Brown_Mushroom, ItemId::Red_Mushroom>(id); }

constexpr bool Piston(ItemId id) { return OneOf<ItemId::Piston, ItemId::Sticky_Piston>(id); }
constexpr bool PistonBase(ItemId id) { return Piston(id) || id == ItemId::Piston_Extension; }

constexpr bool Liquid(ItemId id) { return OneOf<ItemId::Flowing_Water, ItemId::Flowing_Lava>(id); }
constexpr bool GasOrLiquid(ItemId id) { return id == ItemId::Air || Liquid(id); }
constexpr bool Ore(ItemId id) {  // except the glowing redstone ore
  using enum KitloCore::ItemId;
  return OneOf<Gold_Ore, Iron_Ore, Coal_Ore, Lapis_Lazuli_Ore, Diamond_Ore, Redstone_Ore, Emerald_Ore,
               Nether_Quartz_Ore>(id);
}
constexpr bool End(ItemId id) { return OneOf<ItemId::EndStone, ItemId::EndStone_Brick>(id); }

// --- Groups by variant and state
constexpr bool FernOrTallGrass(BlockData b) {
  if (b.ItemId() == ItemId::Sunflower) return b.DecorId() == 2 || b.DecorId() == 3;
  return b.ItemId() == ItemId::Shrub && (b.DecorId() == 1 || b.DecorId() == 2);
}
constexpr bool DoubleFlower(BlockData b) {
  return b.ItemId() == ItemId::Sunflower && b.DecorId() != 2 && b.DecorId() != 3;
}
constexpr bool FenceOrWallUnder(BlockData b) { return FenceWall(b.ItemId()) || FenceGate(b.ItemId()); }
bool TrapDoorType(BlockData b);
constexpr bool SlabUpsideDown(BlockData b) { return b.AdditionalData() == 1; }

// Whether stairs are upside down, by their additional byte. A placed one has bit 7 set, one made with the land has not.
constexpr bool IsUpStairs(uint8_t additionalData) {
  return additionalData & 0x80 ? (additionalData & 0xF0) != 0x80 : additionalData > 4;
}
constexpr bool StairsCompatible(bool up, uint8_t additionalData) { return up == IsUpStairs(additionalData); }

// Stairs or a slope that stand upside down: their whole side is the upper one.
bool UpsideDown(BlockData b);
// Counts all placed stairs as upside down. Rules ask UpsideDown.
bool StairsLikeBlockUpsideDown(BlockData b);

// Whether the hit lies in the upper half of that cell.
bool UpperPartOfTheBlock(const AABBRaycastResult& hit, Vector3i worldBlockPos);

}  // namespace Is
}  // namespace Qel::Quarvo
