/*
 * Holds the rows for blocks that store things or that players work at, with their hardness, light,
 * shape and handlers. The rows are plain data: Block looks up the handlers named here when such a
 * block is placed, and the registry gets the table through the function at the end.
 */
#include "blocks/kinds/Actions.h"
#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

BlockBox AnvilBox(BlockData data) {
  switch (data.FaceDirection()) {
    // Opposite directions share a box, since turning an anvil by half changes nothing about its
    // outline. Here it is thin along z, for East and West along x.
    case Direction::South:
    case Direction::North:
      return {{0, 0, 0}, {1.01f, 1.01f, 0.7f}};
    case Direction::East:
    case Direction::West:
      return {{0, 0, 0}, {0.7f, 1.01f, 1.01f}};
    // A face that is none of the four sides, such as Up, gets a box around the whole cell.
    default:
      return {{0, 0, 0}, {1.01f, 1.01f, 1.01f}};
  }
}

// A handler left out of a row means the ordinary rule in Block. The beacon names neither Construct
// nor Build, so it is simply set into its cell. The anvil names ConstructWithoutHit instead of
// Construct, so FaceBuilder turns it even when there is no hit. The idle and the burning furnace
// are two kinds that share UseFurnace, and only the burning one shines. Fields must stay in the
// order in which BlockKind declares them, or the row does not compile.
constexpr BlockKind CONTAINERS[] = {
    {.Ids = {ItemId::Dispenser},
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 17.5,
     .Construct = Actions::FaceBuilderAnywhere,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseDispenser},
    {.Ids = {ItemId::Furnace},
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 17.5,
     .Construct = Actions::ConstructChest,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseFurnace},
    {.Ids = {ItemId::Dropper},
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 17.5,
     .Construct = Actions::FaceBuilderAnywhere,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseDropper},
    {.Ids = {ItemId::Chest},
     .Hardness = 2.5,
     .Harvest = AXE,
     .SoundWhenBlockIsDug = Dig::Wood,
     .BlastResistance = 12.5,
     .CanGetFireFromLava = true,
     .Construct = Actions::ConstructChest,
     .Build = Actions::BuildChest,
     .Use = Actions::UseChest},
    {.Ids = {ItemId::Crafting_Table},
     .Hardness = 2.5,
     .Harvest = AXE,
     .SoundWhenBlockIsDug = Dig::Wood,
     .BlastResistance = 12.5,
     .CanGetFireFromLava = true,
     .Construct = Actions::FaceBuilder,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseCraftingTable},
    {.Ids = {ItemId::Burning_Furnace},
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .LightLevel = 13,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseFurnace},
    {.Ids = {ItemId::Enchantment_Table},
     .Hardness = 5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 6000,
     .LightLevel = 12,
     .Construct = Actions::FaceBuilder,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseEnchantmentTable},
    {.Ids = {ItemId::Brewing_stand},
     .IsCube = false,
     .IsTransparentForLight = true,
     .Hardness = 0.5,
     .Harvest = PICKAXE,
     .BlastResistance = 2.5,
     .LightLevel = 1,
     .Construct = Actions::FaceBuilder,
     .Build = Actions::BuildBrewingStand,
     .Use = Actions::UseBrewingStand},
    {.Ids = {ItemId::Cauldron},
     .IsCube = false,
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Harvest = PICKAXE,
     .BlockType = BlockType::Cauldron,
     .BlastResistance = 10,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseCauldron},
    {.Ids = {ItemId::Beacon},
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Hardness = 3,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 3,
     .LightLevel = 15,
     .Use = Actions::UseBeacon},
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
     .GetBoundBox = AnvilBox,
     .ConstructWithoutHit = Actions::FaceBuilder,
     .Build = Actions::BuildAnvil,
     .Use = Actions::UseAnvil},
    {.Ids = {ItemId::Hopper},
     .IsCube = false,
     .IsTransparent = true,
     .IsTransparentForLight = true,
     .Hardness = 3.5,
     .Harvest = PICKAXE,
     .SoundWhenBlockIsDug = Dig::Stone,
     .BlastResistance = 17.5,
     .SkyLightReduction = 2,
     .BlockLightReduction = 2,
     .Construct = Actions::ConstructHopper,
     .Build = Actions::BuildContainer,
     .Use = Actions::UseHopper},
};

}  // namespace

// The span only points at the table, which lives as long as the program, so callers may keep it.
std::span<const BlockKind> Kinds::Containers() { return CONTAINERS; }

}  // namespace Qel::Quarvo
