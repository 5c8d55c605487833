/*
 * Supplies the registry rows for planks, logs, leaves and bookshelves as a constant table behind a
 * span. Their fire values are fractions, which the block map later turns into fixed point.
 */
#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

// Flammability is scaled by 65536 and cut to a whole number in BlockMap.cpp: 0.2 for planks
// becomes 13107 and 0.6 for leaves 39321. Leaves list their tools one by one, with None among
// them, instead of using a shared constant such as AXE. They also take 1 from sky light and block
// light, which makes FillRenderTraits count them as passing light unless a literal changes that.
constexpr BlockKind WOOD[] = {
    {.Ids = {ItemId::Wooden_Planks},
     .Harvest = AXE,
     .MaxDecorId = 5,
     .SoundWhenBlockIsDug = Dig::Wood,
     .BlastResistance = 15,
     .FireEncouragement = 0.05,
     .Flammability = 0.2},
    {.Ids = {ItemId::Wood},
     .Harvest = AXE,
     .MaxDecorId = 5,
     .SoundWhenBlockIsDug = Dig::Wood,
     .BlastResistance = 10,
     .FireEncouragement = 0.05,
     .Flammability = 0.05,
     .Use = Actions::UseLog},
    {.Ids = {ItemId::Leaves},
     .IsTransparentOnFastDevices = true,
     .CanEvolve = true,
     .Hardness = 0.2,
     .Harvest = {.Tools = {ToolType::Shears, ToolType::None, ToolType::Axe, ToolType::Bucket, ToolType::FlintAndSteel,
                           ToolType::Hoe, ToolType::Pickaxe, ToolType::Shovel}},
     .SolidFaces = Solid::Everywhere,
     .MaxDecorId = 5,
     .SoundWhenBlockIsDug = Dig::Leaves,
     .SoundWhenBlockIsDestroyed = Break::Grass,
     .SoundWhenBlockIsBuilt = Place::Grass,
     .BlastResistance = 1,
     .FireEncouragement = 0.3,
     .Flammability = 0.6,
     .SilkTouch = true,
     .SkyLightReduction = 1,
     .BlockLightReduction = 1,
     .Construct = Actions::ConstructLeaves},
    {.Ids = {ItemId::Bookshelf},
     .Hardness = 1.5,
     .Harvest = AXE,
     .BlastResistance = 7.5,
     .FireEncouragement = 0.3,
     .Flammability = 0.2,
     .SilkTouch = true},
};

}  // namespace

std::span<const BlockKind> Kinds::Wood() { return WOOD; }

}  // namespace Qel::Quarvo
