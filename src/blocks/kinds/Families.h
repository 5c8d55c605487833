// The block tables, one file per family, and what their rows share. Only the tables and the registry include this.
#pragma once

#include <span>

#include "blocks/BlockBox.h"
#include "blocks/BlockKind.h"

namespace Qel::Quarvo {

namespace Kinds {
std::span<const BlockKind> Elements();  // air, liquids, fire
std::span<const BlockKind> Ground();
std::span<const BlockKind> Stones();
std::span<const BlockKind> Ores();
std::span<const BlockKind> Wood();
std::span<const BlockKind> Crafted();
std::span<const BlockKind> Plants();
std::span<const BlockKind> Stairs();
std::span<const BlockKind> Slabs();
std::span<const BlockKind> Slopes();
std::span<const BlockKind> Fences();
std::span<const BlockKind> Doors();
std::span<const BlockKind> Circuits();
std::span<const BlockKind> Rails();
std::span<const BlockKind> Containers();
std::span<const BlockKind> Decorations();
}  // namespace Kinds

using Dig = SoundDiggBlockType;
using Break = SoundDestroyBlockType;
using Place = SoundBuildBlockType;

inline constexpr MaterialSet WOOD_TO_GOLD = {ItemMaterial::Wooden, ItemMaterial::Stone, ItemMaterial::Iron,
                                             ItemMaterial::Dimond, ItemMaterial::Golden};
inline constexpr MaterialSet WOOD_TO_GOLD_OR_HAND = {ItemMaterial::None, ItemMaterial::Wooden, ItemMaterial::Stone,
                                                     ItemMaterial::Iron, ItemMaterial::Dimond, ItemMaterial::Golden};

// Blocks that yield nothing without the right pickaxe. A golden one digs fast, but gets nothing out of the harder ones.
inline constexpr HarvestRule PICKAXE = {
    .Tools = {ToolType::Pickaxe}, .Materials = WOOD_TO_GOLD, .Accelerators = WOOD_TO_GOLD};
inline constexpr HarvestRule STONE_PICKAXE = {
    .Tools = {ToolType::Pickaxe},
    .Materials = {ItemMaterial::Stone, ItemMaterial::Iron, ItemMaterial::Dimond},
    .Accelerators = {ItemMaterial::Stone, ItemMaterial::Iron, ItemMaterial::Dimond, ItemMaterial::Golden}};
inline constexpr HarvestRule IRON_PICKAXE = {
    .Tools = {ToolType::Pickaxe},
    .Materials = {ItemMaterial::Iron, ItemMaterial::Dimond},
    .Accelerators = {ItemMaterial::Iron, ItemMaterial::Dimond, ItemMaterial::Golden}};
inline constexpr HarvestRule DIAMOND_PICKAXE = {
    .Tools = {ToolType::Pickaxe}, .Materials = {ItemMaterial::Dimond}, .Accelerators = {ItemMaterial::Dimond}};
inline constexpr HarvestRule ONLY_SHOVEL = {
    .Tools = {ToolType::Shovel}, .Materials = WOOD_TO_GOLD, .Accelerators = WOOD_TO_GOLD};

// Blocks that yield their loot to the bare hand. The tool only makes digging faster.
inline constexpr HarvestRule PICKAXE_OR_HAND = {.Tools = {ToolType::None, ToolType::Pickaxe},
                                                .Accelerators = WOOD_TO_GOLD};
inline constexpr HarvestRule AXE = {.Tools = {ToolType::None, ToolType::Axe}, .Accelerators = WOOD_TO_GOLD};
inline constexpr HarvestRule SHOVEL = {.Tools = {ToolType::None, ToolType::Shovel}, .Accelerators = WOOD_TO_GOLD};
inline constexpr HarvestRule SHEARS = {.Tools = {ToolType::None, ToolType::Shears}};

BlockBox TorchBox(BlockData data);
BlockBox PlantBox(BlockData plant);

}  // namespace Qel::Quarvo
