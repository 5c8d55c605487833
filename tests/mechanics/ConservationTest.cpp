// No item is ever lost or doubled, whatever is clicked, broken, pushed, unloaded or killed meanwhile.
#include <gtest/gtest.h>

#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Furnace.h"
#include "shell/ports/IBuildManager.h"
#include "tests/support/game/ItemRun.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

struct Container {
  Vector3i Place;
  ItemId Kind;
  Direction Face = Direction::South;
};

// Containers that stand close together on a border of columns. The hoppers and the dropper carry items around by
// themselves.
constexpr Container CONTAINERS[] = {
    {{15, 6, 4}, ItemId::Chest},
    {{16, 6, 4}, ItemId::Chest},
    {{15, 8, 10}, ItemId::Chest},
    {{15, 7, 10}, ItemId::Hopper, Direction::East},
    {{16, 7, 10}, ItemId::Chest, Direction::East},
    {{16, 6, 10}, ItemId::Hopper, Direction::West},
    {{15, 6, 10}, ItemId::Dropper, Direction::West},
    {{14, 6, 10}, ItemId::Chest, Direction::North},
    {{17, 9, 10}, ItemId::Chest},
    {{17, 8, 10}, ItemId::Hopper, Direction::Down},
    {{17, 6, 10}, ItemId::Hopper, Direction::West},
};
// Stands apart from the list, because Any() may only pick containers that At() can treat as an
// ItemsHolder. One hopper of the list points down into it from above and another lies right below
// it.
constexpr Container FURNACE{{17, 7, 10}, ItemId::Furnace};

struct Conservation : testing::Test {
  ITileEntityManager& Hub() { return *Play.Services().TileEntityManager(); }
  // The container must be registered at its place, since the result is dereferenced without a
  // check.
  ITileEntity& EntityAt(const Container& container) {
    return *Hub().GetTileEntityManager(container.Kind)->GetEntity(DimensionType::Upper, container.Place);
  }
  // Throws std::bad_cast for an entity without numbered slots, whereas Oven() below relies on
  // FURNACE being a furnace and does not check.
  ItemsHolder<Item>& At(const Container& container) { return dynamic_cast<ItemsHolder<Item>&>(EntityAt(container)); }
  Furnace& Oven() { return static_cast<Furnace&>(EntityAt(FURNACE)); }
  const Container& Any() { return CONTAINERS[size_t(Run.Dice.Next(int(std::size(CONTAINERS))))]; }

  // The block with its face has to stand before its entity is registered. A failed ASSERT ends
  // only this helper, not the test that called it.
  void Place(const Container& container) {
    Play.Set(container.Place, BlockData(container.Kind, 0).WithFace(container.Face));
    ASSERT_TRUE(Hub().RegisterTileEntity(DimensionType::Upper, container.Kind, container.Place, ""));
  }

  void BreakAndPlace(const Container& container) {
    // The contents must be taken out while the entity is still registered; afterwards EntityAt
    // could not reach them.
    for (const ItemPtr& item : EntityAt(container).TakeContents()) Run.Give(item);
    Hub().UnregisterTileEntity(DimensionType::Upper, Play.At(container.Place), container.Place);
    Play.Set(container.Place, ItemId::Air);
    // Half of the time the gap lasts two ticks, so that neighbouring hoppers and the dropper meet
    // a missing container.
    if (Run.Dice.Next(2) == 0) Play.Tick(2);
    Place(container);
  }

  // Unlike breaking, this keeps the items inside the entity, which only `entity` holds on to until
  // it is registered again.
  void Push(const Container& container) {  // as a piston does, and back again
    BaseTileEntityManager& manager = *Hub().GetTileEntityManager(container.Kind);
    const TileEntityPtr entity = manager.UnregisterEntity(DimensionType::Upper, container.Place);
    // Must be read before the extension overwrites it, because it carries the direction of the
    // container.
    const BlockData block = Play.At(container.Place);
    Play.Set(container.Place, ItemId::Piston_Extension);
    // Up to two ticks pass while the container is on its way, and none at all is possible, too.
    Play.Tick(Run.Dice.Next(3));
    Play.Set(container.Place, block);
    ASSERT_TRUE(manager.RegisterEntity(entity, DimensionType::Upper, container.Place));
  }

  // Two of the four choices take something out and the other two offer an item from a random slot
  // of the bag, which may be empty.
  void UseOven() {
    const ItemPtr item = Run.Bag().GetByIndex(Run.Dice.Next(Run.Bag().Size()));
    const int what = Run.Dice.Next(4);
    if (what == 0) Run.Give(Oven().PopProduct(Run.Dice.Next(2) == 0));
    if (what == 1) Run.Give(Oven().PopIngredient());
    if (!item || what < 2) return;
    const bool isFuel = item->ItemId == ItemId::Coal;
    const int slot = item->BackpackId(), count = Run.Dice.Next(1, 20);
    // No more than the stack holds may be offered, or the furnace would gain items that the bag
    // never had.
    const int pushed = std::min(count, item->StackCount());
    // The bag loses the number that the push returns, not the number offered, so what the furnace
    // does not accept stays in the bag.
    if (isFuel || Furnace::IsIngredient(*item))
      Run.Bag().RemoveByIndex(slot, isFuel ? Oven().PushFuel(item, pushed) : Oven().PushIngredient(item, pushed), true);
  }

  void Fill() {
    Place(FURNACE);
    for (const Container& container : CONTAINERS) Place(container);
    for (ItemId id : {ItemId::Iron_Ore, ItemId::Iron_Ore, ItemId::Coal})
      Run.Bag().Add(ItemSet::GetItemClone(id, 0, 64), 64, false);
    // Every fifth item is a sword, the rest stacks of 40 wool or dye in several variants. All
    // names and durabilities fall on swords, since 10 and 15 are multiples of 5: numbers 0 and 30
    // get both, 10 and 20 a name, 15 a durability. Items that look alike but differ must not be
    // merged.
    for (int i = 0; i < 31; ++i) {
      const ItemPtr item = i % 5 == 0 ? ItemSet::GetItemClone(ItemId::Stone_Sword, 0)  // no furnace melts it
                                      : ItemSet::GetItemClone(i % 2 ? ItemId::Wool : ItemId::Dye, i % 7, 40);
      if (i % 10 == 0) item->ItemName = "No. " + std::to_string(i);
      if (i % 15 == 0) item->SetDurability(float(i + 1));
      Run.Bag().Add(item, item->StackCount(), false);
    }
  }

  // Must stay before Run, which is built from it; members are initialised in the order of their
  // declaration.
  TestPlay Play;
  ItemRun Run{Play};
};

TEST_F(Conservation, HoldsWhateverHappens) {
  Fill();
  Run.CountAs(ItemId::Coal, "");  // not counted, since furnaces burn it
  // Ore and ingots share one name in the count, so the sum stays the same when the furnace turns
  // one into the other.
  Run.CountAs(ItemId::Iron_Ore, "iron ");
  Run.CountAs(ItemId::Iron_Ingot, "iron ");
  Run.Add(100, "putting away", [this] { Run.Carry(Run.Bag(), At(Any())); });
  Run.Add(80, "taking out", [this] { Run.Carry(At(Any()), Run.Bag()); });
  Run.Add(40, "carrying over", [this] { Run.Carry(At(Any()), At(Any())); });
  // Index 6 must stay the dropper of the list, because the cast does not check it.
  Run.Add(20, "ejecting", [this] { static_cast<Dropper&>(EntityAt(CONTAINERS[6])).Eject(); });
  Run.Add(15, "using the furnace", [this] { UseOven(); });
  Run.Add(15, "waiting", [this] { Play.Tick(Run.Dice.Next(1, 60)); });
  // One time in ten the furnace is broken instead of a container, and what lies in it has to come
  // out as well.
  Run.Add(15, "breaking", [this] { BreakAndPlace(Run.Dice.Next(10) == 0 ? FURNACE : Any()); });
  Run.Add(12, "pushing", [this] { Push(Any()); });
  Run.Add(2, "unloading", [this] {
    // The places 15 and 16 lie on either side of the border, so either half of the group may be
    // the one that goes.
    Play.Unload({Run.Dice.Next(2) == 0 ? 15 : 16, 6, 4});
    Play.Load();
  });
  Run.Add(1, "coming back", [this] { Play.ComeBack(); });
  Run.Go(1500);
}

// Each block has a column of its own, in which nothing else changes after the first save.
TEST_F(Conservation, WhatIsPutIntoOneBlockIsSavedAndFallsOutWhenItIsDug) {
  constexpr Container BLOCKS[] = {{{24, 6, 8}, ItemId::Chest},      {{40, 6, 8}, ItemId::Dropper},
                                  {{24, 6, 24}, ItemId::Dispenser}, {{8, 6, 24}, ItemId::Hopper},
                                  {{-8, 6, 8}, ItemId::Furnace},    {{-8, 6, 24}, ItemId::Brewing_stand},
                                  {{-8, 6, -8}, ItemId::Item_Frame}};
  // The wall is the block on which the item frame hangs; digging it has to bring down the frame
  // and its item.
  constexpr Vector3i WALL{-8, 6, -7}, SIGN{24, 6, -8};
  // Looks the sign up anew at each call, since it is used both before and after the crash.
  const auto sign = [&] { return Hub().GetSign(DimensionType::Upper, SIGN, ItemId::Standing_Sign); };
  for (const Container& block : BLOCKS) {
    // The container's own block may drop as an item when it is dug, which would otherwise upset
    // the comparison with the count before.
    Run.CountAs(block.Kind, "");
    Place(block);
  }
  Play.Set(WALL, ItemId::Stone);
  Play.Set(BLOCKS[6].Place, Play.At(BLOCKS[6].Place).WithOverlay(Direction::North));
  Play.Set(SIGN, ItemId::Standing_Sign);
  // Saved while everything is still empty. What follows changes only the contents and never sets a
  // block, so the second save has to notice that by itself.
  Play.Save();

  const auto thing = [](const Container& block) {
    const ItemPtr item = ItemSet::GetItemClone(ItemId::Apple, 0);
    item->ItemName = "of " + ToString(block.Kind);
    return item;
  };
  for (const Container& block : BLOCKS) {
    ITileEntity& entity = EntityAt(block);
    // The kind of entity decides how it is filled: slot by slot, as a furnace, as a brewing stand,
    // or else as an item frame. The last cast is to a reference and throws for anything else.
    if (auto* holder = dynamic_cast<ItemsHolder<Item>*>(&entity)) {
      for (int i = 0; i < holder->Size(); ++i) holder->AddByIndex(thing(block), 1, i, false);
    } else if (auto* furnace = dynamic_cast<Furnace*>(&entity)) {
      furnace->Init(thing(block), thing(block), thing(block), thing(block), 0, 0, 0, 0);
    } else if (auto* stand = dynamic_cast<BrewingStand*>(&entity)) {
      for (int i = 0; i < 3; ++i)
        stand->AddBottle(BrewingStand::Bottle(i), ItemSet::GetItemClone(ItemId::Potion, int(PotionType::Healing)));
      stand->AddIngredient(thing(block), 1);
    } else {
      dynamic_cast<ItemFrame&>(entity).SetItem(thing(block));
    }
  }
  sign()->ChangeText("Home");
  // Counted before the second save and compared twice: after the crash, when everything must come
  // from that save, and after the digging, when everything has fallen out.
  const ItemRun::Ledger all = Run.Count();
  Play.Save();
  Play.Crash();
  EXPECT_EQ(Run.Count(), all);
  EXPECT_EQ(sign()->Text(), "Home");
  // The frame is not dug itself but loses its wall; the check at the end expects its place to be
  // empty as well.
  for (const Container& block : BLOCKS)
    Play.Services().GeneralBuildManager()->Dig(
        DimensionType::Upper, block.Kind == ItemId::Item_Frame ? WALL : block.Place, &Play.Player(), false);
  EXPECT_EQ(Run.Count(), all);
  for (const Container& block : BLOCKS) EXPECT_EQ(Play.Id(block.Place), ItemId::Air) << ToString(block.Kind);
}

TEST_F(Conservation, ACrashGivesTheStateOfOneSave) {
  Fill();
  // Each round goes on from the state that the crash before has left, so a small loss would not be
  // hidden by a fresh start.
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i < 60; ++i)
      Run.Dice.Next(2) == 0 ? Run.Carry(Run.Bag(), At(Any())) : Run.Carry(At(Any()), Run.Bag());
    Play.Save();
    const ItemRun::Ledger saved = Run.Count();
    // These moves come after the save and must all be undone, in the bag and in the containers
    // alike.
    for (int i = 0; i < 60; ++i)
      Run.Dice.Next(2) == 0 ? Run.Carry(Run.Bag(), At(Any())) : Run.Carry(At(Any()), Run.Bag());
    // Emptying the bag makes a mixture visible: if the containers came from the save but the bag
    // did not, its items would be missing from the count.
    Run.Bag().Clear(true);
    Play.Crash();
    ASSERT_EQ(Run.Count(), saved) << "round " << round;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
