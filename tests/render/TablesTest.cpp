/*
 * Compares the tables behind the looks of blocks with rows written out by hand. Settings in
 * BlockMap are indexed by id, with DECOR_ROW as an extra bit for a second row; TileMap leads from
 * id and variant to a tile and from a tile to six cells of the atlas; TileSet and PaintingTileSet
 * give such cells directly. Another test walks through ItemId itself, so that an id added there
 * without its rows fails here.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <fstream>
#include <set>
#include <stdexcept>
#include <string>

#include "attic/drawing/Maper.h"
#include "blocks/BlockSet.h"
#include "blocks/looks/BlockMap.h"
#include "blocks/looks/TileMap.h"
#include "blocks/looks/TileSet.h"

namespace Qel::Quarvo {
namespace {

using BlockMap::Configuration;
using BlockMap::DECOR_ROW;

TEST(BlockMap, CubesGoToTheListsOfMergedFaces) {
  struct Case {
    ItemId Id;
    int Single, Greedy;
  };
  // A cube moves up by 8 when its faces are merged: Leaves go from 3 to 11. Fluids, stairs,
  // paintings and slopes keep their number in both tables.
  constexpr Case CASES[] = {{ItemId::Stone, 0, 8},        {ItemId::Leaves, 3, 11},       {ItemId::Glass, 2, 10},
                            {ItemId::Ice, 1, 9},          {ItemId::Flowing_Water, 4, 4}, {ItemId::Flowing_Lava, 5, 5},
                            {ItemId::Stone_Stairs, 1, 1}, {ItemId::Painting, 7, 7},      {ItemId::SlopeGlass, 2, 2}};
  auto single = BlockMap::BlockConfigGenerate(false);
  for (const Case& test : CASES) {
    EXPECT_EQ(single[size_t(test.Id)].sub_mesh_id, test.Single) << int(test.Id);
    EXPECT_EQ(BlockMap::config()[size_t(test.Id)].sub_mesh_id, test.Greedy) << int(test.Id);
  }
}

TEST(BlockMap, SettingsOfSingleKindsStandOnTopOfTheRegistry) {
  const auto& rows = BlockMap::config();
  auto row = [&](ItemId id) { return rows[size_t(id)]; };
  EXPECT_EQ(std::bit_cast<uint32_t>(row(ItemId::Bedrock).hardness), 0x7CCCCCCCu);
  EXPECT_EQ(row(ItemId::Air).solid, 0);
  EXPECT_EQ(row(ItemId::Air).light_transparency, 255);
  EXPECT_EQ(rows[DECOR_ROW], row(ItemId::Air));
  EXPECT_EQ(row(ItemId::Carrot_Block), row(ItemId::Crops));
  EXPECT_EQ(row(ItemId::Acacia_fence_gate), row(ItemId::Oak_fence_gate));
  EXPECT_EQ(row(ItemId::Standing_Sign), row(ItemId::Sign_item));
  EXPECT_EQ(row(ItemId::Sunflower), row(ItemId::Shrub));
  EXPECT_EQ(BlockType(rows[size_t(ItemId::Melon_Stem)].block_type), BlockType::Cross);
  // A stem has two shapes under one id, and the bit DECOR_ROW picks the second.
  EXPECT_EQ(BlockType(rows[size_t(ItemId::Melon_Stem) | DECOR_ROW].block_type), BlockType::FlatInMiddle);
  for (const Configuration& any : rows) ASSERT_EQ(any.is_falling, 0);
}

// The light of a kind is changed in one place, its row in blocks/kinds.
TEST(BlockMap, KindsShineAsTheirRowsSay) {
  for (int id = 0; id < 256; ++id) {
    // These two may differ from their rows; the other ids below 256 must agree with them.
    if (id == int(ItemId::Lantern) || id == int(ItemId::GiftBox)) continue;
    EXPECT_EQ(BlockMap::config()[size_t(id)].light_level, BlockSet::GetBlock(ItemId(id), 0).LightLevel()) << id;
  }
}

TEST(BlockMap, BoxesOfShapes) {
  const auto& boxes = BlockMap::face_config();
  auto box = [&](Native::FaceType face) { return boxes[size_t(face)]; };
  EXPECT_EQ(box(Native::FaceType::Default).max_z, 1);
  EXPECT_EQ(box(Native::FaceType::BedUp).min_x, 0.01f);
  EXPECT_EQ(box(Native::FaceType::Water0).max_u, 32);
  EXPECT_EQ(box(Native::FaceType::ArmorStand5).max_y, 2);
  EXPECT_EQ(boxes[174].max_x, 0);
}

TEST(Blocks, StandInTheTablesOfKindsAndTiles) {
  using enum ItemId;
  // Void has to be in this set, because the row it gets is what the others are compared with
  // below.
  const std::set<ItemId> withoutKind = {
      Void,           Armor_Stand,          EndStone,         EndStone_Fence,       EndStone_Slab, EndStone_Stairs,
      EndStone_Brick, Glowing_Redstone_Ore, Piston_Extension, Mesh_Builder_Reserved};
  const std::set<ItemId> withoutTile = {Air, Furniture};
  std::set<ItemId> numbers;
  for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
    EXPECT_TRUE(numbers.insert(id).second) << int(id) << " stands twice in src/kitlo/enums/ItemId.h";
    if (int(id) > 255 || withoutKind.contains(id)) continue;
    // Addresses are compared, not contents: a row of its own passes even if it equals that of
    // Void.
    EXPECT_NE(&BlockSet::GetBlock(id, 0), &BlockSet::GetBlock(Void, 0))
        << ToString(id) << " needs a row in src/blocks/kinds";
    // One side must be true and the other false, so a kind in withoutTile that does get a tile
    // fails as well.
    EXPECT_NE(std::ranges::count(TileMap::Pairs(), id, &TileMap::Pair::Id) > 0, withoutTile.contains(id))
        << ToString(id) << " needs a row in src/blocks/looks/TilePairs.cpp";
  }
}

TEST(TileMap, EveryVariantHasItsTile) {
  using enum TileMap::TileIds;
  struct Case {
    ItemId Id;
    uint8_t Decor;
    TileMap::TileIds Tile;
  };
  // A variant without a tile of its own ends at Default, as 200 of Stone does, instead of at the
  // tile of a neighbour.
  constexpr Case CASES[] = {{ItemId::Stone, 6, PolishedAndesiteStone},
                            {ItemId::Wool, 15, WhiteWool},
                            {ItemId::Stone_Slab, 9, SandStoneSlab},
                            {ItemId::Shrub, 3, Default},
                            {ItemId::Shrub, 4, TallWarmGrass},
                            {ItemId::Sign_item, 0, WoodenPlanks},
                            {ItemId::Cloud, 0, Cloud},
                            {ItemId::Glass, 16, WhiteGlass},
                            {ItemId::Stone, 200, Default}};
  for (const Case& test : CASES) {
    EXPECT_EQ(TileMap::remap_table()[size_t(TileMap::GetTileID(test.Id, test.Decor))], int(test.Tile))
        << int(test.Id) << " " << int(test.Decor);
  }
}

TEST(TileMap, ReadsTheCellsOfAnAtlas) {
  using enum TileMap::TileIds;
  // The text mixes both kinds of line ends, an empty line, comments on their own and behind
  // numbers, and a last line without an end. The twelve numbers are pairs of column and row in the
  // order of the heading, so side 5 of Stone, Down, is {11, 12}.
  TileMap::Cells cells = TileMap::ReadCells(
      "# South East North West Up Down\r\nStone 1 2 3 4 5 6 7 8 9 10 11 12\n\n"
      "Dirt 5 30 5 30 5 30 5 30 5 30 5 30  # also below grass");
  EXPECT_EQ(cells[size_t(Stone)][5], (TileMap::Cell{11, 12}));
  EXPECT_EQ(cells[size_t(GrassBlock)][4], (TileMap::Cell{0, 31})) << "without a line";
  EXPECT_EQ(cells[size_t(Painting_0_0)][0], (TileMap::Cell{0, 30}));
  EXPECT_EQ(cells[size_t(Painting_0_0)][1], (TileMap::Cell{30, 30}));
  EXPECT_FALSE(cells[size_t(Gravel)] == cells[size_t(Sand)]);
  // In turn: too few numbers, an unknown name, a row of 32 where 31 is the last, a thirteenth
  // number, and a name that may not have a line.
  for (const char* wrong : {"Stone 1 2 3", "Stoen 1 2 3 4 5 6 7 8 9 10 11 12", "Stone 1 2 3 4 5 6 7 8 9 10 11 32",
                            "Stone 1 2 3 4 5 6 7 8 9 10 11 12 13", "TopId 1 2 3 4 5 6 7 8 9 10 11 12"}) {
    EXPECT_THROW(TileMap::ReadCells(wrong), std::invalid_argument) << wrong;
  }
  // Both readers take the same text and pass over the lines of the other. The wide line ties the
  // cell {4, 16} to the cell {5, 30}; a cell without such a line keeps a default Cell.
  const char* both = "wide 5 30 4 16\nDirt 5 30 5 30 5 30 5 30 5 30 5 30\n";
  EXPECT_EQ(TileMap::ReadWides(both)[size_t(TileMap::IndexOf({5, 30}))], (TileMap::Cell{4, 16}));
  EXPECT_EQ(TileMap::ReadWides(both)[0], TileMap::Cell());
  EXPECT_EQ(TileMap::ReadCells(both)[size_t(Dirt)][0], (TileMap::Cell{5, 30}));
  EXPECT_THROW(TileMap::ReadWides("wide 5 30 4 32"), std::invalid_argument);
}

TEST(Maper, AddsALineForARow) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path();
  // Convert adds to the file, so a line left by an earlier run would be read as the first.
  std::filesystem::remove(folder / "Map.txt");
  const Maper maper{.ItemId = "Stone", .Order = 1};
  maper.Convert(folder);
  maper.Convert(folder);
  // TILES is one past the last order; the failed call must leave no third line, which the last
  // getline confirms.
  EXPECT_THROW((Maper{.ItemId = "Stone", .Order = TileMap::TILES}.Convert(folder)), std::out_of_range);
  std::ifstream file(folder / "Map.txt");
  std::string first, second, none;
  std::getline(file, first);
  std::getline(file, second);
  EXPECT_FALSE(std::getline(file, none));
  const TileMap::Cell south = TileMap::cells()[1][0];
  EXPECT_EQ(first.find("private static readonly Vector2i[] StoneHigh ={new Vector2i(" + std::to_string(south.Column) +
                       ", " + std::to_string(south.Row) + "), new Vector2i("),
            0u)
      << first;
  EXPECT_TRUE(first.ends_with(")};")) << first;
  EXPECT_EQ(first, second);
}

TEST(TileSet, PicksARowForEachVariant) {
  struct Case {
    ItemId Id;
    int Decor;
    uint8_t AddData;
    TileRow Row;
  };
  using enum TileRow;
  // Several rows sit at an edge: Pumpkin_Stem has a row for 8 and none for 9. The trapdoors are
  // the ones that give AddData, where 3 leads to the open picture.
  constexpr Case CASES[] = {
      {ItemId::Air, 0, 0, TileRow::Default},
      {ItemId::Apple, 0, 0, TileRow::Default},
      {ItemId::Sign_item, 7, 0, OakWoodHigh},
      {ItemId::Snowball, 0, 0, SnowBlockHigh},
      {ItemId::Grass_Block, 3, 0, TileRow::Default},
      {ItemId::Shrub, 3, 0, TileRow::Default},
      {ItemId::Shrub, 4, 0, TallWarmGrassHigh},
      {ItemId::Stone_Slab, 9, 0, SandStoneSlabHigh},
      {ItemId::Stone_Slab, 16, 0, TileRow::Default},
      {ItemId::Wood_Slab, 6, 0, TileRow::Default},
      {ItemId::Wood_Slab, 13, 0, DarkOakWoodSlabHigh},
      {ItemId::Wooden_door, 3, 0, WoodenDoorUpperHigh},
      {ItemId::Wooden_Trapdoor, 9, 2, WoodenTrapDoorHigh},
      {ItemId::Wooden_Trapdoor, 0, 3, OpenWoodenTrapDoorHigh},
      {ItemId::Farmland, 8, 0, FarmlandHigh},
      {ItemId::Pumpkin_Stem, 8, 0, MellonStem8High},
      {ItemId::Pumpkin_Stem, 9, 0, TileRow::Default},
      {ItemId::Carrot_Block, 6, 0, Carrot456High},
      {ItemId::Piston_Head, 2, 0, DarkOakWoodPlanksHigh},
      {ItemId::Sponge, 5, 0, TileRow::Sponge},
      {ItemId::Bed, 9, 0, BedHeadHigh},
  };
  for (const Case& test : CASES) {
    // Compares addresses, so that two rows with equal cells are still told apart.
    EXPECT_EQ(&TileSet::GetTiles(test.Id, test.Decor, test.AddData), &TileSet::Row(test.Row))
        << int(test.Id) << " " << test.Decor;
  }
  EXPECT_EQ(TileSet::Row(ChestLeftHigh)[0], Vector2i(5, 25));
  EXPECT_EQ(TileSet::Row(BedFootHigh)[2], Vector2i(0, 0));
}

TEST(PaintingTileSet, CutsPicturesIntoParts) {
  EXPECT_EQ(PaintingTileSet::GetTile(ItemId::Painting, 12, 4)[0], Vector2i(14, 10));
  EXPECT_EQ(PaintingTileSet::GetTile(ItemId::Painting, 3, 1)[0], Vector2i(0, 13));
  EXPECT_EQ(PaintingTileSet::GetTile(ItemId::Painting, 16, 0)[0], Vector2i(0, 0));
  // An id that is no painting gets the cell {15, 15}, but a part which painting 0 lacks throws.
  EXPECT_EQ(PaintingTileSet::GetTile(ItemId::Stone, 0, 0)[5], Vector2i(15, 15));
  EXPECT_THROW(PaintingTileSet::GetTile(ItemId::Painting, 0, 1), std::out_of_range);
}

}  // namespace
}  // namespace Qel::Quarvo
