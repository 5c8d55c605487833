// Staircases, run down by a hand that aims as roughly as people do.
#include <gtest/gtest.h>

#include "engine/base/Maths.h"
#include "player/stats/IPlayerStats.h"
#include "tests/support/game/RoughHand.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

class Staircase : public testing::TestWithParam<int> {
 protected:
  TestPlay Play{{.Pictures = GetParam()}};
};

INSTANTIATE_TEST_SUITE_P(PicturesASecond, Staircase, testing::Values(10, 30, 60));

// A runner takes up to four steps at once, and a fall of four blocks is harmless.
TEST_P(Staircase, NobodyIsHurtWhoRunsDownStraightOrAslant) {
  constexpr int STEPS = 30, TRIES = 16, FLOOR = TestPlay::START.y;
  IPlayerStats& stats = *Play.Player().PlayerStats();
  float lost = 0;
  const auto hurts = stats.OnReceiveDamage.Subscribe([&](float damage, DamageType) { lost += damage; });
  for (const BlockData block :
       {BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::North), BlockData(ItemId::Stone, 0)}) {
    for (int step = 0; step < STEPS; ++step)
      Play.Fill({-6, FLOOR, 8 + step}, {22, FLOOR + STEPS - 1 - step, 8 + step}, block);
    for (int i = 0; i < TRIES; ++i) {
      SCOPED_TRACE(ToString(block.ItemId()) + ", try " + std::to_string(i));
      constexpr float ASIDE[] = {0, 12, -14, 16};  // degrees
      const Vec3 goal = Engine::AxisAngle(ASIDE[i % 4], Engine::UP) * Vec3(0, 0, 500);
      stats.SetHunger(20);  // the hungry do not run
      Play.Stand({8, FLOOR + STEPS, 8});
      EXPECT_TRUE(RoughHand(Play, i).Hold({.Way = {0, 1}, .Runs = true}, goal, 12,
                                          [&] { return Play.Player().TrPosition().y < FLOOR + 0.1f; }));
      Play.Tick(2);
      EXPECT_EQ(std::exchange(lost, 0.0f), 0);
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
