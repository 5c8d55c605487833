/*
 * Builds the rows for stairs at compile time: every entry passes through one helper that adds the
 * shared shape and actions, and callers get a span over the finished array. Materials differ only
 * in what their own entry names.
 */
#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

// Overwrites these six fields whatever the entry said, so an exception for one material cannot be
// written in its entry. Fields not set here, such as SlabType, keep what the entry or BlockKind
// gives them.
constexpr BlockKind Stairs(BlockKind kind) {
  kind.IsCube = false;
  kind.IsTransparentForLight = true;
  kind.SolidFaces = Solid::Nowhere;
  kind.BlockType = BlockType::Stairs;
  kind.Construct = Actions::ConstructStairs;
  kind.Build = Actions::BuildStairs;
  return kind;
}

// Ids can share an entry only while all their values agree. Moss stone stairs stand apart from
// cobblestone and brick for a blast resistance of 35 instead of 30, nether brick stairs for their
// building sound. Entries without a Hardness, such as the wooden ones, take the default of
// BlockKind. The initialisers must follow the order in which BlockKind declares its fields, or the
// table does not compile.
constexpr BlockKind STAIRS[] = {
    Stairs({.Ids = {ItemId::Stone_Stairs},
            .Hardness = 1.5,
            .Harvest = PICKAXE,
            .MaxDecorId = 6,
            .SoundWhenBlockIsDug = Dig::Stone,
            .BlastResistance = 30,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::Oak_Wood_Stairs, ItemId::Spruce_Wood_Stairs, ItemId::Birch_Wood_Stairs,
                    ItemId::Jungle_Wood_Stairs, ItemId::Acacia_Wood_Stairs, ItemId::Dark_Oak_Wood_Stairs},
            .Harvest = AXE,
            .SoundWhenBlockIsDug = Dig::Wood,
            .BlastResistance = 15,
            .FireEncouragement = 0.05,
            .Flammability = 0.2}),
    Stairs({.Ids = {ItemId::Cobblestone_Stairs, ItemId::Brick_Stairs},
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Stone,
            .BlastResistance = 30,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::Stone_Brick_Stairs},
            .Hardness = 1.5,
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Stone,
            .BlastResistance = 30,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::Nether_Brick_Stairs},
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Stone,
            .SoundWhenBlockIsBuilt = Place::Stone,
            .BlastResistance = 30,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::MossStone_Stairs},
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Stone,
            .BlastResistance = 35,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::Sandstone_Stairs, ItemId::Red_Sandstone_Stairs},
            .Hardness = 0.8,
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Sand,
            .BlastResistance = 4,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::Quartz_Stairs},
            .Hardness = 0.8,
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Stone,
            .BlastResistance = 4,
            .CanBeIgnitedWithFlintAndSteel = false}),
    Stairs({.Ids = {ItemId::Snow_Stairs},
            .Hardness = 0.2,
            .Harvest = PICKAXE,
            .SoundWhenBlockIsDug = Dig::Stone,
            .BlastResistance = 1,
            .CanBeIgnitedWithFlintAndSteel = false}),
};

}  // namespace

std::span<const BlockKind> Kinds::Stairs() { return STAIRS; }

}  // namespace Qel::Quarvo
