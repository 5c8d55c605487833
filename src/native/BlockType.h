// The shapes of blocks, and the index lists that the faces of a mesh are sorted into.
#pragma once

#include <cstdint>

namespace Qel::Native {

// The shape of a block, which the mesher and many placement rules read.
enum class BlockType : uint8_t {
  Regular,
  Liquid,
  Cross,
  Flat,
  Bed,
  Door,
  Stairs,
  FlatInMiddle,
  Slab,
  VerticalSlab,
  SlabInMiddle,
  Torch,
  Fire,
  Fence,
  FenceGate,
  BackFace,
  TrapDoor,
  Cocoa,
  LilyPad,
  Sign,
  WallSign,
  FlowerPot,
  Cake,
  Painting,
  GlassPlane,
  ItemFrame,
  Anvil,
  Lever,
  Redstone,
  Redstone_Repeater,
  Button,
  Tripwire_Hook,
  Tripwire,
  Piston,
  PistonHead,
  Cauldron,
  BrewingStand,
  RedstoneComparator,
  Rail,
  Hopper,
  Furniture,
  Slope,
  Lantern,
  Campfire,
  Count
};

// The seventeen index lists of a mesh, each with a material of its own.
enum class SubmeshID : uint8_t {
  Opaque,
  Cutout,
  Transparent,
  Leaves,
  Water,
  Lava,
  Fire,
  Painting,
  GreedyOpaque,
  GreedyCutout,
  GreedyTransparent,
  GreedyLeaves,
  Blueprint,
  BlueprintWater,
  BlueprintLava,
  BlueprintFire,
  BlueprintPainting,
  Count
};
inline constexpr int MAX_SUBMESH_COUNT = int(SubmeshID::Count);

}  // namespace Qel::Native

namespace Qel::Quarvo {
using Native::BlockType;
using Native::SubmeshID;
}  // namespace Qel::Quarvo
