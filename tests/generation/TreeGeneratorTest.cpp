#include <gtest/gtest.h>

#include "core/RandomManager.h"
#include "generation/trees/FeatureGeneratorManager.h"
#include "tests/support/TestWorld.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i SPOT(8, 7, 8);  // on the grass, in the middle of a column

class TreeGeneratorTest : public testing::Test {
 protected:
  TreeGeneratorTest() { Core::RandomManager::SetSeed(3); }

  bool Grow(SurfaceDecorativeItems kind, bool checkNeighbour = true, Vector3i at = SPOT) {
    return Manager.GetFeatureGenerator(kind).GenerateFeature(*World.World.GetChunk(at), {at.x & 15, at.y, at.z & 15},
                                                             checkNeighbour, Updated);
  }

  FeatureGeneratorManager Manager;
  TestWorld World;
  EvolvedBlocks Updated;
};

TEST_F(TreeGeneratorTest, EveryKindGrowsAndTellsWhatItChanged) {
  struct Case {
    SurfaceDecorativeItems Kind;
    int Decor;
  };
  for (Case c : {Case{SurfaceDecorativeItems::StandardTree, 0},
                 {SurfaceDecorativeItems::NormalSpruceTree, 1},
                 {SurfaceDecorativeItems::BirchTree, 2},
                 {SurfaceDecorativeItems::JungleTree, 3},
                 {SurfaceDecorativeItems::SavannaTree, 4},
                 {SurfaceDecorativeItems::DarkOakTree, 5}}) {
    SCOPED_TRACE(ToString(c.Kind));
    for (int tree = 0; tree < 8; ++tree) {
      ASSERT_TRUE(Grow(c.Kind));
      EXPECT_TRUE(Updated.Success);
      EXPECT_TRUE(World.At(SPOT).EqualBlockWithDecor(BlockData(ItemId::Wood, uint8_t(c.Decor))));
      int changes = 0, grown = 0;
      for (const auto& column : Updated.Chunks())
        for (const BlockChangedDataItem& change : column.Changes) {
          ++changes;
          EXPECT_TRUE(World.At(change.WorldBlockPos).SameBytes(change.NewData));
        }
      for (int x = -16; x < 32; ++x)
        for (int z = -16; z < 32; ++z)
          for (int y = SPOT.y; y < 30; ++y)
            if (World.Id({x, y, z}) != ItemId::Air) ++grown, World.Set({x, y, z}, BlockDatas::AirBlock);
      EXPECT_EQ(grown, changes);
    }
  }
  EXPECT_THROW(Manager.GetFeatureGenerator(SurfaceDecorativeItems(6)), std::out_of_range);
}

TEST_F(TreeGeneratorTest, WhereATreeGrows) {
  struct Case {
    const char* Name;
    Vector3i Where;
    BlockData What;
    SurfaceDecorativeItems Kind;
    bool Grows;
  };
  const Vector3i below = SPOT + Vector3i::Down, above = SPOT + Vector3i::Up;
  for (const Case& c : {
           Case{"on dirt", below, BlockDatas::DirtBlock, SurfaceDecorativeItems::BirchTree, true},
           {"on sand", below, BlockDatas::SandBlock, SurfaceDecorativeItems::BirchTree, false},
           {"under a roof", above, BlockDatas::Glowstone, SurfaceDecorativeItems::BirchTree, false},
           {"in water", SPOT, BlockDatas::WaterBlock, SurfaceDecorativeItems::BirchTree, false},
           {"a jungle tree in water", SPOT, BlockDatas::WaterBlock, SurfaceDecorativeItems::JungleTree, true},
       }) {
    const BlockData before = World.At(c.Where);
    World.Set(c.Where, c.What);
    EXPECT_EQ(Grow(c.Kind), c.Grows) << c.Name;
    if (c.Grows) {
      for (const auto& column : Updated.Chunks())
        for (const BlockChangedDataItem& change : column.Changes) World.Set(change.WorldBlockPos, BlockDatas::AirBlock);
    } else {
      EXPECT_TRUE(Updated.IsEmpty()) << c.Name;
    }
    World.Set(c.Where, before);
  }
}

TEST_F(TreeGeneratorTest, OnlyItsOwnColumnUnlessNeighboursMayBeUsed) {
  EXPECT_FALSE(Grow(SurfaceDecorativeItems::BirchTree, false, {0, 7, 0}));
  EXPECT_TRUE(Grow(SurfaceDecorativeItems::BirchTree, true, {0, 7, 0}));
  EXPECT_FALSE(Grow(SurfaceDecorativeItems::BirchTree, true, {-32, 7, -32})) << "beyond the loaded world";
  EXPECT_TRUE(Grow(SurfaceDecorativeItems::BirchTree, false));
  EXPECT_TRUE(Updated.IsEmpty());
}

}  // namespace
}  // namespace Qel::Quarvo
