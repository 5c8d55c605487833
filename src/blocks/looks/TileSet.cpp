/*
 * Finds the atlas cells for the six faces of a block in two steps. RowOf turns the id, variant and
 * additional data into a TileRow: first by a switch for blocks with rules of their own, then
 * through VARIED, then through PLAIN, and with Default if nothing fits. Table() then holds the
 * cells of each row, copied once from TileMap by way of Pictures(), whose order must match
 * TileRow. Some names, such as Default and Cauldron, exist in both enums: inside Pictures() they
 * mean TileMap's pictures, everywhere else the rows.
 */
#include "blocks/looks/TileSet.h"

#include <vector>

#include "blocks/looks/TileMap.h"

namespace Qel::Quarvo {
namespace {

using enum TileRow;

// The picture of each TileRow. The two halves of a double chest lie the other way round here.
constexpr std::array<TileMap::TileIds, TILE_ROWS> Pictures() {
  using enum TileMap::TileIds;
  // clang-format off
  return {
      Default, CobbleStone, Bedrock, Gravel, GoldOre, IronOre, CoalOre, Glass, LapisLazuliOre, LapisLazuliBlock,
      Dispenser, Sticky_Piston, DeadBush, Piston, Dandelion, BrownMushroom, RedMushroom, BlockOfGold, BlockOfIron,
      Bricks, TNT, BookShelf, MossStone, Obsidian, Torch, Fire, MobSpawner, OakWoodSrairs, DiamondOre,
      BlockOfDiamond, CraftingTable, Furnace, BurningFurnace, OakWood, Ladder, Stone_Pressure_Plate,
      Wooden_Pressure_Plate, RedstoneOre, SnowBlock, Ice, Cactus, ClayBlock, SugarCanes, Netherrack, SoulSand,
      GlowStone, Portal, Cake, IronBars, MelonBlock, Vine, WoodenPlanks, StoneBrick, Mycelium, LilyPad, NetherBrick,
      EnchantmentTable, Cauldron, Inactive_Redstone_Lamp, Active_Redstone_Lamp, Dropper, SandStone, EmeraldOre,
      BlockOfEmerald, SpruceWoodStairs, BirchWoodStairs, JungleWoodStairs, FlowerPot, Weighted_Pressure_Plate_Light,
      Weighted_Pressure_Plate_Heavy, Daylight_Sensor, BlockOfRedstone, NetherQuartzOre, BlockOfQuartz, Garland,
      AcaciaWoodStairs, DarkOakWoodStairs, Slime, Lantern, HayBale, HardenedClay, BlockOfCoal, PackedIce,
      SpruceWoodPlanks, BirchWoodPlanks, JungleWoodPlanks, DarkOakWoodPlanks, AcaciaWoodPlanks, GrassPath,
      ItemFrame, MagmaBlock, NehterWartBlock, RedNetherBrick, WhiteConcretePowder, Observer, Painting_0_0, Cloud,
      Stone, GraniteStone, PolishedGraniteStone, DioriteStone, PolishedDioriteStone, AndesiteStone,
      PolishedAndesiteStone, GrassBlock, SnowGrassBlock, WarmGrassBlock, Dirt, CoarceDirt, Podzol, OakSapling,
      SpruceSapling, BirchSapling, JungleSapling, AcaciaSapling, DarkOakSapling, FlowingWater, FlowingWaterSwamp,
      FlowingLava, FlowingLavaSwamp, Sand, RedSand, SpruceWood, BirchWood, JungleWood, AcaciaWood, DarkOakWood,
      OakLeaves, SpruceLeaves, BirchLeaves, JungleLeaves, AcaciaLeaves, DarkOakLeaves, ChiseledSandstone,
      SmoothSandstone, WhiteWool, OrangeWool, MagentaWool, LightBlueWool, YellowWool, LimeWool, PinkWool, GrayWool,
      LighGrayWool, CyanWool, PurpleWool, BlueWool, BrownWool, GreenWool, RedWool, BlaclWool, PoppyFlower,
      BlueOrchidFlower, AlliumFlower, AzureBluetFlower, RedTulipFlower, OrangeTulipFlower, WhiteTulipFlower,
      PinkTulipFlower, OxeyeDeisyFlower, Chest, ChestRight, ChestLeft, Crops0, Crops1, Crops2, Crops3, Crops4,
      Crops5, Crops6, Crops7, Pumkin0, Pumkin1, MossyStoneBrick, CrackedStoneBrick, ChiseledStoneBrick, Cocoa0,
      Cocoa1, Cocoa2, Anvil, AnvilDamaged, AnvilBroken, ChiseledQuartzBlock, PillarQuartzBlock, WhiteStainedClay,
      OrangeStainedClay, MangetaStainedClay, LightBlueStainedClay, YellowStainedClay, LimeStainedClay,
      PinkStainedClay, GrayStainedClay, LightGrayStainedClay, CyanStainedClay, PurpleStainedClay, BlueStainedClay,
      BrownStainedClay, GreenStainedClay, RedStainedClay, BlackStainedClay, WhiteCarpet, OrangeCarpet,
      MangetaCarpet, LightBlueCarpet, YellowCarpet, LimeCarpet, PinkCarpet, GrayCarpet, LightGrayCarpet, CyanCarpet,
      PurpleCarpet, BlueCarpet, BrownCarpet, GreenCarpet, RedCarpet, BlackCarpet, SunFlower, LilacSunFlower,
      DoubleTallgrassSunFlower, DoubleFern, RoseBush, Peony, WetSponge, Sponge, RedBedFoot, RedBedHead, TallGrass,
      Fern, TallWarmGrass, Piston_Head, Sticky_Piston_Head, StoneSlab, SandStoneSlab, BricksSlab, StoneBrickSlab,
      FullyHydratedFarmland, Farmland, WoodenDoorUpper, WoodenDoorLower, IronDoorUpper, IronDoorLower,
      WoodenTrapDoor, OpenWoodenTrapDoor, MelonStem07, MelonStem8, Carrot01, Carrot23, Carrot456, Carrot7, Potato01,
      Potato23, Potato456, Potatot7, OakWoodSlab, SpruceWoodSlab, BirchWoodSlab, JungleWoodSlab, AcaciaWoodSlab,
      DarkOakWoodSlab, IronTrapDoor, OpenIronTrapDoor, Beetroot01, BeetRoot23, Beetroot456, Beetroot7};
  // clang-format on
}

// Kinds that look the same in every variant.
struct Plain {
  ItemId Id;
  // Used whatever the variant is, even a negative one, since RowOf returns it without looking at
  // decorId.
  TileRow Row;
};
// Searched from the top, so the first entry of an id counts. Several ids may share a row: stairs,
// panes, signs and fence gates borrow the tiles of their material, as Cobblestone_Stairs does with
// CobblestoneHigh. A block that needs a look per variant belongs in VARIED, which is searched
// earlier and would hide an entry here.
constexpr Plain PLAIN[] = {
    {ItemId::Cobblestone, CobblestoneHigh},
    {ItemId::Cobblestone_Stairs, CobblestoneHigh},
    {ItemId::Bedrock, BedrockHigh},
    {ItemId::Gravel, GravelHigh},
    {ItemId::Gold_Ore, GoldOreHigh},
    {ItemId::Iron_Ore, IronOreHigh},
    {ItemId::Coal_Ore, CoalOreHigh},
    {ItemId::Glass, GlassHigh},
    {ItemId::Glass_Pane, GlassHigh},
    {ItemId::Lapis_Lazuli_Ore, LapisLazuliOreHigh},
    {ItemId::Lapis_Lazuli_Block, LapisLazuliBlockHigh},
    {ItemId::Dispenser, DispenserHigh},
    {ItemId::Sticky_Piston, StickyPistonHigh},
    {ItemId::Dead_Bush, DeadBushHigh},
    {ItemId::Piston, PistonHigh},
    {ItemId::Dandelion, DandelionHigh},
    {ItemId::Brown_Mushroom, BrownMushroomHigh},
    {ItemId::Red_Mushroom, RedMushroomHigh},
    {ItemId::Block_of_Gold, BlockofGoldHigh},
    {ItemId::Block_of_Iron, BlockofIronHigh},
    {ItemId::Bricks, BricksHigh},
    {ItemId::Brick_Stairs, BricksHigh},
    {ItemId::TNT, TNTHigh},
    {ItemId::Bookshelf, BookshelfHigh},
    {ItemId::Moss_Stone, MossStoneHigh},
    {ItemId::Obsidian, ObsidianHigh},
    {ItemId::Torch, TorchHigh},
    {ItemId::Fire, FireHigh},
    {ItemId::Monster_Spawner, MobSpawnerHigh},
    {ItemId::Oak_Wood_Stairs, OakWoodStairsHigh},
    {ItemId::Diamond_Ore, DiamondOreHigh},
    {ItemId::Block_of_Diamond, BlockofDiamondHigh},
    {ItemId::Crafting_Table, CraftingTableHigh},
    {ItemId::Furnace, FurnaceHigh},
    {ItemId::Burning_Furnace, BurningFurnaceHigh},
    {ItemId::Standing_Sign, OakWoodHigh},
    {ItemId::Wall_Sign, OakWoodHigh},
    {ItemId::Sign_item, OakWoodHigh},
    {ItemId::Ladder, LadderHigh},
    {ItemId::Stone_Pressure_Plate, StonePressurePlateHigh},
    {ItemId::Wooden_Pressure_Plate, WoodenPressurePlateHigh},
    {ItemId::Redstone_Ore, RedstoneOre},
    {ItemId::Snow, SnowBlockHigh},
    {ItemId::Snow_Block, SnowBlockHigh},
    {ItemId::Snowball, SnowBlockHigh},
    {ItemId::Ice, IceHigh},
    {ItemId::Cactus, CactusHigh},
    {ItemId::Clay_Block, ClayBlockHigh},
    {ItemId::Sugar_Canes, SugarCanesHigh},
    {ItemId::Netherrack, NetherrackHigh},
    {ItemId::Soul_Sand_Block, SoulSandHigh},
    {ItemId::Glowstone, GlowstoneHigh},
    {ItemId::Portal, PortalHigh},
    {ItemId::Cake_Block, CakeHigh},
    {ItemId::Iron_Bars, IronBarsHigh},
    {ItemId::Melon_block, MelonBlockHigh},
    {ItemId::Vines, VineHigh},
    {ItemId::Oak_fence_gate, WoodenPlanksHigh},
    {ItemId::Stone_Brick_Stairs, StoneBrickHigh},
    {ItemId::Mycelium, MyceliumHigh},
    {ItemId::Lily_Pad, LilyPadHigh},
    {ItemId::Nether_Brick, NetherBrickHigh},
    {ItemId::Nether_Brick_Fence, NetherBrickHigh},
    {ItemId::Nether_Brick_Stairs, NetherBrickHigh},
    {ItemId::Enchantment_Table, EnchantmentTableHigh},
    {ItemId::Cauldron, Cauldron},
    {ItemId::Inactive_Redstone_Lamp, InactiveRedstoneLampHigh},
    {ItemId::Active_Redstone_Lamp, ActiveRedstoneLampHigh},
    {ItemId::Dropper, DropperHigh},
    {ItemId::Sandstone_Stairs, SandStoneHigh},
    {ItemId::Emerald_Ore, EmeraldOreHigh},
    {ItemId::Block_of_Emerald, BlockofEmeraldHigh},
    {ItemId::Spruce_Wood_Stairs, SpruceWoodStairsHigh},
    {ItemId::Birch_Wood_Stairs, BirchWoodStairsHigh},
    {ItemId::Jungle_Wood_Stairs, JungleWoodStairsHigh},
    {ItemId::Flower_Pot_Block, FlowerPotHigh},
    {ItemId::Weighted_Pressure_Plate_Light, WeightedPressurePlateLightHigh},
    {ItemId::Weighted_Pressure_Plate_Heavy, WeightedPressurePlateHeavyHigh},
    {ItemId::Daylight_Sensor, DayLightSensor},
    {ItemId::Block_of_Redstone, BlockofRedstoneHigh},
    {ItemId::Nether_Quartz_Ore, NetherQuartzOreHigh},
    {ItemId::Quartz_Stairs, BlockofQuartzHigh},
    {ItemId::Garland, GarlandHigh},
    {ItemId::Acacia_Wood_Stairs, AcaciaWoodStairsHigh},
    {ItemId::Dark_Oak_Wood_Stairs, DarkOakWoodStairsHigh},
    {ItemId::Slime, Slime},
    {ItemId::Lantern, Lantern},
    {ItemId::Hay_Bale, HayBaleHigh},
    {ItemId::Hardened_Clay, HardenedClayHigh},
    {ItemId::Block_of_Coal, BlockofCoalHigh},
    {ItemId::Packed_Ice, PackedIceHigh},
    {ItemId::Spruce_fence_gate, SpruceWoodPlanksHigh},
    {ItemId::Birch_fence_gate, BirchWoodPlanksHigh},
    {ItemId::Jungle_fence_gate, JungleWoodPlanksHigh},
    {ItemId::Dark_Oak_fence_gate, DarkOakWoodPlanksHigh},
    {ItemId::Acacia_fence_gate, AcaciaWoodPlanksHigh},
    {ItemId::Grass_Path, GrassPathHigh},
    {ItemId::Item_Frame, ItemFrameBlockHigh},
    {ItemId::Magma_Block, MagmaBlockHigh},
    {ItemId::Nether_Wart_Block, NetherWartBlockHigh},
    {ItemId::Red_Nether_Brick, RedNetherBrickHigh},
    {ItemId::Concrete_Powder, ConcretePowderHigh},
    {ItemId::Observer, ObserverHigh},
    {ItemId::Painting, Painting},
    {ItemId::Cloud, CloudHigh},
};

// Kinds with a row for each variant, from 0 on.
struct Varied {
  ItemId Id;
  // Indexed by decorId. A shorter list leaves the other slots zero, which is Default: Stone names
  // 7 rows, so variants 7 to 15 show the default tiles. More than 16 rows don't compile.
  std::array<TileRow, 16> Rows;
};
// The order within a list is that of the block's variants, not that of TileRow. Wooden_Planks has
// acacia at 4 and dark oak at 5, although TileRow names them the other way round. Rows can also be
// shared with other blocks, as Cobblestone_Wall does with Cobblestone and Moss_Stone.
constexpr Varied VARIED[] = {
    {ItemId::Stone,
     {StoneHigh, GraniteStoneHigh, PolishedGraniteStoneHigh, DioriteStoneHigh, PolishedDioriteStoneHigh,
      AndesiteStoneHigh, PolishedAndesiteStoneHigh}},
    {ItemId::Grass_Block, {GrassBlockHigh, SnowGrassBlockHigh, WarmGrassBlockHigh}},
    {ItemId::Dirt, {DirtHigh, CoarceDirtHigh, PodzolHigh}},
    {ItemId::Wooden_Planks,
     {WoodenPlanksHigh, SpruceWoodPlanksHigh, BirchWoodPlanksHigh, JungleWoodPlanksHigh, AcaciaWoodPlanksHigh,
      DarkOakWoodPlanksHigh}},
    {ItemId::Sapling,
     {OakSaplingHigh, SpruceSaplingHigh, BirchSaplingHigh, JungleSaplingHigh, AcaciaSaplingHigh, DarkOakSaplingHigh}},
    {ItemId::Flowing_Water, {FlowingWaterHigh, FlowingWaterSwampHigh}},
    {ItemId::Flowing_Lava, {FlowingLavaHigh, FlowingLavaSwampHigh}},
    {ItemId::Sand, {SandHigh, RedSandHigh}},
    {ItemId::Wood, {OakWoodHigh, SpruceWoodHigh, BirchWoodHigh, JungleWoodHigh, AcaciaWoodHigh, DarkOakWoodHigh}},
    {ItemId::Leaves,
     {OakLeavesHigh, SpruceLeavesHigh, BirchLeavesHigh, JungleLeavesHigh, AcaciaLeavesHigh, DarkOakLeavesHigh}},
    {ItemId::Sandstone, {SandStoneHigh, ChiseledSandstoneHigh, SmoothSandstoneHigh}},
    {ItemId::Wool,
     {WhiteWoolHigh, OrangeWoolHigh, MagentaWoolHigh, LightBlueWoolHigh, YellowWoolHigh, LimeWoolHigh, PinkWoolHigh,
      GrayWoolHigh, LightGrayWoolHigh, CyanWoolHigh, PurpleWoolHigh, BlueWoolHigh, BrownWoolHigh, GreenWoolHigh,
      RedWoolHigh, BlackWoolHigh}},
    {ItemId::Flower,
     {PoppyFlowerHigh, BlueOrchidFlowerHigh, AlliumFlowerHigh, AzureBluetFlowerHigh, RedTulipFlowerHigh,
      OrangeTulipFlowerHigh, WhiteTulipFlowerHigh, PinkTulipFlowerHigh, OxeyeDaisyFlowerHigh}},
    {ItemId::Chest, {ChestHigh, ChestLeftHigh, ChestRightHigh}},
    {ItemId::Crops, {Crops0High, Crops1High, Crops2High, Crops3High, Crops4High, Crops5High, Crops6High, Crops7High}},
    {ItemId::Pumpkin, {Pumpkin0High, Pumpkin1High}},
    {ItemId::Stone_Bricks, {StoneBrickHigh, MossyStoneBrickHigh, CrackedStoneBrickHigh, ChiseledStoneBrickHigh}},
    {ItemId::Cocoa, {Cocoa0High, Cocoa1High, Cocoa2High}},
    {ItemId::Cobblestone_Wall, {CobblestoneHigh, MossStoneHigh}},
    {ItemId::Anvil, {AnvilHigh, AnvilSlightlyDamagedHigh, AnvilSeriouslyDamagedHigh}},
    {ItemId::Block_of_Quartz, {BlockofQuartzHigh, ChiseledQuartzBlockHigh, PillarQuartzBlockHigh}},
    {ItemId::Stained_Clay,
     {WhiteStainedClayHigh, OrangeStainedClayHigh, MagentaStainedClayHigh, LightBlueStainedClayHigh,
      YellowStainedClayHigh, LimeStainedClayHigh, PinkStainedClayHigh, GrayStainedClayHigh, LightGrayStainedClayHigh,
      CyanStainedClayHigh, PurpleStainedClayHigh, BlueStainedClayHigh, BrownStainedClayHigh, GreenStainedClayHigh,
      RedStainedClayHigh, BlackStainedClayHigh}},
    {ItemId::Carpet,
     {WhiteCarpetHigh, OrangeCarpetHigh, MagentaCarpetHigh, LightBlueCarpetHigh, YellowCarpetHigh, LimeCarpetHigh,
      PinkCarpetHigh, GrayCarpetHigh, LightGrayCarpetHigh, CyanCarpetHigh, PurpleCarpetHigh, BlueCarpetHigh,
      BrownCarpetHigh, GreenCarpetHigh, RedCarpetHigh, BlackCarpetHigh}},
    {ItemId::Sunflower,
     {SunflowerHigh, LilacSunflowerHigh, DoubleTallgrassSunflowerHigh, DoubleFernHigh, RoseBushHigh, PeonyHigh}},
};

// Picks the row at index decorId, or Default if the index is negative or past the end of the list,
// so callers may pass lists of any length. The size is cast to int to keep the comparison signed.
// The list lives only until the end of the call, which is enough because the row is returned by
// value.
TileRow OneOf(int decorId, std::initializer_list<TileRow> rows) {
  return decorId >= 0 && decorId < int(rows.size()) ? rows.begin()[decorId] : Default;
}

// For slabs, whose variants 8 to 15 look like 0 to 7: variant 9 gives 9 % 8 = 1, the second row.
// Variants outside 0 to 15 get Default and are not wrapped, otherwise 17 would pass for 1 as well.
// A list with fewer than eight rows gives Default for the rest.
TileRow OneOfEight(int decorId, std::initializer_list<TileRow> rows) {
  return decorId >= 0 && decorId < 16 ? OneOf(decorId % 8, rows) : Default;
}

// The tile of a crop: four looks for its eight stages.
TileRow Grown(int stage, std::initializer_list<TileRow> rows) {
  // Indexed by stage, the value is the place in the list of rows. Stages 4, 5 and 6 share look 2,
  // and only stage 7, the last, has look 3. The names of the rows follow this split, as in
  // Carrot01, Carrot23, Carrot456 and Carrot7.
  constexpr int LOOKS[] = {0, 0, 1, 1, 2, 2, 2, 3};
  // The test has to come before LOOKS is read, since OneOf checks only the result of that lookup
  // and not the stage.
  return stage >= 0 && stage < 8 ? OneOf(LOOKS[stage], rows) : Default;
}

// Chooses the row of a block. Each case of the switch returns, so the tables are searched only for
// ids without a case, and an entry for one of the ids handled here would have no effect there.
// What a variant out of range gets differs by block: some cases end in a catch-all look, as for
// beds and farmland, others in Default.
TileRow RowOf(ItemId id, int decorId, uint8_t addData) {
  // Masks out bit 1 and wants all other bits clear, so 0 and 2 count as closed, while 1, 3 and 4
  // count as open. Computed for every block but read only by the two trapdoor cases.
  const bool isClosed = (addData & ~2) == 0;  // of a trapdoor
  switch (id) {
    case ItemId::Sponge:
      return decorId == 1 ? WetSponge : Sponge;
    case ItemId::Bed:
      return decorId == 0 ? BedFootHigh : BedHeadHigh;
    case ItemId::Shrub:
      // Default at index 3 keeps the place of a variant without a look, so that TallWarmGrassHigh
      // stays at 4. Removing it would shift the warm grass to 3.
      return OneOf(decorId, {DeadBushHigh, TallGrassHigh, FernHigh, Default, TallWarmGrassHigh});
    case ItemId::Piston_Head:
      // Any variant other than 0 and 1, negative ones included, takes the dark oak planks.
      return decorId == 0 ? PistonHeadHigh : decorId == 1 ? StickyPistonHeadHigh : DarkOakWoodPlanksHigh;
    case ItemId::Stone_Slab:
      // The third row repeats the first on purpose of position: variants 0 and 2 look alike, and
      // so do 8 and 10, and the rows after it depend on it being there. The last three kinds
      // borrow the stone brick slab, nether brick and quartz tiles.
      return OneOfEight(decorId, {StoneSlabHigh, SandStoneSlabHigh, StoneSlabHigh, CobblestoneHigh, BricksSlabHigh,
                                  StoneBrickSlabHigh, NetherBrickHigh, BlockofQuartzHigh});
    case ItemId::Wood_Slab:
      // Only six of the eight places are filled, so 6, 7, 14 and 15 give Default, while 13 becomes
      // 5, dark oak.
      return OneOfEight(decorId, {OakWoodSlabHigh, SpruceWoodSlabHigh, BirchWoodSlabHigh, JungleWoodSlabHigh,
                                  AcaciaWoodSlabHigh, DarkOakWoodSlabHigh});
    case ItemId::Farmland:
      // Only moisture 7 counts as fully hydrated; 0 to 6 and anything out of range show the dry
      // tiles.
      return decorId == 7 ? FullyHydratedFarmlandHigh : FarmlandHigh;
    case ItemId::Wooden_door:
      // Bit 0 alone tells the halves apart, so the other bits of the variant may hold anything: 8
      // is a lower half, 9 an upper one. Iron doors work the same way.
      return decorId & 1 ? WoodenDoorUpperHigh : WoodenDoorLowerHigh;
    case ItemId::Iron_Door:
      return decorId & 1 ? IronDoorUpperHigh : IronDoorLowerHigh;
    case ItemId::Oak_Fence:
      // Oak is the fallback and not only variant 0, so an unknown variant still shows planks
      // instead of Default. The list starts at variant 1, hence the - 1: variant 1 reads index 0,
      // spruce, and 5 reads index 4, dark oak.
      return decorId < 1 || decorId > 5
                 ? WoodenPlanksHigh
                 : OneOf(decorId - 1, {SpruceWoodPlanksHigh, BirchWoodPlanksHigh, JungleWoodPlanksHigh,
                                       AcaciaWoodPlanksHigh, DarkOakWoodPlanksHigh});
    case ItemId::Wooden_Trapdoor:
      return isClosed ? WoodenTrapDoorHigh : OpenWoodenTrapDoorHigh;
    case ItemId::Iron_Trapdoor:
      return isClosed ? IronTrapDoorHigh : OpenIronTrapDoorHigh;
    case ItemId::Pumpkin_Stem:
    case ItemId::Melon_Stem:
      // Both kinds of stem share these two looks: one for 0 to 7 and another for 8. Everything
      // else is Default.
      return decorId < 0 || decorId > 8 ? Default : decorId == 8 ? MellonStem8High : MellonStem07High;
    case ItemId::Carrot_Block:
      return Grown(decorId, {Carrot01High, Carrot23High, Carrot456High, Carrot7High});
    case ItemId::Potato_Block:
      return Grown(decorId, {Potato01High, Potato23High, Potato456High, Potatot7High});
    case ItemId::Beetroot_Block:
      return Grown(decorId, {Beetroot01High, BeetRoot23High, Beetroot456High, Beetroot7High});
    default:
      break;
  }
  // Has to run before the search of PLAIN, so that a block with variants never falls back to a
  // single look.
  for (const Varied& varied : VARIED) {
    // The id is settled here even if the variant is not: a variant outside 0 to 15 gives Default
    // without going on to PLAIN. The range is the fixed length of Rows, and it must be tested
    // before the cast, which would turn -1 into a huge index.
    if (varied.Id == id) return decorId >= 0 && decorId < 16 ? varied.Rows[size_t(decorId)] : Default;
  }
  for (const Plain& plain : PLAIN) {
    if (plain.Id == id) return plain.Row;
  }
  return Default;
}

// Builds the cells of all rows on the first call and returns the same vector from then on. The
// language lets only one thread run the initializer of a local static while others wait for it, so
// no lock is needed here. The vector is const and never resized, which keeps the references that
// GetTiles and Row hand out valid.
const std::vector<TileSet::Tiles>& Table() {
  static const std::vector<TileSet::Tiles> table = [] {
    // Evaluated at compile time, so a list longer than TILE_ROWS fails the build. A shorter one
    // does not: its last rows would silently get the picture with the value 0.
    constexpr auto PICTURES = Pictures();
    std::vector<TileSet::Tiles> rows(TILE_ROWS);
    for (size_t row = 0; row < rows.size(); ++row) {
      // The row number leads to a picture id, and the id is the index into TileMap's cells. Row 1,
      // for instance, reads PICTURES[1], CobbleStone, and copies that tile.
      const TileMap::Tile& tile = TileMap::cells()[size_t(PICTURES[row])];
      // Faces keep the order TileMap has them in. A tile there must not have more than six faces,
      // the length of Tiles, because the index isn't checked.
      for (size_t face = 0; face < tile.size(); ++face) rows[row][face] = {tile[face].Column, tile[face].Row};
    }
    return rows;
  }();
  return table;
}

}  // namespace

// Returns a reference into the shared table, not a copy. Variants that lead to the same row
// therefore return the very same object.
const TileSet::Tiles& TileSet::GetTiles(ItemId itemId, int decorId, uint8_t addData) {
  return Row(RowOf(itemId, decorId, addData));
}

// The row is used as an index without a check, so it has to be one of TileRow's names and not a
// number cast from elsewhere.
const TileSet::Tiles& TileSet::Row(TileRow row) { return Table()[size_t(row)]; }

}  // namespace Qel::Quarvo
