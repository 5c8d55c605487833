#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

BlockBox AnvilBox(BlockData data) {
  switch (data.FaceDirection()) {
    case Direction::South:
    case Direction::North:
      return {{0, 0, 0}, {1.01f, 1.01f, 0.7f}};
    case Direction::East:
    case Direction::West:
      return {{0, 0, 0}, {0.7f, 1.01f, 1.01f}};
    default:
      return {{0, 0, 0}, {1.01f, 1.01f, 1.01f}};
  }
}

constexpr BlockKind CONTAINERS[] = {
    {.Ids = {ItemId::Dispenser, ItemId::Furnace, ItemId::Dropper},
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 17.5},
    {.Ids = {ItemId::Chest, ItemId::Crafting_Table},
     .Hardness = 2.5,
     .Harvest = AXE,
     .SoundWhenBlockIsDug = Dig::Wood,
     .BlastResistance = 12.5,
     .CanGetFireFromLava = true},
    {.Ids = {ItemId::Burning_Furnace},
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .LightLevel = 13},
    {.Ids = {ItemId::Enchantment_Table},
     .Hardness = 5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 6000,
     .LightLevel = 12},
    {.Ids = {ItemId::Brewing_stand},
     .IsCube = false,
     .IsTransparentForLight = true,
     .Hardness = 0.5,
     .Harvest = PICKAXE,
     .BlastResistance = 2.5,
     .LightLevel = 1},
    {.Ids = {ItemId::Cauldron},
     .IsCube = false,
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Harvest = PICKAXE,
     .BlockType = BlockType::Cauldron,
     .BlastResistance = 10},
    {.Ids = {ItemId::Beacon},
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Hardness = 3,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 3,
     .LightLevel = 15},
    {.Ids = {ItemId::Anvil},
     .IsCube = false,
     .IsTransparentForLight = true,
     .Hardness = 5,
     .Harvest = PICKAXE,
     .SolidFaces = Solid::Nowhere,
     .CanLevitate = false,
     .BlockType = BlockType::Anvil,
     .MaxDecorId = 2,
     .SoundWhenBlockIsDug = Dig::Stone,
     .SoundWhenBlockIsDestroyed = Break::Solid,
     .SoundWhenBlockIsBuilt = Place::Anvil,
     .BlastResistance = 6000,
     .GetBoundBox = AnvilBox},
    {.Ids = {ItemId::Hopper},
     .IsCube = false,
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 17.5,
     .SkyLightReduction = 2,
     .BlockLightReduction = 2},
};

}  // namespace

std::span<const BlockKind> Kinds::Containers() { return CONTAINERS; }

}  // namespace Qel::Quarvo
