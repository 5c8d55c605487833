/*
 * Runs weighted random operations and compares a full count of the items after each step with the
 * count from before the first. Visit() walks the places where items can be, and Count() sums up
 * the stacks it finds under a text for each kind. Operations are built from Carry() and Give(),
 * which draw on the same Dice as the choice of the operation, so a seed repeats the draws. What
 * the backpack refuses goes to Loose, which is counted too.
 */
#include "tests/support/game/ItemRun.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <span>

#include "entities/drops/DropableItem.h"
#include "entities/vehicles/ArmorStand.h"
#include "entities/vehicles/CartsWithLoad.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "mechanics/tiles/TileEntityTable.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// The kinds of blocks that Visit() looks into. A new kind that holds items needs an entry here
// and, unless it is a Holder, a branch in EachStack(); otherwise items put into it look lost.
constexpr ItemId HOLDERS[] = {ItemId::Chest,      ItemId::Furnace,       ItemId::Dropper,           ItemId::Dispenser,
                              ItemId::Hopper,     ItemId::Brewing_stand, ItemId::Enchantment_Table, ItemId::Anvil,
                              ItemId::Item_Frame, ItemId::Campfire};
// Text that is not a number gives 0, as atoi does.
int FromEnvironment(const char* name, int usual) {
  const char* given = std::getenv(name);
  return given ? std::atoi(given) : usual;
}

// Blocks that are a Holder list their items themselves; the others are asked slot by slot. Empty
// slots are passed on as null, and the caller has to skip them.
template <class F>
void EachStack(const ITileEntity& block, F visit) {
  if (auto* holder = dynamic_cast<const ItemRun::Holder*>(&block)) {
    for (const ItemPtr& item : holder->Items()) visit(item);
  } else if (auto* furnace = dynamic_cast<const Furnace*>(&block)) {
    for (const ItemPtr& item : {furnace->Ingredient(), furnace->Fuel(), furnace->Product(), furnace->FuelContainer()})
      visit(item);
  } else if (auto* stand = dynamic_cast<const BrewingStand*>(&block)) {
    visit(stand->Ingredient());
    for (int slot = 0; slot < 3; ++slot) visit(stand->GetBottle(BrewingStand::Bottle(slot)));
  } else if (auto* table = dynamic_cast<const EnchantmentTable*>(&block)) {
    visit(table->SourceItem());
    visit(table->SupplyItem());
  } else if (auto* anvil = dynamic_cast<const Anvil*>(&block)) {
    visit(anvil->TargetItem());
    visit(anvil->SacrificeItem());
  } else if (auto* frame = dynamic_cast<const ItemFrame*>(&block)) {
    visit(frame->Item());
  } else if (auto* fire = dynamic_cast<const Campfire*>(&block)) {
    // A campfire tells only the ids of its food, so an item of variant 0 is made for each, just
    // for the count. Air marks an empty place.
    for (const ItemId food : fire->CookingItems())
      if (food != ItemId::Air) visit(ItemSet::GetItemClone(food, 0));
  }
}

// Returns an empty text if both ledgers agree. With 5 before and 3 now, 2 remain and are reported
// as lost; a kind that is only in `now` starts from 0, goes below it and is reported as doubled.
std::string Difference(const ItemRun::Ledger& before, const ItemRun::Ledger& now) {
  std::string text;
  ItemRun::Ledger missing = before;
  for (auto& [kind, count] : now) missing[kind] -= count;
  for (auto& [kind, count] : missing)
    if (count != 0) text += "\n  " + kind + (count > 0 ? "lost: " : "doubled: ") + std::to_string(std::abs(count));
  return text;
}

}  // namespace

// Without QUARVO_SEED the seed is 1, so a plain run draws the same numbers each time.
ItemRun::ItemRun(TestPlay& play) : Dice(uint64_t(FromEnvironment("QUARVO_SEED", 1))), _play(play) {}

void ItemRun::Add(int weight, std::string name, std::function<void()> operation) {
  _operations.push_back({weight, std::move(name), std::move(operation)});
}

void ItemRun::Visit(const std::function<void(const Item&, Where)>& visit) const {
  // Takes any list of pointers to items, and drops null ones and empty stacks in one place for all
  // sources.
  const auto add = [&](const auto& items, Where where) {
    for (const auto& item : items)
      if (item && item->StackCount() > 0) visit(*item, where);
  };
  add(Bag().Items(), Where::Carried);
  add(_play.Player().PlayerMob()->Armor()->ArmorItems(), Where::Carried);
  add(Loose, Where::Lying);
  if (const IDropManager* drops = _play.Services().DropManager()) add(drops->Items(), Where::Lying);
  for (const Entity* entity : _play.Services().EntityLifeCycleSystem()->GetEntities()) {
    if (const auto* cart = dynamic_cast<const BaseCartChest*>(entity); cart && cart->Backpack())
      add(cart->Backpack()->Items(), Where::Held);
    if (const auto* stand = dynamic_cast<const ArmorStand*>(entity); stand && stand->Armor())
      add(stand->Armor()->ArmorItems(), Where::Held);
  }
  // Kinds without a table of this type are skipped. Each single item is wrapped in a span of one,
  // so that it passes the same filter in `add`.
  for (const ItemId kind : HOLDERS)
    if (auto* table = dynamic_cast<TileEntityTable*>(_play.Services().TileEntityManager()->GetTileEntityManager(kind)))
      for (const TileEntityPtr& block : table->Entities())
        EachStack(*block, [&](const ItemPtr& item) { add(std::span(&item, 1), Where::Held); });
}

ItemRun::Ledger ItemRun::Count() const {
  Ledger all;
  Visit([&](const Item& item, Where) {
    const ItemProperties& p = item.ItemProperties;
    const auto name = _names.find(item.ItemId);
    // Wear and enchantments are part of the kind, so an operation that changes them makes one kind
    // lost and another doubled, unless CountAs() gives the item a fixed name. The space at the end
    // separates the kind from the word that Difference() appends.
    const std::string kind = name != _names.end()
                                 ? name->second
                                 : ToString(item.ItemId) + " " + std::to_string(item.DecorId) + " " + item.ItemName +
                                       " " + p.Enchantment.ToString() + " " + std::to_string(p.Durability()) + " ";
    if (!kind.empty()) all[kind] += item.StackCount();
  });
  return all;
}

void ItemRun::Go(int steps) {
  // The environment wins over the number that the test gives.
  steps = FromEnvironment("QUARVO_STEPS", steps);
  int sum = 0;
  for (const Operation& operation : _operations) sum += operation.Weight;
  const Ledger all = Count();
  for (int step = 1; step <= steps; ++step) {
    // Walks along the weights. With weights 100 and 1 the draw is 0 to 100: up to 99 it picks the
    // first operation, while 100 leaves 0 for the second. At least one operation with a weight
    // above 0 must have been added.
    int drawn = Dice.Next(sum);
    auto next = _operations.begin();
    while (drawn >= next->Weight) drawn -= (next++)->Weight;
    const std::string where = "in step " + std::to_string(step) + ", " + next->Name +
                              "; QUARVO_SEED=" + std::to_string(FromEnvironment("QUARVO_SEED", 1));
    try {
      next->Run();
    } catch (const std::exception& error) {
      // An operation that led out of the world may fail halfway, which is no error. Otherwise
      // FAIL() returns from Go() at once.
      if (!_play.HasLeft()) FAIL() << error.what() << " " << where;
    }
    _play.GoBackIn();  // a press on a screen may lead out of the world
    // Compares with the count from the start, not with that of the step before. ASSERT_EQ returns
    // from Go(), so the first difference is the one reported.
    ASSERT_EQ(Difference(all, Count()), "") << where;
  }
}

ItemRun::Holder& ItemRun::Bag() const { return *_play.Player().Backpack(); }

// Removes just as many as the other side took: if 7 of 10 are drawn and only 4 fit, 4 leave the
// slot and 6 stay. An empty slot makes the step do nothing.
void ItemRun::Carry(Holder& from, Holder& to) {
  const ItemPtr item = from.GetByIndex(Dice.Next(from.Size()));
  if (!item) return;
  const int slot = item->BackpackId(), count = Dice.Next(1, item->StackCount() + 1);
  from.RemoveByIndex(slot, to.Add(item, count, true), true);
}

void ItemRun::Give(const ItemPtr& item) {
  if (!item) return;
  const int taken = Bag().Add(item, item->StackCount(), true);
  if (taken == item->StackCount()) return;
  // Of a stack of 64 with 40 taken, the same item goes on with 24 in Loose, so the sum stays the
  // same.
  item->SetStackCount(item->StackCount() - taken);
  Loose.push_back(item);
}

}  // namespace Qel::Quarvo
