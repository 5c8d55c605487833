/*
 * Fills a world with two players and a changed tile, then checks that changes to what CopyFor and
 * Copy return do not reach the original. CopyFor keeps the record of one player and leaves out the
 * tile changes.
 */
#include "shell/GameData.h"

#include <gtest/gtest.h>

#include "kitlo/records/PlayerData.h"
#include "shell/records/DiffController.h"

namespace Qel::Quarvo {
namespace {

TEST(GameData, AGuestsCopyTellsNothingOfOthersAndSharesNothing) {
  GameData world;
  world.GetPlayerData("host")->HealthLevel = 7;
  world.GetPlayerData("guest")->HealthLevel = 9;
  world.Diffs->AddTile({1, 2, 3}, {1});
  GameData copy = world.CopyFor("guest");
  ASSERT_EQ(copy.GetPlayers().size(), 1u);
  EXPECT_EQ(copy.GetPlayerData("guest")->HealthLevel, 9);
  EXPECT_EQ(copy.Diffs->TilesCount(), 0u);

  copy.GetPlayerData("guest")->HealthLevel = 1;
  copy.ClearPlayers();
  EXPECT_EQ(world.GetPlayers().size(), 2u);
  EXPECT_EQ(world.GetPlayerData("guest")->HealthLevel, 9);
  // A name without a record gives a copy with no players at all, not one with a fresh record.
  EXPECT_TRUE(world.CopyFor("stranger").GetPlayers().empty());

  GameData map = world.Copy();  // has all but the players
  map.ClearPlayers();
  EXPECT_TRUE(map.GetPlayers().empty());
  EXPECT_EQ(world.GetPlayers().size(), 2u);
}

}  // namespace
}  // namespace Qel::Quarvo
