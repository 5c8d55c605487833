/*
 * Puts three players into a PlayerManager by hand and checks that its nearest-player and range
 * queries look only at the dimension asked for, and find nobody while it is empty.
 */
#include "network/PlayerManager.h"

#include <gtest/gtest.h>

#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {

TEST(PlayerManager, KnowsWhoIsNear) {
  TestWorld world;
  PlayerManager players(world.Services);
  EXPECT_FALSE(players.GetNearest(DimensionType::Upper, {}));
  TestPlayer here, far, below;
  here.Data.PlayerId = "here", here.Place = {0, 10, 0};
  far.Data.PlayerId = "far", far.Place = {100, 10, 0};
  below.Data.PlayerId = "below", below.Place = {90, 10, 0};
  below.Data.DimensionType = DimensionType::Nether;
  for (TestPlayer* player : {&here, &far, &below}) players.AddPlayer(*player);

  EXPECT_EQ(players.GetNearest(DimensionType::Upper, {40, 10, 0}), &here);
  // below is only 5 away here and far is 15, but below stands in the Nether.
  EXPECT_EQ(players.GetNearest(DimensionType::Upper, {85, 10, 0}), &far);
  EXPECT_EQ(players.GetNearest(DimensionType::Nether, {0, 10, 0}), &below);
  // far is exactly 8 away, which 9 includes and 8 does not: the limit itself is outside.
  EXPECT_TRUE(players.IsAnyWithin(DimensionType::Upper, {100, 10, 8}, 9));
  EXPECT_FALSE(players.IsAnyWithin(DimensionType::Upper, {100, 10, 8}, 8));
}

}  // namespace Qel::Quarvo
