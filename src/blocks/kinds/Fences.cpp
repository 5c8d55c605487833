/*
 * Holds the rows for fences, bars, panes, gates and walls, thin blocks that leave part of their
 * cell open. Each row passes through one helper that sets the flags they have in common, so the
 * rows list only what differs.
 */
#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

// Works on its own copy of the row and sets the three flags last, so a value that a row gives for
// one of them is lost. It has to stay constexpr, because the table is built at compile time.
constexpr BlockKind SeenThrough(BlockKind kind) {
  kind.IsCube = false;
  kind.IsTransparent = true;
  kind.IsTransparentForLight = true;
  return kind;
}

// Iron bars have the block type of a fence but are built like glass panes, so a rule that asks for
// BlockType::Fence meets them while Is::Fence does not. The six gates share one row and differ
// only by id. The oak fence and the wall name no Construct and get their data from the ordinary
// rule in Block. Wooden fences and gates yield to the bare hand through AXE; bars, nether fences
// and walls need a pickaxe.
constexpr BlockKind FENCES[] = {
    SeenThrough({.Ids = {ItemId::Oak_Fence},
                 .Harvest = AXE,
                 .BlockType = BlockType::Fence,
                 .MaxDecorId = 5,
                 .SoundWhenBlockIsDug = Dig::Wood,
                 .BlastResistance = 15,
                 .FireEncouragement = 0.05,
                 .Flammability = 0.2,
                 .Build = Actions::BuildFence,
                 .Use = Actions::UseFence}),
    SeenThrough({.Ids = {ItemId::Iron_Bars},
                 .Hardness = 5,
                 .Harvest = PICKAXE,
                 .SolidFaces = Solid::Nowhere,
                 .BlockType = BlockType::Fence,
                 .SoundWhenBlockIsDug = Dig::Stone,
                 .SoundWhenBlockIsDestroyed = Break::Solid,
                 .SoundWhenBlockIsBuilt = Place::Anvil,
                 .BlastResistance = 30,
                 .Construct = Actions::ConstructPane,
                 .Build = Actions::BuildPane}),
    SeenThrough({.Ids = {ItemId::Glass_Pane},
                 .Hardness = 0.3,
                 .SolidFaces = Solid::Nowhere,
                 .BlockType = BlockType::GlassPlane,
                 .MaxDecorId = 16,
                 .SoundWhenBlockIsDug = Dig::Glass,
                 .SoundWhenBlockIsDestroyed = Break::Glass,
                 .SubMeshId = SubmeshID::Transparent,
                 .BlastResistance = 1.5,
                 .SilkTouch = true,
                 .CanBeIgnitedWithFlintAndSteel = false,
                 .Construct = Actions::ConstructPane,
                 .Build = Actions::BuildPane}),
    SeenThrough({.Ids = {ItemId::Oak_fence_gate, ItemId::Spruce_fence_gate, ItemId::Birch_fence_gate,
                         ItemId::Jungle_fence_gate, ItemId::Dark_Oak_fence_gate, ItemId::Acacia_fence_gate},
                 .Harvest = AXE,
                 .BlockType = BlockType::FenceGate,
                 .SoundWhenBlockIsDug = Dig::Wood,
                 .BlastResistance = 15,
                 .FireEncouragement = 0.05,
                 .Flammability = 0.2,
                 .Construct = Actions::ConstructThinPost,
                 .Build = Actions::BuildFenceGate,
                 .Use = Actions::UseFenceGate}),
    SeenThrough({.Ids = {ItemId::Nether_Brick_Fence},
                 .Harvest = PICKAXE,
                 .BlockType = BlockType::Fence,
                 .SoundWhenBlockIsDug = Dig::Stone,
                 .SoundWhenBlockIsBuilt = Place::Stone,
                 .BlastResistance = 30,
                 .Construct = Actions::ConstructThinPost,
                 .Build = Actions::BuildNetherFence,
                 .Use = Actions::UseWall}),
    SeenThrough({.Ids = {ItemId::Cobblestone_Wall},
                 .Harvest = PICKAXE,
                 .BlockType = BlockType::Fence,
                 .MaxDecorId = 1,
                 .SoundWhenBlockIsDug = Dig::Stone,
                 .BlastResistance = 30,
                 .CanBeIgnitedWithFlintAndSteel = false,
                 .Build = Actions::BuildFence,
                 .Use = Actions::UseWall}),
};

}  // namespace

// The view stays valid for the whole run, since the table is static.
std::span<const BlockKind> Kinds::Fences() { return FENCES; }

}  // namespace Qel::Quarvo
