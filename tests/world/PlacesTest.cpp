// One grid of places for everybody who reads blocks.
#include <gtest/gtest.h>

#include "tests/support/TestWorld.h"
#include "world/BlockHelper.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

// A block whose bytes tell its place.
BlockData Marked(Vector3i p) {
  // The low byte of each coordinate gets its own place above the id, so a read from a wrong cell
  // shows. At (-1, 5, 17) the bytes are 255 for x, 5 for y and 17 for z.
  return BlockData::FromBits(uint64_t(ItemId::Stone) | uint64_t(p.y & 0xFF) << 40 | uint64_t(p.x & 0xFF) << 48 |
                             uint64_t(p.z & 0xFF) << 56);
}

constexpr int FAR = INT32_MAX;
// The values stand on both sides of column borders and of the loaded area's ends. INT32_MIN is
// written as -FAR - 1, since its positive counterpart does not fit an int.
constexpr int SIDES[] = {-FAR - 1, -33, -32, -17, -16, -15, -1, 0, 1, 15, 16, 31, 32, FAR};
// Heights such as -256, 128 and 256 would land on valid cells if a reader merely masked y instead
// of checking its range.
constexpr int HEIGHTS[] = {-FAR - 1, -256, -1, 0, 1, 15, 16, 126, 127, 128, 255, 256, FAR};

bool IsLoaded(int at) { return at >= -16 && at < 32; }

class PlacesTest : public testing::Test {
 protected:
  PlacesTest() : World(-1) {
    // Nine columns, three by three: the middle one has all its neighbours, while the outer ones
    // border on columns that are not loaded.
    for (int x = -16; x <= 16; x += 16)
      for (int z = -16; z <= 16; z += 16) World.AddColumn({x, z, DimensionType::Upper}, Marked);
  }

  template <class Check>
  void ForEachPlace(Check check) {
    for (int x : SIDES)
      for (int z : SIDES)
        for (int y : HEIGHTS) {
          const Vector3i p(x, y, z);
          // isColumn ignores the height, isInside also wants y from 0 to 127. The readers below
          // differ in which of the two they report.
          const bool isColumn = IsLoaded(x) && IsLoaded(z), isInside = isColumn && y >= 0 && y < 128;
          SCOPED_TRACE(p.ToString());
          check(p, isColumn, isInside);
          // One failure ends the walk, or a single fault would be reported for up to 14 * 14 * 13
          // = 2548 places.
          if (HasFailure()) return;
        }
  }

  TestWorld World;
};

TEST_F(PlacesTest, AllReadersAgree) {
  Chunk& middle = *World.World.GetChunk(Vector2i(0, 0));
  ForEachPlace([&](Vector3i p, bool isColumn, bool isInside) {
    const BlockData there = isInside ? Marked(p) : BlockDatas::VoidBlock;
    EXPECT_TRUE(World.World.GetBlock(p).SameBytes(there));
    EXPECT_TRUE(World.World.GetBlock(DimensionType::Nether, p).SameBytes(BlockDatas::VoidBlock));
    EXPECT_EQ(BlockHelper::GetBlock(World.World, p), there.ItemId());

    // The same cells, asked for relative to the middle column.
    EXPECT_TRUE(World.World.GetBlockData(middle, p).SameBytes(there));
    const BlockDataPosition near = World.World.GetBlockDataPosition(&middle, p);
    EXPECT_EQ(near.WorldPos, p);
    // Asked through a chunk, the position has a chunk only inside the height range, yet it keeps
    // WorldPos everywhere. The lookup by place alone, below, gives the column's chunk at any
    // height.
    EXPECT_EQ(near.Chunk != nullptr, isInside);

    const BlockDataPosition place = World.World.GetBlockDataPosition(p);
    EXPECT_EQ(place.Chunk != nullptr, isColumn);
    if (isColumn) {
      EXPECT_EQ(place.WorldPos, p);
      EXPECT_TRUE(place.BlockData().SameBytes(there));
    } else {
      // Without a column the result is the empty position, unless the caller asks with true to
      // keep the coordinates.
      EXPECT_EQ(place, BlockDataPosition());
      EXPECT_EQ(World.World.GetBlockDataPosition(p, true).WorldPos, p);
    }

    const VoxelPtr ptr(World.World, p);
    EXPECT_EQ(ptr.HasValue(), isColumn);
    if (isInside) {
      EXPECT_EQ(ptr.WorldPos(), p);
      EXPECT_TRUE(ptr.BlockData().SameBytes(there));
    } else if (isColumn) {  // below the world the cursor stays at 0, above it it reads bright air
      const BlockData beyond = p.y < 0 ? Marked({p.x, 0, p.z}) : BlockDatas::AirBlock;
      EXPECT_TRUE(ptr.BlockData().SameBytes(beyond));
      // Only places above or below a column get here, so y > 0 means above: full light there, and
      // anything else below.
      EXPECT_EQ(ptr.GetLightData().AllLight() == 0xFF, p.y > 0);
    }
  });
}

TEST_F(PlacesTest, WritersLeaveForeignMemoryAlone) {
  ForEachPlace([&](Vector3i p, bool isColumn, bool isInside) {
    World.World.SetBlock(p, BlockDatas::Glowstone, true);
    // The change names the middle chunk whatever p is, and the sand must still land at p, also
    // when p belongs to another column.
    BlockChangedDataItem change(World.World.GetChunk(Vector2i(0, 0)), p, BlockData(), BlockDatas::SandBlock);
    World.World.Apply(change);
    EXPECT_EQ(World.World.GetBlock(p).ItemId(), isInside ? ItemId::Sand : ItemId::Void);
    (void)isColumn;
  });
}

// A cursor and a position that walk anywhere find what the world holds there.
TEST_F(PlacesTest, StepsLeadWhereTheyShould) {
  struct Step {
    Vector3i Diff;
    void (VoxelPtr::*Go)();
    BlockDataPosition (BlockDataPosition::*Next)() const;
    Direction Side;
  };
  const Step steps[] = {
      {Vector3i::Right, &VoxelPtr::GoRight, &BlockDataPosition::East, Direction::East},
      {Vector3i::Left, &VoxelPtr::GoLeft, &BlockDataPosition::West, Direction::West},
      {Vector3i::Forward, &VoxelPtr::GoForward, &BlockDataPosition::North, Direction::North},
      {Vector3i::Back, &VoxelPtr::GoBack, &BlockDataPosition::South, Direction::South},
      {Vector3i::Up, &VoxelPtr::GoUp, &BlockDataPosition::Up, Direction::Up},
      {Vector3i::Down, &VoxelPtr::GoDown, &BlockDataPosition::Down, Direction::Down},
  };
  ForEachPlace([&](Vector3i p, bool, bool isInside) {
    if (!isInside) return;
    for (const Step& step : steps) {
      const Vector3i next = p + step.Diff;
      // Masking with ~127 tests both ends at once: 128 keeps a high bit, and so does -1 with its
      // sign bits.
      const bool isThere = IsLoaded(next.x) && IsLoaded(next.z) && (next.y & ~127) == 0;
      VoxelPtr ptr(World.World, p);
      (ptr.*step.Go)();
      EXPECT_EQ(ptr.HasValue(), isThere);
      EXPECT_TRUE(ptr.BlockData().SameBytes(World.World.GetBlock(next)));

      const BlockDataPosition from = World.World.GetBlockDataPosition(p), to = (from.*step.Next)();
      EXPECT_EQ(to.Chunk != nullptr, isThere);
      // Leaving by height loses the coordinates, leaving sideways keeps them: up from y 127 gives
      // (0, 0, 0), east from x 31 gives x 32 without a chunk.
      EXPECT_EQ(to.WorldPos, (next.y & ~127) ? Vector3i() : next);
      EXPECT_EQ(to, from.Shift(step.Side));
      // A plain world lookup forgets the place of a missing column while a step keeps it, so the
      // two can be compared only where the cell exists.
      if (!isThere) continue;
      EXPECT_EQ(to, from.Shift(step.Diff));
      EXPECT_EQ(to, World.World.GetBlockDataPosition(next));
    }
  });
}

TEST_F(PlacesTest, ACursorFindsColumnsThatCameLater) {
  VoxelPtr ptr(World.World, {31, 9, 0});
  ptr.GoRight();
  EXPECT_FALSE(ptr.HasValue());
  World.AddColumn({48, 0, DimensionType::Upper}, Marked);
  // The cursor went on counting without a column: 32 + 16 = 48, the first cell of the new one. It
  // has to look the column up again there.
  for (int i = 0; i < 16; ++i) ptr.GoRight();
  EXPECT_EQ(ptr.WorldPos(), Vector3i(48, 9, 0));
  for (int i = 0; i < 17; ++i) ptr.GoLeft();  // over the missing one, and back
  EXPECT_EQ(ptr.WorldPos(), Vector3i(31, 9, 0));

  VoxelPtr top(World.World, {0, 127, 0});
  top.GoUp();
  // Unlike a sideways step, leaving through the top empties the cursor for good, and GoDown does
  // not bring it back. VoxelPtrGlobal refuses the step and stays at 127.
  EXPECT_EQ(top, VoxelPtr());
  top.GoDown();
  EXPECT_FALSE(top.HasValue());
  VoxelPtrGlobal held(World.World, {0, 127, 0});
  held.GoUp();
  EXPECT_EQ(held.WolrdPos(), Vector3i(0, 127, 0));
}

TEST_F(PlacesTest, ShiftsCrossManyColumns) {
  const BlockDataPosition from = World.World.GetBlockDataPosition({3, 64, 0});
  // From x 3 to 23 and z 0 to -1 the shift crosses a border on both axes. The next one ends at y
  // 64 - 70 = -6, so it gives the empty position.
  EXPECT_EQ(from.Shift(Vector3i(20, 0, -1)), World.World.GetBlockDataPosition({23, 64, -1}));
  EXPECT_EQ(from.Shift(Vector3i(0, -70, 0)), BlockDataPosition());
  EXPECT_EQ(from.Shift(Direction::None), BlockDataPosition());
  EXPECT_EQ(from.Neighbors27()[0], from.North());
  EXPECT_EQ(BlockDataPosition().Neighbors6()[4], BlockDataPosition());
}

TEST(BlockHelperTest, GridsOfPlaces) {
  using namespace BlockHelper;
  // Negative coordinates must round down, not towards zero: -1 belongs to the column at -16 and is
  // its cell 15.
  EXPECT_EQ(WorldToChunkPosition(Vector3i(-1, 5, 17)), Vector2i(-16, 16));
  EXPECT_EQ(WorldToBlockArrayPos({-1, 5, 17}), Vector3i(15, 5, 1));
  EXPECT_EQ(WorldToChunkletArrayPosition({3, -1, 3}).y, -1);
  EXPECT_EQ(WorldToChunkletPosition({3, -1, 3}).y, -16);
  // Biome cells are 128 wide and centred on multiples of 128, so the one at 0 runs from -64 to 63.
  EXPECT_EQ(WorldToBiomePosition(64, -65), Vector2i(128, -128));
  EXPECT_EQ(WorldToBiomePosition(63, -64), Vector2i(0, 0));
  EXPECT_EQ(BlockArrayToWorldPos({-16, 32}, 15, 5, 1), Vector3i(-1, 5, 33));
}

}  // namespace
}  // namespace Qel::Quarvo
