// What is built across the border of two columns, and columns that leave while somebody works in them.
#include <gtest/gtest.h>

#include "building/kinds/BlockRail.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/ports/IBuildManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/AABBRaycastResult.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

// A step north adds to z and a step west takes from x.
constexpr Vec3 NORTH(0, 0, 1), WEST(-1, 0, 0);

// Builds the way a player does who clicks the top of the block below, so joins and shapes come
// from the building rules. For a place at y 5 the floor is at y 4 and the point hit at y 4.5,
// since blocks are centred on whole numbers. The result tells whether it was built, for callers to
// assert on.
bool Put(TestPlay& play, ItemId id, Vector3i place, Vec3 look = NORTH) {
  const Vector3i floor = place + Vector3i::Down;
  const AABBRaycastResult hit{.SurroundingBlock = SurroundingBlock(floor, play.At(floor), false, false),
                              .Normal = {0, 1, 0},
                              .Point = {place.x, place.y - 0.5f, place.z},
                              .Distance = 1};
  const ItemPtr item = ItemSet::GetItemClone(id, 0);
  return play.Services()
      .GeneralBuildManager()
      ->Build(hit, &play.Player(), look, id, 0, item->IsBlock, item, false)
      .Success;
}

// The two ticks give the neighbours time to change their shape before the next check reads them.
void Dig(TestPlay& play, Vector3i place) {
  play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, place, nullptr, false);
  play.Tick(2);
}

TEST(Borders, BlocksJoinAcrossThemAndOpenUpAgain) {
  using enum KitloCore::ItemId;
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  constexpr int WEST_BIT = 1, NORTH_BIT = 2, EAST_BIT = 4, SOUTH_BIT = 8;
  // Columns are 16 wide, so -17 is the last cell of column -2 and -16 the first of column -1, on
  // both axes. One step along x or z thus crosses a border. Below zero it also matters that the
  // division rounds down: cut towards zero, both cells would fall into column -1.
  const Vector3i corner(-17, TestPlay::GROUND + 1, -17);  // of four columns
  struct Side {
    Vector3i Next;
    int There, Back;
  };
  // There is the bit the corner gets towards its neighbour, Back the one the neighbour gets in
  // return. A step along x gives east (4) there and west (1) back.
  for (const Side& side : {Side{{1, 0, 0}, EAST_BIT, WEST_BIT}, Side{{0, 0, 1}, NORTH_BIT, SOUTH_BIT}}) {
    const Vector3i next = corner + side.Next;
    for (ItemId id : {Oak_Fence, Nether_Brick_Fence, Cobblestone_Wall, Glass_Pane, Iron_Bars, String}) {
      ASSERT_TRUE(Put(play, id, corner)) << int(id);
      const BlockData alone = play.At(corner);
      ASSERT_TRUE(Put(play, id, next)) << int(id);
      play.Tick(2);
      // With the old additional data put back, the block must equal the one that stood alone, so
      // joining may change nothing else.
      EXPECT_TRUE(play.At(corner).WithAdditional(alone.AdditionalData()).SameBytes(alone)) << int(id);
      // The mask keeps the four direction bits and leaves any higher ones out of the comparison.
      EXPECT_EQ(play.At(corner).AdditionalData() & 15, side.There) << int(id);
      EXPECT_EQ(play.At(next).AdditionalData() & 15, side.Back) << int(id);
      Dig(play, next);
      EXPECT_EQ(play.At(corner).AdditionalData() & 15, 0) << int(id);
      Dig(play, corner);
    }
    ASSERT_TRUE(Put(play, Rail, corner) && Put(play, Rail, next));
    EXPECT_EQ(play.At(corner).AdditionalData(), side.There == EAST_BIT ? BlockRail::EAST_WEST : BlockRail::NORTH_SOUTH);
    // One link is expected, as the rail has a partner on one end and none on the other.
    EXPECT_EQ(BlockRail::ConnectNums(play.World(), DimensionType::Upper, corner), 1);
    Dig(play, next), Dig(play, corner);
  }

  const Vector3i east = corner + Vector3i(1, 0, 0);
  // The first stair looks west and the second north, by the default of Put, so the first has to
  // bend. Once the second is dug, the first must be back at its straight value.
  ASSERT_TRUE(Put(play, Stone_Stairs, corner, WEST) && Put(play, Stone_Stairs, east));
  EXPECT_NE(play.At(corner).AdditionalData(), 0x83) << "they turn the corner";
  Dig(play, east);
  EXPECT_EQ(play.At(corner).AdditionalData(), 0x83);
  Dig(play, corner);

  ASSERT_TRUE(Put(play, Chest, corner) && Put(play, Chest, east));
  // The sum leaves open which of the chests becomes which half. A chest left alone goes back to 0.
  EXPECT_EQ(play.At(corner).DecorId() + play.At(east).DecorId(), 3) << "two halves";
  Dig(play, east);
  EXPECT_EQ(play.At(corner).DecorId(), 0);
}

TEST(Borders, ATrackIntoLandThatIsNotThereStays) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i last(8, TestPlay::GROUND + 1, 15), beyond = last + Vector3i(0, 0, 1);
  ASSERT_TRUE(Put(play, ItemId::Rail, last) && Put(play, ItemId::Rail, beyond));
  // The two rails are already joined north to south when the far one leaves. The rail laid beside
  // them next must not draw the near one away from a partner that is merely unloaded.
  play.Unload(beyond);
  ASSERT_TRUE(Put(play, ItemId::Rail, last + Vector3i(1, 0, 0)));
  EXPECT_EQ(play.At(last).AdditionalData(), BlockRail::NORTH_SOUTH);
  play.Load();
  EXPECT_EQ(BlockRail::ConnectNums(play.World(), DimensionType::Upper, beyond), 1);
}

TEST(Borders, ARailAtTheEdgeOfASmallMapTurnsToANewOne) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i last(8, TestPlay::GROUND + 1, 15);
  play.Unload(last + Vector3i(0, 0, 1));
  // With the whole world loaded, an absent column is the end of the map and not land still to
  // come, so the last rail is free to turn east to west.
  play.Services().GameData()->WorldData.LoadWholeWorld = true;
  ASSERT_TRUE(Put(play, ItemId::Rail, last) && Put(play, ItemId::Rail, last + Vector3i(1, 0, 0)));
  EXPECT_EQ(play.At(last).AdditionalData(), BlockRail::EAST_WEST);
}

TEST(Borders, AColumnMayLeaveWhileOneWorksInIt) {
  using enum KitloCore::ItemId;
  TestPlay play;
  const Vector3i beyond(8, TestPlay::GROUND + 1, 17);  // in the next column
  play.Stand({8, TestPlay::GROUND + 1, 13});
  play.Set(beyond, Dirt);
  // The work starts while the column is there and goes on after it has left. The dirt must be
  // whole when the column returns.
  play.Hold(beyond, 10);
  play.Unload(beyond);
  play.Hold(beyond, 30);
  play.Load();
  EXPECT_EQ(play.Id(beyond), Dirt);

  // Sand lies over a hole, and the player has just stepped on it.
  const Vector3i loose = beyond + Vector3i(0, 2, 0);
  play.Set(beyond, BlockData());
  play.Set(loose, Sand);
  // The VoxelPtr is made anew for each step, because the column is unloaded and loaded again
  // between the two.
  const auto step = [&] { play.Services().GeneralBuildManager()->CheckGroundPtr(VoxelPtr(play.World(), loose)); };
  step();
  // No tick runs between the step and the unloading, so whatever the step set going comes due
  // while the column is away.
  play.Unload(beyond);
  play.Tick(10);
  play.Load();
  EXPECT_EQ(play.Id(loose), Sand);
  // The second step starts the fall again, and the sand drops two cells to where the dirt was.
  step();
  play.Tick(60);
  EXPECT_EQ(play.Id(loose), Air);
  EXPECT_EQ(play.Id(beyond), Sand);
}

}  // namespace
}  // namespace Qel::Quarvo
