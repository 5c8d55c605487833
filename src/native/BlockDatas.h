// Ready-made cells, so that nobody puts their bytes together by hand. Blocks that players place may carry other bytes
// than the preset of their kind: compare ids and single fields, never whole values.
#pragma once

#include "native/BlockData.h"

namespace Qel::Native::BlockDatas {

using Id = KitloCore::ItemId;

// Vines and ladders hang on the side that they are named after.
constexpr BlockData Hanging(Id id, Direction side) {
  // Width nibble 2 makes the sheet 3/16 thick, while the height stays at 16/16. The side goes into
  // the overlay direction, and the face is South for all of them; code that asks where a vine or
  // ladder hangs has to read OverlayDirection(), not FaceDirection().
  return BlockData(id, 0).WithWidth(2).WithOverlay(side).WithFace(Direction::South);
}

// Presets written with braces alone carry the defaults of the constructor: full size, overlay 7,
// face 0, no state bits. The second argument is the variant.
inline constexpr BlockData VoidBlock{Id::Void, 0};
inline constexpr BlockData BedrockBlock{Id::Bedrock, 0};
// Equal to a default-constructed cell by ==, but not by SameBytes(): this one has 0xFF as its size
// byte and 0x38 as its directions, where the other has zeros.
inline constexpr BlockData AirBlock{Id::Air, 0};
inline constexpr BlockData DirtBlock{Id::Dirt, 0};
// Shares its id with DirtBlock and differs in the variant only, so a test of the id alone matches
// both.
inline constexpr BlockData PodzolBlock{Id::Dirt, 2};
inline constexpr BlockData SandBlock{Id::Sand, 0};
inline constexpr BlockData ClayBlock{Id::Clay_Block, 0};
// Full height, the same nibble that GetLavaHeightFromDepth(0) returns.
inline constexpr BlockData LavaBlock{Id::Flowing_Lava, 0};
// Depth 1 gives nibble 15 - 4 = 11, a height of 12/16. Only the height differs from LavaBlock.
inline constexpr BlockData FallingLava = LavaBlock.WithHeight(BlockData::GetLavaHeightFromDepth(1));
inline constexpr BlockData WaterBlock{Id::Flowing_Water, 0};
// Same kind and height as WaterBlock; variant 1 is the only difference.
inline constexpr BlockData WaterBlockSwamp{Id::Flowing_Water, 1};
inline constexpr BlockData IceBlock{Id::Ice, 0};
// Nibble 0 is not an empty block but the thinnest one, 1/16 high.
inline constexpr BlockData IceBlockThin = BlockData(Id::Ice, 0).WithHeight(0);
inline constexpr BlockData SnowBlock{Id::Snow_Block, 0};
// Uses the id Snow, not Snow_Block as the line above does, so a test for one kind misses the
// other. Nibble 2 means 3/16 high.
inline constexpr BlockData SnowBlockThin = BlockData(Id::Snow, 0).WithHeight(2);
// The three grass blocks share one id and are told apart by variants 0 to 2.
inline constexpr BlockData GrassBlock{Id::Grass_Block, 0};
inline constexpr BlockData GrassBlockSnow{Id::Grass_Block, 1};
inline constexpr BlockData GrassBlockWarm{Id::Grass_Block, 2};
inline constexpr BlockData CobblestoneBlock{Id::Cobblestone, 0};
inline constexpr BlockData GravelBlock{Id::Gravel, 0};
// Nibble 8 makes both tall grasses 9/16 high. The fern below has the same id but keeps the full
// height.
inline constexpr BlockData TallGrassBlock = BlockData(Id::Shrub, 1).WithHeight(8);
inline constexpr BlockData TallGrassWarmBlock = BlockData(Id::Shrub, 4).WithHeight(8);
inline constexpr BlockData FernBlock{Id::Shrub, 2};
// A variant of the kind Sunflower: looking for that id alone finds double ferns too.
inline constexpr BlockData DoubleFernBlock{Id::Sunflower, 3};
inline constexpr BlockData SunflowerBlock{Id::Sunflower, 0};
// The four vines differ in nothing but the overlay direction.
inline constexpr BlockData VinesNorth = Hanging(Id::Vines, Direction::North);
inline constexpr BlockData VinesWest = Hanging(Id::Vines, Direction::West);
inline constexpr BlockData VinesSouth = Hanging(Id::Vines, Direction::South);
inline constexpr BlockData VinesEast = Hanging(Id::Vines, Direction::East);
inline constexpr BlockData MossStoneBlock{Id::Moss_Stone, 0};
inline constexpr BlockData DandelionBlock{Id::Dandelion, 0};
// The id Flower covers nine presets, variants 0 to 8 in the order of these lines; the dandelion
// has an id of its own.
inline constexpr BlockData PoppyBlock{Id::Flower, 0};
inline constexpr BlockData BlueOrchidBlock{Id::Flower, 1};
inline constexpr BlockData AlliumBlock{Id::Flower, 2};
inline constexpr BlockData AzureBluetBlock{Id::Flower, 3};
inline constexpr BlockData RedTulipBlock{Id::Flower, 4};
inline constexpr BlockData OrangeTulipBlock{Id::Flower, 5};
inline constexpr BlockData WhiteTulipBlock{Id::Flower, 6};
inline constexpr BlockData PinkTulipBlock{Id::Flower, 7};
inline constexpr BlockData OxeyeDaisyBlock{Id::Flower, 8};
inline constexpr BlockData DeadBushBlock{Id::Dead_Bush, 0};
// One id for six saplings, with the variant 0 to 5 choosing the tree.
inline constexpr BlockData OakSaplingBlock{Id::Sapling, 0};
inline constexpr BlockData SpruceSaplingBlock{Id::Sapling, 1};
inline constexpr BlockData BirchSaplingBlock{Id::Sapling, 2};
inline constexpr BlockData JungleSaplingBlock{Id::Sapling, 3};
inline constexpr BlockData AcaciaSaplingBlock{Id::Sapling, 4};
inline constexpr BlockData DarkOakSaplingBlock{Id::Sapling, 5};
inline constexpr BlockData CactusBlock{Id::Cactus, 0};
inline constexpr BlockData SugarCanesBlock{Id::Sugar_Canes, 0};
inline constexpr BlockData TNTBlock{Id::TNT, 0};
inline constexpr BlockData FireBlock{Id::Fire, 0};
inline constexpr BlockData LadderNorth = Hanging(Id::Ladder, Direction::North);
inline constexpr BlockData LadderWest = Hanging(Id::Ladder, Direction::West);
inline constexpr BlockData LadderSouth = Hanging(Id::Ladder, Direction::South);
inline constexpr BlockData LadderEast = Hanging(Id::Ladder, Direction::East);
inline constexpr BlockData SpawnerBlock{Id::Monster_Spawner, 0};
inline constexpr BlockData Netherrack{Id::Netherrack, 0};
inline constexpr BlockData SoulSand{Id::Soul_Sand_Block, 0};
inline constexpr BlockData Glowstone{Id::Glowstone, 0};
inline constexpr BlockData NetherQuartzOre{Id::Nether_Quartz_Ore, 0};
inline constexpr BlockData MagmaBlock{Id::Magma_Block, 0};
inline constexpr BlockData RedMushroomBlock{Id::Red_Mushroom, 0};
inline constexpr BlockData BrownMushroomBlock{Id::Brown_Mushroom, 0};
inline constexpr BlockData ObsidianBlock{Id::Obsidian, 0};
inline constexpr BlockData PortalBlock{Id::Portal, 0};
// Nibbles 7 and 14 give a cake 8/16 high and 15/16 wide. Both directions are set to Default
// explicitly, which replaces the face 0 and overlay 7 of the constructor.
inline constexpr BlockData CakeBlock = BlockData(Id::Cake_Block, 0)
                                           .WithHeight(7)
                                           .WithWidth(14)
                                           .WithFace(Direction::Default)
                                           .WithOverlay(Direction::Default);
// Lit and unlit lamps are two kinds, not one kind with a flag: switching a lamp means changing its
// id.
inline constexpr BlockData LampActive{Id::Active_Redstone_Lamp, 0};
inline constexpr BlockData LampInactive{Id::Inactive_Redstone_Lamp, 0};
inline constexpr BlockData PistonBlock{Id::Piston, 0};
inline constexpr BlockData BlockOfRedsone{Id::Block_of_Redstone, 0};
// A sheet 1/16 high. It is the one preset here with a nonzero additional byte, which is lost if
// the cell is rebuilt from id and variant alone.
inline constexpr BlockData BlockLilyPad = BlockData(Id::Lily_Pad, 0).WithHeight(0).WithAdditional(15);
inline constexpr BlockData BeaconBlock{Id::Beacon, 0};
inline constexpr BlockData BedBlock{Id::Bed, 0};
inline constexpr BlockData FarmlandBlock{Id::Farmland, 0};

}  // namespace Qel::Native::BlockDatas

namespace Qel::Quarvo {
namespace BlockDatas = Native::BlockDatas;
}
