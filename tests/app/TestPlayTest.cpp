/*
 * Checks what a TestPlay keeps, and what it loses, when the play comes back, crashes or has a
 * column unloaded.
 */
#include "tests/support/game/TestPlay.h"

#include <gtest/gtest.h>

#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i SAVED(8, TestPlay::GROUND + 1, 12), LOST(8, TestPlay::GROUND + 1, 13);

TEST(TestPlay, KeepsWhatWasSavedAndNoMore) {
  TestPlay play;
  EXPECT_EQ(play.Id({8, TestPlay::GROUND, 8}), ItemId::Grass_Block);
  EXPECT_EQ(play.Id({8, TestPlay::GROUND + 1, 8}), ItemId::Air);
  play.Set(SAVED, ItemId::Bricks);
  play.ComeBack();
  EXPECT_EQ(play.Id(SAVED), ItemId::Bricks);
  // Nothing is saved between this and the crash, so these bricks must vanish, while those at SAVED
  // were already kept by ComeBack.
  play.Set(LOST, ItemId::Bricks);
  play.Crash();
  EXPECT_EQ(play.Id(SAVED), ItemId::Bricks);
  EXPECT_EQ(play.Id(LOST), ItemId::Air);
}

TEST(TestPlay, ThePlayerKeepsWhatHeWasGiven) {
  TestPlay play;
  EXPECT_EQ(play.Player().CurrentPosWorld(), TestPlay::START);
  play.Give(ItemId::Apple, 3);
  const ItemPtr bread = play.Give(ItemId::Bread);
  EXPECT_EQ(play.Player().ItemInHand(), bread);
  play.Stand({3, TestPlay::GROUND + 1, 5});
  play.ComeBack();
  EXPECT_EQ(play.Carries(ItemId::Apple), 3);
  EXPECT_EQ(play.Player().CurrentPosWorld(), Vector3i(3, TestPlay::GROUND + 1, 5));
}

TEST(TestPlay, AColumnIsAwayUntilItIsLoadedAgain) {
  TestPlay play;
  play.Set(SAVED, ItemId::Bricks);
  play.Unload(SAVED);
  // The world goes on for 20 ticks, and none of them may bring the column back before Load does.
  play.Tick(20);
  EXPECT_EQ(play.World().GetChunk(SAVED), nullptr);
  play.Load();
  EXPECT_EQ(play.Id(SAVED), ItemId::Bricks);
}

}  // namespace
}  // namespace Qel::Quarvo
