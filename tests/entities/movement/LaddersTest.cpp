// Ways up and down ladders, by a hand that aims as roughly as people do.
#include <gtest/gtest.h>

#include "engine/base/Maths.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/RoughHand.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

// FOOT is the lowest free layer above the ground and also the height of the feet of a body
// standing there. Try i seeds the rough hand, so each of the TRIES aims a little differently.
constexpr int FOOT = TestPlay::GROUND + 1, TRIES = 40;
// North is towards larger z, so a rung at z = 8 hangs on the rock at z = 9.
constexpr BlockData ROCK(ItemId::Stone, 0), RUNG = BlockData(ItemId::Ladder, 0).WithOverlay(Direction::North);

// Googletest builds the fixture anew for each test and parameter, so blocks and settings changed
// in one test never reach the next.
class Ladders : public testing::TestWithParam<int> {
 protected:
  const PlayerMob& Body() { return *Play.Player().PlayerMob(); }

  TestPlay Play{{.Pictures = GetParam()}};
};

// Each test runs at four picture rates, because steps of movement differ in length with the rate
// and a climb must not depend on that.
INSTANTIATE_TEST_SUITE_P(PicturesASecond, Ladders, testing::Values(10, 20, 30, 60));

TEST_P(Ladders, WhoLooksRoughlyAtOneOnAnOpenWallArrivesOnTheRoof) {
  constexpr int HEIGHT = 8;
  // The wall fills the cells up to FOOT + 7, so whoever stands on the roof has his feet at FOOT +
  // 8.
  Play.Fill({4, FOOT, 12}, {12, FOOT + HEIGHT - 1, 14}, ROCK);
  for (const ItemId kind : {ItemId::Ladder, ItemId::Vines}) {
    Play.Fill({8, FOOT, 11}, {8, FOOT + HEIGHT - 1, 11}, BlockData(kind, 0).WithOverlay(Direction::North));
    int arrived = 0;
    for (int i = 0; i < TRIES; ++i) {
      Play.Stand({8, FOOT, 9});
      // The aim lies far behind the wall, so that the direction hardly turns while he walks and
      // climbs. Hold's result adds one to the count when the condition came true.
      arrived += RoughHand(Play, i).Hold(HeldKeys::W, {8, FOOT, 100}, 6, [&] {
        // Cells are centred on whole numbers, so the wall begins at z = 11.5. Beyond 11.6 he has
        // left the rungs and is over the roof, not just hanging at its height.
        return Body().Position().y > FOOT + HEIGHT - 0.1f && Body().Position().z > 11.6f;
      });
    }
    EXPECT_GE(arrived, TRIES - 1) << ToString(kind);
  }
}

// A shaft with a ladder on its North wall, and tunnels two high to both sides, at its foot and at a landing.
TEST_P(Ladders, WhoComesDownWalksIntoTheTunnelBeside) {
  constexpr int TOP = 10;
  Play.Fill({1, FOOT, 5}, {15, FOOT + TOP, 11}, ROCK);
  // The rungs replace rock and so cut the shaft themselves; the tunnels are then cut up to its two
  // open sides.
  Play.Fill({8, FOOT, 8}, {8, FOOT + TOP, 8}, RUNG);
  for (const int floor : {FOOT, FOOT + 5}) {
    Play.Fill({3, floor, 8}, {7, floor + 1, 8}, BlockData());
    Play.Fill({9, floor, 8}, {13, floor + 1, 8}, BlockData());
    for (const int side : {-1, 1}) {
      int arrived = 0;
      for (int i = 0; i < TRIES; ++i) {
        // He starts on the rungs one block above the tunnel's floor, so he has to sink while he
        // already pushes sideways.
        Play.Stand({8, floor + 1, 8});
        // This runs from -32 to 32 in steps of 8: i = 0 gives -32, i = 4 gives 0 and i = 8 gives
        // 32.
        const float aside = float(i % 9 - 4) * 8;  // degrees
        const Vec3 way = Engine::AxisAngle(aside, Engine::UP) * Vec3(side * 50, 0, 0);
        arrived += RoughHand(Play, i).Hold(HeldKeys::W, Body().Position() + way, 3,
                                           [&] { return std::abs(Body().Position().x - 8) > 2; });
      }
      EXPECT_GE(arrived, TRIES - 1) << floor - FOOT << " up, to " << side;
    }
  }
}

// Below a hatch, however it is hinged, or below a hole. He goes straight on, or climbs as far as he can beside the wall
// of a house and then turns.
TEST_P(Ladders, WithoutAutomaticJumpsHeLeavesACellarToAllSides) {
  constexpr int HATCH = FOOT + 4;
  constexpr BlockData OPEN = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithWidth(2).WithAdditional(3);
  // Without automatic jumps, the climb itself has to lift him over the edge.
  Play.Services().GameSettings()->SetAutoJump(false);
  Play.Fill({4, FOOT, 4}, {12, HATCH, 12}, ROCK);
  Play.Fill({8, FOOT, 8}, {8, HATCH - 1, 8}, RUNG);
  // His feet must be at the level of the ground above, and his middle 0.9 from that of the hatch,
  // which is 0.4 beyond the edge of its cell.
  const auto isOut = [&] {
    const Vec3 way = Body().Position() - Vec3(8, HATCH + 1, 8);
    return way.y > -0.1f && std::max(std::abs(way.x), std::abs(way.z)) > 0.9f;
  };
  for (const Vector3i exit : Vector3i::Directions4) {
    // Only the way North needs the wall gone. For the other exits it stops him at the top while he
    // still pushes North, until he turns. Filling with empty blocks also removes the wall of an
    // earlier exit.
    Play.Fill({4, HATCH + 1, 9}, {12, HATCH + 4, 9}, exit.z > 0 ? BlockData() : ROCK);
    int arrived = 0;
    for (int i = 0; i < TRIES; ++i) {
      // Remainders 0 to 3 hinge the hatch on each side in turn, and 4 puts a rung there instead,
      // which is the plain hole. Each of the five comes up eight times in 40 tries.
      Play.Set({8, HATCH, 8}, i % 5 == 4 ? RUNG : OPEN.WithOverlay(Direction(i % 5)));
      Play.Stand({8, FOOT, 8});
      RoughHand hand(Play, i);
      hand.Hold(HeldKeys::W, {8, FOOT, 100}, 2.5f);
      // The aim is taken from where the climb has brought him, so he turns squarely to the exit
      // wherever he hangs.
      arrived += hand.Hold(HeldKeys::W, Body().Position() + ToV3(exit) * 50.0f, 1, isOut);
    }
    EXPECT_GE(arrived, TRIES - 1) << "to " << exit.x << ' ' << exit.z;
  }
}

TEST_P(Ladders, WhoHoldsOnAtTheLastRungHangsStill) {
  Play.Fill({4, FOOT, 12}, {12, FOOT + 8, 12}, ROCK);
  // The rungs end at FOOT + 3 while the wall goes on to FOOT + 8, so he can neither climb further
  // nor step onto anything.
  Play.Fill({8, FOOT, 11}, {8, FOOT + 3, 11}, RUNG);
  Play.Stand({8, FOOT, 11});
  RoughHand hand(Play, 1);
  hand.Hold(HeldKeys::W, {8, FOOT, 100}, 3);
  const float height = Body().Position().y;
  EXPECT_NEAR(height, FOOT + 4, 0.01f);
  // The comparison is exact on purpose: the slightest bobbing at the top would end Hold with true.
  EXPECT_FALSE(hand.Hold(HeldKeys::W, {8, FOOT, 100}, 2, [&] { return Body().Position().y != height; }));
}

// In a shaft people hang the rungs on whichever wall they look at.
TEST_P(Ladders, WhoTurnsToTheWallWhereTheNextRungsHangClimbsOn) {
  constexpr int TURN = FOOT + 4, TOP = FOOT + 8;
  Play.Fill({4, FOOT, 4}, {12, TOP - 1, 12}, ROCK);
  Play.Fill({8, FOOT, 8}, {8, TURN - 1, 8}, RUNG);
  Play.Fill({8, TURN, 8}, {8, TOP - 1, 8}, RUNG.WithOverlay(Direction::East));
  int arrived = 0;
  for (int i = 0; i < TRIES; ++i) {
    Play.Stand({8, FOOT, 8});
    RoughHand hand(Play, i);
    // The moment of turning shifts from 4 to 4.39 over the tries, so success can't hang on one
    // lucky picture.
    hand.Hold(HeldKeys::W, {8, FOOT, 100}, 4 + 0.01f * float(i));
    // The rock East of the shaft reaches up to TOP, so he can get beyond x = 9 only by climbing
    // out over it.
    arrived += hand.Hold(HeldKeys::W, {100, FOOT, 8}, 5, [&] { return Body().Position().x > 9; });
  }
  EXPECT_GE(arrived, TRIES - 1);
}

TEST_P(Ladders, WhoWalksToTheHoleInWhichOneBeginsGoesDownUntilHeLetsGo) {
  constexpr int TOP = FOOT + 5;
  Play.Fill({2, FOOT, 2}, {14, TOP, 14}, ROCK);
  for (const int last : {TOP, TOP - 1}) {  // the last rung may be missing
    // The column is emptied first, or the rung at TOP from the first round would still be there in
    // the second.
    Play.Fill({8, FOOT, 8}, {8, TOP, 8}, BlockData());
    Play.Fill({8, FOOT, 8}, {8, last, 8}, RUNG);
    const auto isDown = [&] { return Body().Position().y < FOOT + 0.01f; };
    int arrived = 0;
    for (int i = 0; i < TRIES; ++i) {
      // He comes from each of the four sides, 2 to 4 blocks away: i = 5 takes the second direction
      // and a distance of 4.
      Play.Stand(Vector3i(8, TOP + 1, 8) - Vector3i::Directions4[size_t(i % 4)] * (2 + i % 3));
      RoughHand hand(Play, i);
      // Having arrived, he must stay down although W now pushes him against the wall with the
      // ladder. The second Hold runs only if the first succeeded.
      arrived += hand.Hold(HeldKeys::W, {8, TOP, 8}, 7, isDown) &&
                 !hand.Hold(HeldKeys::W, {8, TOP, 100}, 0.5f, [&] { return !isDown(); });
    }
    EXPECT_GE(arrived, TRIES - 1);
    // A tick passes between the two hands, so the W that follows counts as pressed anew and has to
    // lead up.
    Play.Tick();
    EXPECT_TRUE(RoughHand(Play, 1).Hold(HeldKeys::W, {8, TOP, 100}, 5, [&] { return Body().Position().z > 9; }))
        << "up again";
  }
  for (int i = 0; i < TRIES; ++i) {
    // His path at z = 9 runs along the edge of the hole, which ends at z = 8.5, so his body may
    // overlap it without being drawn in.
    Play.Stand({5, TOP + 1, 9});
    const auto hasPassed = [&] { return Body().Position().x > 10; };
    EXPECT_TRUE(RoughHand(Play, i).Hold(HeldKeys::W, {100, TOP, 9}, 2, hasPassed)) << "who walks past it";
  }
}

// Through a house of three storeys, or down a shaft with tunnels to the East and the West, with W held all the way. The
// ladder hangs on the North wall.
TEST_P(Ladders, WhoTurnsToAnOpenSideOnHisWayDownGetsOffThere) {
  constexpr int MIDDLE = FOOT + 4, TOP = FOOT + 8, DESCENTS = 16;
  constexpr Vector3i NORTH(0, 0, 1), EAST(1, 0, 0), WEST = -EAST;
  struct Case {
    const char* Name;
    bool IsShaft;
    // He walks this way to the hole, starting on the opposite side, and Turns counts from it: WEST
    // and 90 make him face the ladder in the North.
    Vector3i IntoHole;
    float Turns;  // degrees to the right
    bool GetsOff;
  };
  for (const Case& c :
       {Case{"to the side", false, NORTH, 90, true}, Case{"back", false, NORTH, 180, true},
        Case{"straight on", false, WEST, 0, false}, Case{"to the ladder", false, WEST, 90, false},
        Case{"and looks around to the right", false, WEST, 30, false},
        Case{"and looks around to the left", false, EAST, -30, false}, Case{"into a tunnel", true, NORTH, 90, true},
        Case{"into the other", true, NORTH, -90, true}, Case{"to the rock", true, EAST, 90, false}}) {
    SCOPED_TRACE(c.Name);
    Play.Fill({2, FOOT, 2}, {14, TOP - 1, 9}, ROCK);
    // Three layers are cleared above each floor and the fourth stays as the ceiling, while z = 9
    // remains as the wall for the ladder.
    for (const int floor : {FOOT, MIDDLE})
      if (!c.IsShaft) Play.Fill({2, floor, 2}, {14, floor + 2, 8}, BlockData());
    Play.Fill({2, MIDDLE, 8}, {14, MIDDLE + 1, 8}, BlockData());
    // The rungs come last, because clearing the rooms or the tunnel empties their column too.
    Play.Fill({8, FOOT, 8}, {8, TOP - 1, 8}, RUNG);
    const auto height = [&] { return Body().Position().y; };
    int gotOff = 0, arrived = 0;
    for (int i = 0; i < DESCENTS; ++i) {
      Play.Stand(Vector3i(8, TOP, 8) - c.IntoHole * (2 + i % 3));
      RoughHand hand(Play, i);
      hand.Hold(HeldKeys::W, {8, TOP, 8}, 3, [&] { return height() < TOP; });
      // At i = 0 he turns 0.8 below the middle floor, at i = 15 already 3.7 above it, just under
      // the roof.
      const float turns = MIDDLE - 0.8f + 0.3f * float(i);  // a little too late, or at once
      hand.Hold(HeldKeys::W, Body().Position() + ToV3(c.IntoHole) * 50.0f, 5, [&] { return height() < turns; });
      const auto isOff = [&] {
        return Engine::Length(Body().Position() - Vec3(8, MIDDLE, 8)) > 2 && std::abs(height() - MIDDLE) < 0.1f;
      };
      const auto isDown = [&] { return height() < FOOT + 0.1f; };
      const Vec3 then = Engine::AxisAngle(c.Turns, Engine::UP) * ToV3(c.IntoHole);
      hand.Hold(HeldKeys::W, Body().Position() + then * 50.0f, 8, [&] { return isOff() || isDown(); });
      gotOff += isOff();
      arrived += isDown();
    }
    // Who should not get off must reach the foot, so getting stuck on the way fails either kind of
    // case.
    EXPECT_GE(c.GetsOff ? gotOff : arrived, DESCENTS - 1);
  }
}

TEST_P(Ladders, WhoWalksOverAShutTrapdoorAboveOneGetsAcross) {
  constexpr int TOP = FOOT + 3;
  constexpr BlockData SHUT = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithWidth(2);
  Play.Fill({4, FOOT, 4}, {12, TOP - 1, 12}, ROCK);
  Play.Fill({8, FOOT, 8}, {8, TOP - 1, 8}, RUNG);
  Play.Set({8, TOP, 8}, SHUT.WithAdditional(2));  // in the lower half of its cell
  int arrived = 0;
  for (int i = 0; i < TRIES; ++i) {
    const Vector3i way = Vector3i::Directions4[size_t(i % 4)];
    Play.Stand(Vector3i(8, TOP, 8) - way * 2);
    arrived += RoughHand(Play, i).Hold(HeldKeys::W, Vec3(8, TOP, 8) + ToV3(way) * 50.0f, 1.5f, [&] {
      // The goal is the point two blocks beyond the trapdoor. Height counts in the distance, so
      // falling into the shaft, three blocks deep, is no arrival.
      return Engine::Length(Body().Position() - Vec3(8, TOP, 8) - ToV3(way) * 2.0f) < 1;
    });
  }
  EXPECT_EQ(arrived, TRIES);
}

}  // namespace
}  // namespace Qel::Quarvo
