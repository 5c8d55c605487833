/*
 * Lists the decorative items as constant rows and hands them out as one span. A row stands for one
 * item id and a run of variants from FirstDecor to LastDecor, both ends counted, so the single Bed
 * row covers sixteen variants, 0 to 15. A field that a row leaves out takes its default from
 * ItemKind: variant 0, a stack of 64, a burning time of 0, no group and 15 for height and width.
 * Moving a row changes what the player sees, not just the source.
 */
#include "items/ItemSet.h"
#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// Stone_Slab has two rows because its variants are split: 0 to 1 and 3 to 7 stand here, while 2
// and 8 to 15 stand among the unlisted kinds, so a change to one run has to keep clear of the
// others. Shrub starts at 1, so its row gives no variant 0. Sign_item says outright that it is a
// block instead of leaving that to its id. A stair count of 0 would make LastDecor a constant that
// does not fit its byte, which braces refuse to compile. Designators must keep the field order of
// ItemKind.
constexpr ItemKind DECORATIONS[] = {
    {.Id = ItemId::Bed, .LastDecor = 15, .MaxStackCount = 1, .Container = Group::Bed},
    {.Id = ItemId::Torch},
    {.Id = ItemId::Lantern},
    {.Id = ItemId::Campfire},
    {.Id = ItemId::Sponge, .LastDecor = 1},
    {.Id = ItemId::Ladder, .BurningTime = 300},
    {.Id = ItemId::Sign_item, .IsBlock = true, .MaxStackCount = 16, .BurningTime = 200},
    {.Id = ItemId::Painting},
    {.Id = ItemId::Item_Frame},
    {.Id = ItemId::Iron_Bars},
    {.Id = ItemId::Garland},
    {.Id = ItemId::Cobweb},
    {.Id = ItemId::Brown_Mushroom},
    {.Id = ItemId::Red_Mushroom},
    {.Id = ItemId::Flower_Pot_Block},
    {.Id = ItemId::Vines},
    {.Id = ItemId::Lily_Pad},
    {.Id = ItemId::Sugar_Canes},
    {.Id = ItemId::Dandelion, .Container = Group::Plants},
    {.Id = ItemId::Flower, .LastDecor = 8, .Container = Group::Plants},
    {.Id = ItemId::Sunflower, .LastDecor = 5, .Container = Group::Plants},
    {.Id = ItemId::Shrub, .FirstDecor = 1, .LastDecor = 2, .Container = Group::Plants},
    {.Id = ItemId::Dead_Bush, .Container = Group::Plants},
    {.Id = ItemId::Sapling, .LastDecor = 5, .BurningTime = 100, .Container = Group::Saplings},
    {.Id = ItemId::Leaves, .LastDecor = 5, .Container = Group::Leaves},
    {.Id = ItemId::Cactus},
    {.Id = ItemId::Melon_block},
    {.Id = ItemId::Pumpkin, .LastDecor = 1},
    {.Id = ItemId::Hay_Bale},
    {.Id = ItemId::Oak_fence_gate, .BurningTime = 300, .Container = Group::FenceGates, .Width = 1},
    {.Id = ItemId::Spruce_fence_gate, .BurningTime = 300, .Container = Group::FenceGates, .Width = 1},
    {.Id = ItemId::Birch_fence_gate, .BurningTime = 300, .Container = Group::FenceGates, .Width = 1},
    {.Id = ItemId::Jungle_fence_gate, .BurningTime = 300, .Container = Group::FenceGates, .Width = 1},
    {.Id = ItemId::Acacia_fence_gate, .BurningTime = 300, .Container = Group::FenceGates, .Width = 1},
    {.Id = ItemId::Dark_Oak_fence_gate, .BurningTime = 300, .Container = Group::FenceGates, .Width = 1},
    {.Id = ItemId::Cobblestone_Wall, .LastDecor = 1, .Container = Group::Fences},
    {.Id = ItemId::Nether_Brick_Fence, .Container = Group::Fences},
    {.Id = ItemId::Oak_Fence, .LastDecor = 5, .BurningTime = 300, .Container = Group::Fences},
    {.Id = ItemId::Wood_Slab, .LastDecor = 5, .BurningTime = 300, .Container = Group::Slabs, .Height = 9},
    {.Id = ItemId::Stone_Slab, .LastDecor = 1, .Container = Group::Slabs, .Height = 9},
    {.Id = ItemId::Stone_Slab, .FirstDecor = 3, .LastDecor = 7, .Container = Group::Slabs, .Height = 9},
    {.Id = ItemId::Red_Sandstone_Slab, .BurningTime = 300, .Container = Group::Slabs, .Height = 9},
    {.Id = ItemId::Oak_Wood_Stairs, .BurningTime = 300, .Container = Group::Stairs},
    {.Id = ItemId::Spruce_Wood_Stairs, .BurningTime = 300, .Container = Group::Stairs},
    {.Id = ItemId::Birch_Wood_Stairs, .BurningTime = 300, .Container = Group::Stairs},
    {.Id = ItemId::Jungle_Wood_Stairs, .BurningTime = 300, .Container = Group::Stairs},
    {.Id = ItemId::Acacia_Wood_Stairs, .BurningTime = 300, .Container = Group::Stairs},
    {.Id = ItemId::Dark_Oak_Wood_Stairs, .BurningTime = 300, .Container = Group::Stairs},
    {.Id = ItemId::Cobblestone_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Brick_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Stone_Brick_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Sandstone_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Nether_Brick_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Quartz_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Red_Sandstone_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Stone_Stairs, .LastDecor = ItemSet::StoneStairsCount - 1, .Container = Group::Stairs},
    {.Id = ItemId::MossStone_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Snow_Stairs, .Container = Group::Stairs},
    {.Id = ItemId::Glass_Pane, .LastDecor = 16, .Container = Group::GlassPanes},
    {.Id = ItemId::Carpet, .LastDecor = 15, .BurningTime = 67, .Container = Group::Carpets, .Height = 1},
    {.Id = ItemId::Snow, .Height = 1},
};

}  // namespace

// The table is a constant with static storage, so the span copies nothing and stays valid for the
// whole run. Its length comes from the array, so a new row needs no count changed.
std::span<const ItemKind> ItemKinds::Decorations() { return DECORATIONS; }

}  // namespace Qel::Quarvo
