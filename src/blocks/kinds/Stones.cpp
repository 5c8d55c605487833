/*
 * Supplies the registry rows for stone-like blocks, from plain stone to concrete powder, as a
 * constant table behind a span. The rows are written out in full without a shared helper, so a
 * field that is left out has the default of BlockKind.
 */
#include <limits>

#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

// Bedrock is marked as not destroyable and also has a huge hardness. Dividing the largest float by
// 40 leaves room: the hardness can be multiplied by up to 40 before it overflows to infinity.
// Concrete powder needs a row apart from concrete because it has its own Build action, cannot
// levitate and resists blasts with 0.5 instead of 1.8.
constexpr BlockKind STONES[] = {
    {.Ids = {ItemId::Stone},
     .Hardness = 1.5,
     .Harvest = PICKAXE,
     .MaxDecorId = 6,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 30,
     .SilkTouch = true},
    {.Ids = {ItemId::Cobblestone, ItemId::Bricks, ItemId::Moss_Stone, ItemId::Nether_Brick, ItemId::Red_Nether_Brick},
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 30},
    {.Ids = {ItemId::Bedrock},
     .IsDestroyable = false,
     .Hardness = std::numeric_limits<float>::max() / 40,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 180000000},
    {.Ids = {ItemId::Sandstone, ItemId::Red_Sandstone},
     .Hardness = 0.8,
     .Harvest = PICKAXE,
     .MaxDecorId = 2,
     .SoundWhenBlockIsDug = Dig::Sand,
     .BlastResistance = 4},
    {.Ids = {ItemId::Obsidian},
     .Hardness = 50,
     .Harvest = DIAMOND_PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 6000,
     .Ignite = Actions::IgniteObsidian},
    {.Ids = {ItemId::Netherrack},
     .Hardness = 0.4,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 2},
    {.Ids = {ItemId::Stone_Bricks},
     .Hardness = 1.5,
     .Harvest = PICKAXE,
     .MaxDecorId = 3,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 30},
    {.Ids = {ItemId::Stained_Clay},
     .Hardness = 1.25,
     .Harvest = PICKAXE,
     .MaxDecorId = 15,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 4.2},
    {.Ids = {ItemId::Hardened_Clay},
     .Hardness = 1.25,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 30},
    {.Ids = {ItemId::Magma_Block},
     .Hardness = 0.4,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 2,
     .LightLevel = 3},
    {.Ids = {ItemId::Concrete},
     .Hardness = 1.25,
     .Harvest = PICKAXE,
     .MaxDecorId = 15,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 1.8},
    {.Ids = {ItemId::Concrete_Powder},
     .Hardness = 1.25,
     .Harvest = PICKAXE,
     .CanLevitate = false,
     .MaxDecorId = 15,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 0.5,
     .Build = Actions::BuildConcretePowder},
};

}  // namespace

// The length of the span comes from the array, so a new row needs no change here.
std::span<const BlockKind> Kinds::Stones() { return STONES; }

}  // namespace Qel::Quarvo
