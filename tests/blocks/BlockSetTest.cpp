/*
 * Checks how BlockSet finds a block from an id and variant, and that the traits table, the
 * textures and the performance setting agree with it. Block lookups are compared by address, since
 * a fallback returns the very block of another id or variant. GetBlock answers for ids out of
 * range too, while GetBlockInventoryType throws for ids it has no class for. The last test changes
 * a setting that is shared by the whole process.
 */
#include "blocks/BlockSet.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "attic/world/InventoryClasses.h"
#include "blocks/BlockTraitsTable.h"
#include "blocks/Tile.h"

namespace Qel::Quarvo {
namespace {

TEST(BlockSet, UnknownIdsAndVariantsHaveAFallback) {
  struct Case {
    const char* Name;
    ItemId Id;
    int DecorId;
    ItemId SameId;
    int SameDecorId;
  };
  // Three kinds of fallback appear here: a hole between variants leads to variant 0 of the same
  // id, a variant past the end may lead to another id altogether, and an id that is no block leads
  // to Void. A bucket is an item too, but leads to its liquid.
  constexpr Case CASES[] = {
      {"one kind for all variants", ItemId::Stone, 3, ItemId::Stone, 0},
      {"a hole between variants", ItemId::Pumpkin_Stem, 5, ItemId::Pumpkin_Stem, 0},
      {"beyond the variants", ItemId::Shrub, 16, ItemId::Dead_Bush, 0},
      {"variants of their own", ItemId::Shrub, 15, ItemId::Sunflower, 0},
      {"an id between blocks", ItemId(9), 0, ItemId::Void, 0},
      {"an item that is no block", ItemId::Apple, 0, ItemId::Void, 0},
      {"beyond all ids", ItemId(5000), 0, ItemId::Void, 0},
      {"below all ids", ItemId(-1), -1, ItemId::Void, 0},
      {"a bucket places its liquid", ItemId::Lava_Bucket, 0, ItemId::Flowing_Lava, 0},
  };
  for (const Case& c : CASES) {
    EXPECT_EQ(&BlockSet::GetBlock(c.Id, c.DecorId), &BlockSet::GetBlock(c.SameId, c.SameDecorId)) << c.Name;
  }
  // Variant 8 has a shape of its own, unlike the hole at 5 above.
  EXPECT_EQ(BlockSet::GetBlock(ItemId::Pumpkin_Stem, 8).BlockType(), BlockType::FlatInMiddle);
  EXPECT_EQ(BlockSet::GetMaxDecorId(ItemId::SlopeSpecial), 34);
  EXPECT_EQ(BlockSet::GetMaxDecorId(ItemId::Wool), 15);
}

TEST(BlockSet, ItemsAreSortedIntoClasses) {
  EXPECT_EQ(BlockSet::GetBlockInventoryType(ItemId::Trowel), BlockInventoryType::Tool);
  // None is a class that an item can have; an id without a class throws instead, as the next line
  // shows.
  EXPECT_EQ(BlockSet::GetBlockInventoryType(ItemId::Cloud), BlockInventoryType::None);
  EXPECT_THROW(BlockSet::GetBlockInventoryType(ItemId::Furniture), std::out_of_range);
  EXPECT_THROW(BlockSet::GetBlockInventoryType(ItemId(-1)), std::out_of_range);
}

TEST(BlockSet, SomeKindsAreNoPartOfFurniture) {
  EXPECT_TRUE(Block::MayBeFurniture(ItemId::Stone));
  EXPECT_FALSE(Block::MayBeFurniture(ItemId::Furniture));
  EXPECT_FALSE(Block::MayBeFurniture(ItemId::Air));
}

TEST(BlockTraitsTable, AnswersLikeTheKinds) {
  using Native::BlockTraits;
  EXPECT_TRUE(Traits()[BlockData(ItemId::Stone, 0)].Has(BlockTraits::Occludes | BlockTraits::Collider));
  EXPECT_FALSE(Traits()[BlockData(ItemId::Stone, 0)].Has(BlockTraits::PassesLight));
  EXPECT_TRUE(Traits()[BlockData(ItemId::Flowing_Water, 1)].Has(BlockTraits::Liquid | BlockTraits::PassesLight));
  EXPECT_EQ(Traits()[BlockData(ItemId::Pumpkin, 0)].LightLevel, 15);
  EXPECT_EQ(Traits()[BlockData(ItemId::Pumpkin, 1)].LightLevel, 0);
  EXPECT_EQ(Traits()[BlockData(ItemId::SlopeSpecial, 20)].LightLevel, 15) << "cut from glowstone";
  EXPECT_EQ(Traits()[BlockData(ItemId::SlopeSpecial, 0)].LightLevel, 0);
  // The id 9 lies between blocks, so the table has to give the solid sides of Void for it,
  // whatever the variant.
  EXPECT_EQ(Traits().Get(9, 200).SolidSides, 0xFF);  // Void

  BlockData planned(ItemId::Stone, 0);
  // A blueprint has the same id and variant as the stone above, yet no collider, so the lookup
  // must take this mark into account as well.
  planned.SetIsBlueprint(true);
  EXPECT_FALSE(Traits()[planned].Has(BlockTraits::Collider));
}

// The front tile belongs to the side that equals the facing: it shows on the south side when the
// furnace faces south and on the north side when it faces north. The top stays the same when the
// furnace turns, and no side gives the empty tile.
TEST(BlockData, ShowsTheTileOfTheSideThatIsTurnedThere) {
  BlockData furnace(ItemId::Furnace, 0);
  auto tile = [&](Direction side, Direction face) { return furnace.TexturePosition(side, face, 0); };
  Tile front = tile(Direction::South, Direction::South);
  EXPECT_NE(front, Constants::EmptyTile);
  EXPECT_NE(front, tile(Direction::North, Direction::South));
  EXPECT_EQ(front, tile(Direction::North, Direction::North));
  EXPECT_EQ(tile(Direction::Up, Direction::East), tile(Direction::Up, Direction::South));
  EXPECT_EQ(tile(Direction::None, Direction::East), Constants::EmptyTile);
}

TEST(BlockSet, SlowDevicesDrawLeavesOpaque) {
  // The view is taken once, before the setting changes, and both later reads go through it, so a
  // change has to reach views that already exist.
  Native::BlockTraitsView traits = Traits();
  BlockData leaves(ItemId::Leaves, 2);
  BlockSet::SetPerformance(DevicePerformance::Low);
  EXPECT_FALSE(leaves.Block().IsTransparent());
  EXPECT_FALSE(traits[leaves].Has(Native::BlockTraits::Transparent));
  BlockSet::SetPerformance(DevicePerformance::Medium);
  EXPECT_TRUE(leaves.Block().IsTransparent());
  EXPECT_TRUE(traits[leaves].Has(Native::BlockTraits::Transparent));
}

}  // namespace
}  // namespace Qel::Quarvo
