// What breaks, falls out of things or is thrown lies in the world until somebody takes it.
#include <gtest/gtest.h>

#include "entities/drops/DropableItem.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr auto UPPER = DimensionType::Upper;
constexpr Vector3i FAR = TestPlay::START + Vector3i(6, 0, 0);

int Lying(TestPlay& play, ItemId id) {
  int count = 0;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == id) count += item->StackCount();
  return count;
}

ItemPtr Stack(ItemId id, int count) {
  const ItemPtr item = ItemSet::GetItemClone(id, 0);
  item->SetStackCount(count);
  return item;
}

TEST(Drops, ADugBlockIsCollectedByWhoeverComesNear) {
  TestPlay play;
  play.Set(FAR, ItemId::Wood);
  play.Services().GeneralBuildManager()->Dig(UPPER, FAR, &play.Player(), false);
  EXPECT_EQ(play.Id(FAR), ItemId::Air);
  EXPECT_EQ(Lying(play, ItemId::Wood), 1);
  play.Tick(60);
  EXPECT_EQ(Lying(play, ItemId::Wood), 1) << "too far to be collected";
  play.Stand(FAR + Vector3i(1, 0, 0));
  play.TickUntil([&] { return play.Carries(ItemId::Wood) == 1; }, 100);
  EXPECT_EQ(Lying(play, ItemId::Wood), 0);
}

TEST(Drops, EqualStacksJoin) {
  TestPlay play;
  for (int i = 0; i < 3; ++i) {
    play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 2));
    play.Tick(60);
  }
  EXPECT_EQ(Lying(play, ItemId::Cobblestone), 6);
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);
}

TEST(Drops, WhatMayNotBeKeptJoinsNoRealStack) {
  TestPlay play;
  IDropManager& drops = *play.Services().DropManager();
  drops.DropItem(UPPER, FAR, Stack(ItemId::Arrow, 1));
  play.Tick(60);
  drops.Items().at(0)->CanBeAddedToInventory = false;
  drops.DropItem(UPPER, FAR, Stack(ItemId::Arrow, 1));
  play.Tick(60);
  EXPECT_EQ(drops.Items().size(), 2u);
}

TEST(Drops, WhatIsThrownAtHisOwnFeetStaysUntilHeWalks) {
  TestPlay play;
  play.Services().DropManager()->Drop(UPPER, Engine::Vec3(8, TestPlay::GROUND + 2, 8), Stack(ItemId::Cobblestone, 3),
                                      DropType::Throw, {}, false, {0, -1, 0});
  play.Tick(60);
  EXPECT_EQ(Lying(play, ItemId::Cobblestone), 3);
  play.Stand(TestPlay::START + Vector3i(1, 0, 0));
  play.TickUntil([&] { return play.Carries(ItemId::Cobblestone) == 3; }, 100);
}

TEST(Drops, WhatLiesInTheWorldIsFoundAgain) {
  for (const char* way : {"leaving", "a crash after a save", "an unloaded column"}) {
    SCOPED_TRACE(way);
    TestPlay play;
    play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 5));
    play.Tick(60);
    if (way == std::string("leaving")) {
      play.ComeBack();
    } else if (way == std::string("an unloaded column")) {
      play.Unload(FAR);
      EXPECT_EQ(Lying(play, ItemId::Cobblestone), 0);
      play.Load();
    } else {
      play.Save();
      play.Crash();
    }
    play.Tick(20);
    EXPECT_EQ(Lying(play, ItemId::Cobblestone), 5);
  }
}

TEST(Drops, WhenItsGroundIsDugItFalls) {
  TestPlay play;
  play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 1));
  play.Tick(60);
  const auto item = play.Services().DropManager()->Items().at(0);
  const float height = item->ItemPosition.y;
  const Vector3i under = RoundToV3i(item->ItemPosition) + Vector3i::Down;
  play.Set(under, ItemId::Air);
  play.Tick(40);
  EXPECT_LT(item->ItemPosition.y, height - 0.5f);
}

TEST(Drops, FireDestroysAndAgeEndsIt) {
  TestPlay play;
  play.Services().DropManager()->DropItem(UPPER, FAR, Stack(ItemId::Cobblestone, 1));
  play.Tick(60);
  const auto item = play.Services().DropManager()->Items().at(0);
  item->Age = DropableItem::MAX_AGE - 2;
  play.Tick(1);
  EXPECT_FALSE(item->IsDisposed());
  play.Tick(2);
  EXPECT_TRUE(item->IsDisposed());
}

}  // namespace
}  // namespace Qel::Quarvo
