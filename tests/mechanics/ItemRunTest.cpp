// Nothing that a player puts away gets lost or doubled, whatever works between his chests, and whenever he leaves.
#include "tests/support/game/ItemRun.h"

#include <gtest/gtest.h>

#include "mechanics/containers/Chest.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {
namespace {

constexpr int Y = TestPlay::GROUND + 1;
// A hopper below each of the upper ones empties it into the next.
constexpr Vector3i CHESTS[] = {{8, Y + 4, 12}, {8, Y + 2, 12}, {8, Y, 12}};

using Holder = KitloCore::ItemsHolder<Item>;

void Move(Holder& from, Holder& to, ItemRun& run) {
  const int slot = run.Below(from.Size());
  const ItemPtr item = from.GetByIndex(slot);
  if (!item) return;
  const int count = to.Add(item, 1 + run.Below(item->StackCount()), false);
  EXPECT_EQ(from.RemoveByIndex(slot, count, false), count);
}

Chest& AnyChest(ItemRun& run) {
  return *run.Play.Services().TileEntityManager()->GetChest<Chest>(DimensionType::Upper, CHESTS[run.Below(3)]);
}

TEST(ItemRun, ChestsAndHoppersLoseNothing) {
  TestPlay play;
  for (const Vector3i& place : CHESTS) play.Set(place, ItemId::Chest);
  for (int y : {Y + 3, Y + 1}) play.Set({8, y, 12}, ItemId::Hopper);
  for (const ItemId id : {ItemId::Apple, ItemId::Coal, ItemId::Bread, ItemId::Stone}) play.Give(id, 40);

  ItemRun run(play);
  run.Add("putting something away", [](ItemRun& run) { Move(*run.Play.Player().Backpack(), AnyChest(run), run); });
  run.Add("taking something out", [](ItemRun& run) { Move(AnyChest(run), *run.Play.Player().Backpack(), run); });
  run.Add("waiting", [](ItemRun& run) { run.Play.Tick(run.Below(40)); });
  run.Go(200);
}

}  // namespace
}  // namespace Qel::Quarvo
