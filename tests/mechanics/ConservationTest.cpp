// No item is ever lost or doubled, whatever is clicked, broken, pushed, unloaded or killed meanwhile.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>

#include "engine/base/Random.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/stations/Furnace.h"
#include "shell/ports/IClientPlayerController.h"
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

// Crowded together on a border of columns. The hoppers and the dropper carry things around by themselves.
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
constexpr Container FURNACE{{17, 7, 10}, ItemId::Furnace};

using Ledger = std::map<std::string, int>;

struct Conservation : testing::Test {
  ITileEntityManager& Hub() { return *Play.Services().TileEntityManager(); }
  ItemsHolder<Item>& Bag() { return *Play.Player().Backpack(); }
  ITileEntity& EntityAt(const Container& container) {
    return *Hub().GetTileEntityManager(container.Kind)->GetEntity(DimensionType::Upper, container.Place);
  }
  ItemsHolder<Item>& At(const Container& container) { return dynamic_cast<ItemsHolder<Item>&>(EntityAt(container)); }
  Furnace& Oven() { return static_cast<Furnace&>(EntityAt(FURNACE)); }
  const Container& Any() { return CONTAINERS[size_t(Dice.Next(int(std::size(CONTAINERS))))]; }

  void Place(const Container& container) {
    Play.Set(container.Place, BlockData(container.Kind, 0).WithFace(container.Face));
    ASSERT_TRUE(Hub().RegisterTileEntity(DimensionType::Upper, container.Kind, container.Place, ""));
  }

  Ledger Count() {
    Ledger all;
    const auto add = [&](const Item& item) {
      const ItemProperties& p = item.ItemProperties;
      if (item.ItemId == ItemId::Coal) return;
      if (item.ItemId == ItemId::Iron_Ore || item.ItemId == ItemId::Iron_Ingot) {  // one becomes the other
        all["Iron"] += item.StackCount();
        return;
      }
      all[ToString(item.ItemId) + " " + std::to_string(item.DecorId) + " " + item.ItemName + " " +
          p.Enchantment.ToString() + " " + std::to_string(p.Durability())] += item.StackCount();
    };
    for (const Container& container : CONTAINERS)
      for (const ItemPtr& item : At(container).Items()) add(*item);
    for (const ItemPtr& item : Bag().Items()) add(*item);
    for (const ItemPtr& item : Ground) add(*item);
    for (const ItemPtr& item : {Oven().Ingredient(), Oven().Product(), Oven().Fuel()})
      if (item) add(*item);
    return all;
  }

  void Carry(ItemsHolder<Item>& from, ItemsHolder<Item>& to) {
    const ItemPtr item = from.GetByIndex(Dice.Next(from.Size()));
    if (!item) return;
    const int slot = item->BackpackId(), count = Dice.Next(1, item->StackCount() + 1);
    from.RemoveByIndex(slot, to.Add(item, count, true), true);
  }

  void BreakAndPlace(const Container& container) {
    for (const ItemPtr& item : EntityAt(container).TakeContents()) Give(item);
    Hub().UnregisterTileEntity(DimensionType::Upper, Play.At(container.Place), container.Place);
    Play.Set(container.Place, ItemId::Air);
    if (Dice.Next(2) == 0) Play.Tick(2);
    Place(container);
  }

  void Give(const ItemPtr& item) {
    if (!item) return;
    const int taken = Bag().Add(item, item->StackCount(), true);
    if (taken == item->StackCount()) return;
    item->SetStackCount(item->StackCount() - taken);
    Ground.push_back(item);
  }

  void Push(const Container& container) {  // as a piston does, and back again
    BaseTileEntityManager& manager = *Hub().GetTileEntityManager(container.Kind);
    const TileEntityPtr entity = manager.UnregisterEntity(DimensionType::Upper, container.Place);
    const BlockData block = Play.At(container.Place);
    Play.Set(container.Place, ItemId::Piston_Extension);
    Play.Tick(Dice.Next(3));
    Play.Set(container.Place, block);
    ASSERT_TRUE(manager.RegisterEntity(entity, DimensionType::Upper, container.Place));
  }

  void UseOven() {
    const ItemPtr item = Bag().GetByIndex(Dice.Next(Bag().Size()));
    const int what = Dice.Next(4);
    if (what == 0) Give(Oven().PopProduct(Dice.Next(2) == 0, true));
    if (what == 1) Give(Oven().PopIngredient(true));
    if (!item || what < 2) return;
    const bool isFuel = item->ItemId == ItemId::Coal;
    const int slot = item->BackpackId(), count = Dice.Next(1, 20);
    const int pushed = std::min(count, item->StackCount());
    if (isFuel || Furnace::IsIngredient(*item))
      Bag().RemoveByIndex(
          slot, isFuel ? Oven().PushFuel(item, pushed, true) : Oven().PushIngredient(item, pushed, true), true);
  }

  void Fill() {
    Place(FURNACE);
    for (const Container& container : CONTAINERS) Place(container);
    for (ItemId id : {ItemId::Iron_Ore, ItemId::Iron_Ore, ItemId::Coal})
      Bag().Add(ItemSet::GetItemClone(id, 0, 64), 64, false);
    for (int i = 0; i < 31; ++i) {
      const ItemPtr item = i % 5 == 0 ? ItemSet::GetItemClone(ItemId::Iron_Sword, 0)
                                      : ItemSet::GetItemClone(i % 2 ? ItemId::Wool : ItemId::Dye, i % 7, 40);
      if (i % 10 == 0) item->ItemName = "No. " + std::to_string(i);
      if (i % 15 == 0) item->SetDurability(float(i + 1));
      Bag().Add(item, item->StackCount(), false);
    }
  }

  const int Seed = std::getenv("QUARVO_SEED") ? std::atoi(std::getenv("QUARVO_SEED")) : 1;
  Engine::Random Dice{uint64_t(Seed)};
  TestPlay Play;
  std::vector<ItemPtr> Ground;  // what did not fit
};

TEST_F(Conservation, HoldsWhateverHappens) {
  SCOPED_TRACE("QUARVO_SEED=" + std::to_string(Seed));
  const int steps = std::getenv("QUARVO_STEPS") ? std::atoi(std::getenv("QUARVO_STEPS")) : 1500;
  Fill();
  const Ledger all = Count();
  for (int step = 0; step < steps; ++step) {
    const int what = Dice.Next(300);
    if (what < 100)
      Carry(Bag(), At(Any()));
    else if (what < 180)
      Carry(At(Any()), Bag());
    else if (what < 220)
      Carry(At(Any()), At(Any()));
    else if (what < 240)
      static_cast<Dropper&>(EntityAt(CONTAINERS[6])).Eject();
    else if (what < 255)
      UseOven();
    else if (what < 270)
      Play.Tick(Dice.Next(1, 60));
    else if (what < 285)
      BreakAndPlace(Dice.Next(10) == 0 ? FURNACE : Any());
    else if (what < 297)
      Push(Any());
    else if (what < 299) {
      Play.Unload({Dice.Next(2) == 0 ? 15 : 16, 6, 4});
      Play.Load();
    } else
      Play.ComeBack();
    ASSERT_EQ(Count(), all) << "step " << step << ", " << what;
  }
}

TEST_F(Conservation, ACrashGivesTheStateOfOneSave) {
  Fill();
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i < 60; ++i) Dice.Next(2) == 0 ? Carry(Bag(), At(Any())) : Carry(At(Any()), Bag());
    Play.Save();
    const Ledger saved = Count();
    for (int i = 0; i < 60; ++i) Dice.Next(2) == 0 ? Carry(Bag(), At(Any())) : Carry(At(Any()), Bag());
    Bag().Clear(true);
    Play.Crash();
    ASSERT_EQ(Count(), saved) << "round " << round;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
