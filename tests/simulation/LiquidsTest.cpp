// Water and lava: where they run, what they meet, and that they come to rest.
#include <gtest/gtest.h>

#include <random>

#include "blocks/Is.h"
#include "native/BlockDatas.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/ISaveManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::LiquidsCases {
namespace {

using enum KitloCore::ItemId;

constexpr int FLOOR = TestPlay::GROUND + 1;  // the lowest free layer
constexpr Vector3i SPRING{24, FLOOR, 24};
constexpr int WATER_PASS = 10, LAVA_PASS = 30;  // ticks

// Steps are counted along x and z only, never diagonally. This is how a liquid spreads on flat
// ground, and it gives the diamond shape.
int Distance(Vector3i a, Vector3i b) { return std::abs(a.x - b.x) + std::abs(a.z - b.z); }

TEST(Liquids, ASpringOnFlatGroundMakesADiamondAndDriesUpWhenItIsScooped) {
  struct Case {
    ItemId Id;
    int Pass, Reach, Drying;  // ticks, blocks, passes
  };
  // Water reaches 7 cells and gets 9 passes, which is 90 ticks. Lava reaches 3 and gets 5 passes
  // of 30 ticks, which is 150. The two passes to spare would show a liquid that runs too far.
  for (const Case& c : {Case{Flowing_Water, WATER_PASS, 7, 12}, Case{Flowing_Lava, LAVA_PASS, 3, 4}}) {
    TestPlay play;
    play.Set(SPRING, c.Id);
    play.Tick(c.Pass * (c.Reach + 2));
    for (int x = -9; x <= 9; ++x)
      for (int z = -9; z <= 9; ++z) {
        const Vector3i place = SPRING + Vector3i(x, 0, z);
        const BlockData block = play.At(place);
        const int distance = Distance(place, SPRING);
        EXPECT_EQ(block.ItemId(), distance <= c.Reach ? c.Id : Air) << x << " " << z;
        // The depth equals the distance from the spring, which itself has 0. Air reads 0 too, so
        // the id has to be checked as well.
        EXPECT_EQ(block.Depth(), distance <= c.Reach ? distance : 0) << x << " " << z;
      }
    play.Set(SPRING, Air);
    const auto isWet = [&] {
      for (int x = -9; x <= 9; ++x)
        for (int z = -9; z <= 9; ++z)
          if (play.Id(SPRING + Vector3i(x, 0, z)) != Air) return true;
      return false;
    };
    int ticks = 0;
    // The limit of 20 passes ends the loop even if the pool never dries, so a mistake makes the
    // test fail instead of hang.
    for (; isWet() && ticks < c.Pass * 20; ++ticks) play.Tick();
    // Ticks are rounded up to whole passes. For water, anything from 111 to 120 ticks counts as
    // 12.
    EXPECT_EQ((ticks + c.Pass - 1) / c.Pass, c.Drying) << "passes";
  }
}

TEST(Liquids, WaterPouredIntoADryingPoolStays) {
  // The water is poured one tick before the first or the second pass after the scooping, at tick 9
  // or 19. The drying is then under way, and the new source must not be swept up in it.
  for (int ticks : {WATER_PASS - 1, 2 * WATER_PASS - 1}) {  // just before a pass
    TestPlay play;
    play.Set(SPRING, Flowing_Water);
    play.Tick(WATER_PASS * 4);
    play.Set(SPRING, Air);
    play.Tick(ticks);
    const Vector3i poured = SPRING + Vector3i(1, 0, 0);
    play.Set(poured, BlockDatas::WaterBlock);
    // Fifteen passes are more than the 12 that a whole pool needs to dry, so a source wrongly
    // marked for drying would be gone by now.
    play.Tick(WATER_PASS * 15);
    EXPECT_EQ(play.Id(poured), Flowing_Water) << "after " << ticks << " ticks";
  }
}

TEST(Liquids, WaterRunsToTheNearestDropAndFallsIntoIt) {
  TestPlay play;
  // The hole lies within the reach of 7 cells. The water must take the way to it and leave the
  // other three sides of the spring dry instead of making a diamond.
  const Vector3i hole = SPRING + Vector3i(3, -1, 0);
  play.Set(hole, Air);
  play.Set(SPRING, Flowing_Water);
  play.Tick(WATER_PASS * 8);
  EXPECT_EQ(play.Id(SPRING + Vector3i(3, 0, 0)), Flowing_Water);
  // Falling water starts again at depth 1, although the cell above the hole is already three steps
  // from the spring.
  EXPECT_EQ(play.At(hole).Depth(), 1);
  EXPECT_EQ(play.Id(hole), Flowing_Water);
  for (Vector3i dry : {Vector3i(-1, 0, 0), Vector3i(0, 0, 1), Vector3i(0, 0, -1)})
    EXPECT_EQ(play.Id(SPRING + dry), Air);
}

TEST(Liquids, BetweenTwoSpringsAThirdRises) {
  TestPlay play;
  play.Set(SPRING, Flowing_Water);
  play.Set(SPRING + Vector3i(2, 0, 0), Flowing_Water);
  play.Tick(WATER_PASS * 10);
  // A cell fed from its side would read 1 here, being one step from either spring. The 0 is the
  // depth of a source.
  EXPECT_EQ(play.At(SPRING + Vector3i(1, 0, 0)).Depth(), 0);
  play.Set(SPRING + Vector3i(1, 0, 0), Air);
  play.Tick(WATER_PASS * 3);
  EXPECT_EQ(play.At(SPRING + Vector3i(1, 0, 0)).Depth(), 0);
}

TEST(Liquids, ABucketIsPouredAndScoopedAndALakeFillsTheHoleBesideIt) {
  TestPlay play;
  play.Stand(SPRING + Vector3i(0, 0, -3));
  play.Give(Water_Bucket);
  // The tap goes to the floor, and the water lands in the free cell above it. The later tap with
  // the empty bucket therefore aims at that cell.
  play.Tap(SPRING + Vector3i::Down);
  play.Tick(WATER_PASS * 3);
  EXPECT_EQ(play.Id(SPRING + Vector3i::Right), Flowing_Water);
  play.Give(Bucket);
  play.Tap(SPRING);
  play.Tick(WATER_PASS * 25);
  EXPECT_EQ(play.Id(SPRING + Vector3i::Right), Air);
  EXPECT_EQ(play.Carries(Water_Bucket), 1);

  const Vector3i shore = SPRING + Vector3i::Down;
  // This lake is sunk into the surface layer. The cell at x + 1 is left as a wall, and it must
  // hold until it is dug away, or the flow after that would prove nothing.
  play.Fill(shore + Vector3i(2, 0, 0), shore + Vector3i(4, 0, 2), BlockData(Flowing_Water, 0));
  play.Tick(WATER_PASS * 2);
  EXPECT_NE(play.Id(shore + Vector3i::Right), Flowing_Water);
  play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, shore + Vector3i::Right, nullptr, false);
  play.Tick(WATER_PASS * 2);
  EXPECT_EQ(play.Id(shore + Vector3i::Right), Flowing_Water);
}

TEST(Liquids, ItWashesLooseThingsAwayAndStopsAtTheRest) {
  struct Case {
    ItemId Id;
    bool IsWashedAway;
  };
  for (const Case& c :
       {Case{Torch, true}, Case{Dandelion, true}, Case{Rail, true}, Case{Stone_Slab, false}, Case{Ladder, false},
        Case{Wall_Sign, false}, Case{Standing_Sign, false}, Case{Oak_Fence, false}}) {
    TestPlay play;
    const Vector3i beside = SPRING + Vector3i(1, 0, 0);
    const BlockData block(c.Id, 0);
    play.Set(beside, block);
    play.Set(SPRING, Flowing_Water);
    play.Tick(WATER_PASS * 2);
    EXPECT_EQ(play.Id(beside), c.IsWashedAway ? Flowing_Water : block.ItemId()) << int(c.Id);
    // The bool is compared as a number: exactly one drop for what is washed away, and none for
    // what withstands.
    EXPECT_EQ(play.Services().DropManager()->Items().size(), c.IsWashedAway) << int(c.Id);
  }
}

TEST(Liquids, WhereLavaMeetsWaterThereIsStone) {
  // The thin lava is given the height that belongs to depth 1, so it counts as flowing and not as
  // a source. This decides between Obsidian and the other two stones.
  const BlockData lava(Flowing_Lava, 0), thin = lava.WithHeight(BlockData::GetLavaHeightFromDepth(1)),
                                         water(Flowing_Water, 0);
  struct Case {
    const char* Name;
    // First and Second are offsets from SPRING and are set in this order, so the second block is
    // the one that meets the other. At is the cell in which the new stone must appear.
    Vector3i First;
    BlockData FirstBlock;
    Vector3i Second;
    BlockData SecondBlock;
    Vector3i At;
    ItemId Result;
  };
  const Vector3i up = Vector3i::Up, side = Vector3i::Right, here;
  for (const Case& c : {Case{"water poured into a source of lava", here, lava, here, water, here, Obsidian},
                        Case{"water above a source of lava", here, lava, up, water, here, Obsidian},
                        Case{"water above flowing lava", here, thin, up, water, here, Stone},
                        Case{"a source of lava beside water", side, water, here, lava, here, Obsidian},
                        Case{"flowing lava beside water", side, water, here, thin, here, Cobblestone},
                        Case{"lava above water", here, water, up, lava, here, Stone}}) {
    TestPlay play;
    // Bricks close the sides that a case does not use. The liquids then stay where they were set,
    // and no stream around the corner can bring about another meeting.
    for (Vector3i wall : Vector3i::Directions4)
      if (wall != side) play.Set(SPRING + wall, Bricks);
    if (c.Second != side && c.First != side) play.Set(SPRING + side, Bricks);
    play.Set(SPRING + c.First, c.FirstBlock);
    play.Set(SPRING + c.Second, c.SecondBlock);
    // Three ticks are fewer than one pass of water or lava, so the stone must come from the
    // contact itself and not from a later flow.
    play.Tick(3);
    EXPECT_EQ(play.Id(SPRING + c.At), c.Result) << c.Name;
  }
}

TEST(Liquids, ASaveBringsThemToRestAndAColumnTakesItsFlowAlong) {
  TestPlay play;
  play.Set(SPRING, Flowing_Water);
  play.Tick(WATER_PASS * 2);
  // The column goes away after two passes, with the diamond half made. The four passes that follow
  // cannot reach it, so the flow has to be taken up again after loading.
  play.Unload(SPRING);
  play.Tick(WATER_PASS * 4);
  play.Load();
  play.Tick(WATER_PASS * 9);
  // The cell is 4 + 3 = 7 steps away, at the very rim of the diamond. If it is wet with depth 7,
  // the flow has run its full course.
  EXPECT_EQ(play.At(SPRING + Vector3i(4, 0, 3)).Depth(), 7);

  play.Set(SPRING, Air);
  // No tick is run between scooping and leaving. Leaving itself must let the water dry up before
  // the world is stored.
  play.ComeBack();
  EXPECT_EQ(play.Id(SPRING + Vector3i(1, 0, 0)), Air);
}

TEST(Liquids, AStreamHearsOfTheColumnBesideItWhenThatIsBack) {
  // Columns are 16 cells wide, so the border runs between x = 31 and x = 32. The spring is in one
  // column, and the place 3 steps away is in the other.
  const Vector3i spring(30, FLOOR, 24), beyond(33, FLOOR, 24);  // in the next column
  TestPlay play;
  play.Unload(beyond);
  play.Set(spring, Flowing_Water);
  play.Tick(WATER_PASS * 9);
  play.Load();
  play.Tick(WATER_PASS * 9);
  EXPECT_EQ(play.Id(beyond), Flowing_Water);
  EXPECT_EQ(play.At(beyond).Depth(), 3);

  play.Unload(beyond);
  // The spring is taken while the water beyond the border is away. When that column comes back,
  // its water has to learn that nothing feeds it any more.
  play.Set(spring, Air);
  play.Tick(WATER_PASS * 15);
  play.Load();
  play.Tick(WATER_PASS * 15);
  EXPECT_EQ(play.Id(beyond), Air);

  // The pool is at x = 32, the first cell of the next column, with stone on its four sides. The
  // wall at x = 31 stands in the column that stays loaded, so it can be removed while the pool is
  // away.
  play.Set(beyond + Vector3i::Left, Flowing_Water);  // a pool behind a wall
  for (Vector3i wall : {Vector3i(0, 0, 0), Vector3i(-1, 0, 1), Vector3i(-1, 0, -1), Vector3i(-2, 0, 0)})
    play.Set(beyond + wall, Stone);
  play.Unload(beyond);
  play.Set(beyond + Vector3i(-2, 0, 0), Air);
  play.Tick(WATER_PASS);
  play.Load();
  play.Tick(WATER_PASS * 3);
  EXPECT_EQ(play.Id(beyond + Vector3i(-2, 0, 0)), Flowing_Water);
}

TEST(Liquids, AStreamGoesOnWhenTheWorldWasLeftOrKilledInTheMiddle) {
  const Vector3i spring(30, FLOOR, 24), beyond(33, FLOOR, 24);  // in the next column
  // Anything that is not water counts as 0, and the stream has depth 3 at this place. One number
  // thus tells a full stream from a dry bed.
  const auto expect = [&](TestPlay& play, int depth) {
    play.Tick(WATER_PASS * 12);
    EXPECT_EQ(play.Id(beyond) == Flowing_Water ? play.At(beyond).Depth() : 0, depth);
  };
  TestPlay play;
  play.Unload(beyond);
  play.Set(spring, Flowing_Water);
  play.Tick(WATER_PASS * 9);
  // The world is left and entered here instead of only loading the column. What the stream still
  // has to do must therefore be kept in the save and not just in memory.
  play.ComeBack();
  expect(play, 3);
  play.Unload(beyond);
  play.Set(spring, Air);
  play.Tick(WATER_PASS * 15);
  play.ComeBack();
  expect(play, 0);

  play.Set(spring, Flowing_Water);
  play.Tick(WATER_PASS * 2);
  play.Unload(spring);  // in the middle of its flow
  play.ComeBack();
  expect(play, 3);
  play.Set(spring, Air);
  play.Tick(WATER_PASS * 2);
  play.World().SaveSoon();  // an autosave: unlike leaving, it does not let the liquid finish flowing
  play.Tick();
  // The save is still being written after the tick. A crash before its end would test the loss of
  // the save and not what the save holds.
  play.WaitFor([&] { return !play.Services().SaveManager()->IsSaving(); });
  play.Crash();
  expect(play, 0);
}

// A brook winds down a staircase in a shaft, six cells to each step: more than a save lets flow at one go.
TEST(Liquids, ASaveBringsALongBrookToItsEnd) {
  constexpr int TOP = 100, SIDE = 8;
  TestPlay play;
  // The shaft is a solid block 10 cells wide with walls of one cell, so the brook can use 8 by 8
  // cells inside and has no way out except the stairs cut below.
  play.Fill({16, FLOOR, 16}, {16 + SIDE + 1, TOP + 1, 16 + SIDE + 1}, BlockData(Stone, 0));
  Vector3i place{17, TOP, 17}, way{1, 0, 0};
  for (int step = 0; place.y > FLOOR; ++step) {
    play.Fill(place, place + Vector3i::Up, BlockDatas::AirBlock);
    const Vector3i next = place + way;
    // At a wall the direction turns by a quarter: from (1, 0, 0) to (0, 0, 1), then (-1, 0, 0),
    // (0, 0, -1) and back to the first. The way winds round inside the shaft.
    if (next.x < 17 || next.x > 16 + SIDE || next.z < 17 || next.z > 16 + SIDE) way = {-way.z, 0, way.x};
    place += way;
    // Every sixth cell is also a drop of one layer. Water starts again at depth 1 there and
    // reaches 7, so six cells from drop to drop never let it run dry.
    if (step % 6 == 5) play.Fill(place, place + Vector3i::Up, BlockDatas::AirBlock), --place.y;
  }
  play.Fill(place, place + Vector3i::Up, BlockDatas::AirBlock);
  play.Set({17, TOP, 17}, Flowing_Water);
  int turns = 0, records = 0;
  const auto settling = play.World().PreSaveHook.Subscribe([&] { ++turns; });
  const auto recording = play.World().RecordHook.Subscribe([&] { ++records; });
  play.Save();
  EXPECT_EQ(play.Id(place), Flowing_Water);
  // One turn is not enough for this length, so the save must raise its hook again until the brook
  // has reached the foot of the stairs.
  EXPECT_GT(turns, 1);
  EXPECT_EQ(records, 1) << "what flows is listed once, after all of them";
}

// After any digging, building, pouring and scooping, liquids come to rest in the end.
TEST(Liquids, PoolsAlwaysComeToRest) {
  TestPlay play;
  // The seed is fixed, so every run makes the same moves and a failure can be repeated.
  std::mt19937 random(7);
  const auto draw = [&](int count) { return int(random() % unsigned(count)); };
  for (int round = 0; round < 6; ++round) {
    for (int i = 0; i < 60; ++i) {
      const Vector3i place = SPRING + Vector3i(draw(14) - 7, draw(5) - 2, draw(14) - 7);
      // Air and water appear twice among the eight kinds, which makes each of them come up in a
      // quarter of the draws.
      constexpr ItemId KINDS[] = {Air, Air, Stone, Flowing_Water, Flowing_Water, Flowing_Lava, Sand, Oak_Fence};
      BlockData block(KINDS[draw(8)], 0);
      if (block.ItemId() == Flowing_Water && draw(3) == 0) block = block.WithHeight(draw(16));  // any bytes
      play.Set(place, block);
      if (draw(4) == 0) play.Tick(draw(15));
    }
    // This gives 1800 ticks of peace, or 60 passes of lava and 180 of water, before the state is
    // taken down.
    play.Tick(60 * LAVA_PASS);
    const auto look = [&] {
      std::vector<std::string> liquids;
      // The box reaches 16 cells to each side while the blocks are placed within 7, so water that
      // runs 7 cells farther on flat ground is still seen.
      for (int x = -16; x <= 16; ++x)
        for (int y = -4; y <= 4; ++y)
          for (int z = -16; z <= 16; ++z)
            if (const Vector3i place = SPRING + Vector3i(x, y, z); Is::Liquid(play.Id(place)))
              liquids.push_back(place.ToString() + " " + play.At(place).ToString());
      return liquids;
    };
    const std::vector<std::string> before = look();
    // In another 120 ticks neither a place nor a single value of a liquid block may change. The
    // texts hold both, so a pool that merely swings between two depths is found too.
    play.Tick(4 * LAVA_PASS);
    EXPECT_EQ(look(), before) << round;
  }
}

}  // namespace
}  // namespace Qel::Quarvo::LiquidsCases
