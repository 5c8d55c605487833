// Where a player stands when he comes into his world.
#include <gtest/gtest.h>

#include "input/body/PlayerMob.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

TEST(StartTest, WhoStandsInABlockIsPutBesideIt) {
  constexpr Vector3i PLACE{10, TestPlay::GROUND + 1, 10};
  TestPlay play;
  play.Stand(PLACE);
  play.Tick(10);
  play.ComeBack();
  play.Tick(10);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), PLACE);

  play.Set(PLACE, ItemId::Stone);  // only his feet are in it
  play.ComeBack();
  play.Tick(10);
  EXPECT_NE(play.Player().PlayerMob()->VoxelPosition(), PLACE);
}

}  // namespace
}  // namespace Qel::Quarvo
