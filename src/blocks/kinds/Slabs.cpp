/*
 * Builds the rows for slabs at compile time. Each row states only what sets its material apart, a
 * helper adds what slabs have in common, and the finished array goes out as a read-only span.
 */
#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

// Works on its own copy of the row and runs after the row's initialisers, so a value given there
// for one of these fields is overwritten.
constexpr BlockKind Slab(BlockKind kind) {
  kind.IsCube = false;
  kind.IsTransparentForLight = true;
  kind.SlabType = SlabType::Down;
  kind.SolidFaces = Solid::Nowhere;
  kind.BlockType = BlockType::Slab;
  kind.CanReplace = Actions::CanReplaceSlab;
  kind.Construct = Actions::ConstructSlab;
  kind.Build = Actions::BuildAnywhere;
  return kind;
}

constexpr BlockKind SLABS[] = {
    Slab({.Ids = {ItemId::Stone_Slab},
          .Harvest = PICKAXE,
          .MaxDecorId = 7,
          .SoundWhenBlockIsDug = Dig::Stone,
          .BlastResistance = 30,
          .CanBeIgnitedWithFlintAndSteel = false}),
    Slab({.Ids = {ItemId::Wood_Slab},
          .Harvest = AXE,
          .MaxDecorId = 5,
          .SoundWhenBlockIsDug = Dig::Wood,
          .BlastResistance = 15,
          .FireEncouragement = 0.05,
          .Flammability = 0.2}),
    Slab({.Ids = {ItemId::Red_Sandstone_Slab},
          .Harvest = PICKAXE,
          .SoundWhenBlockIsDug = Dig::Stone,
          .BlastResistance = 30,
          .CanBeIgnitedWithFlintAndSteel = false}),
};

}  // namespace

std::span<const BlockKind> Kinds::Slabs() { return SLABS; }

}  // namespace Qel::Quarvo
