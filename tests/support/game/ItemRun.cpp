#include "tests/support/game/ItemRun.h"

#include <gtest/gtest.h>

#include "entities/drops/DropableItem.h"
#include "items/Item.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "mechanics/tiles/TileEntityTable.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr ItemId HOLDERS[] = {ItemId::Chest,     ItemId::Furnace,       ItemId::Dropper,           ItemId::Dispenser,
                              ItemId::Hopper,    ItemId::Brewing_stand, ItemId::Enchantment_Table, ItemId::Anvil,
                              ItemId::Item_Frame};
constexpr int PAUSE = 25;  // steps; then the world is saved, or left and entered again

void Count(const ItemPtr& item, ItemCounts& counts) {
  if (item && item->StackCount() > 0) counts[item->ItemId] += item->StackCount();
}

void Count(KitloCore::ItemsHolder<Item>& holder, ItemCounts& counts) {
  for (int slot = 0; slot < holder.Size(); ++slot) Count(holder.GetByIndex(slot), counts);
}

void Count(ITileEntity& block, ItemCounts& counts) {
  if (auto* holder = dynamic_cast<KitloCore::ItemsHolder<Item>*>(&block)) {
    Count(*holder, counts);
  } else if (auto* furnace = dynamic_cast<Furnace*>(&block)) {
    for (const ItemPtr& item : {furnace->Ingredient(), furnace->Fuel(), furnace->Product(), furnace->FuelContainer()})
      Count(item, counts);
  } else if (auto* stand = dynamic_cast<BrewingStand*>(&block)) {
    Count(stand->Ingredient(), counts);
    for (int slot = 0; slot < 3; ++slot) Count(stand->GetBottle(BrewingStand::Bottle(slot)), counts);
  } else if (auto* table = dynamic_cast<EnchantmentTable*>(&block)) {
    Count(table->SourceItem(), counts);
    Count(table->SupplyItem(), counts);
  } else if (auto* anvil = dynamic_cast<Anvil*>(&block)) {
    Count(anvil->TargetItem(), counts);
    Count(anvil->SacrificeItem(), counts);
  } else if (auto* frame = dynamic_cast<ItemFrame*>(&block)) {
    Count(frame->Item(), counts);
  }
}

std::string Difference(const ItemCounts& expected, const ItemCounts& counted) {
  std::string text;
  ItemCounts all = expected;
  for (auto& [id, count] : counted) all[id] -= count;
  for (auto& [id, missing] : all)
    if (missing != 0)
      text += " " + ToString(id) + (missing > 0 ? " lost: " : " doubled: ") + std::to_string(std::abs(missing));
  return text;
}

}  // namespace

ItemCounts CountItems(TestPlay& play) {
  ItemCounts counts;
  if (auto* backpack = play.Player().Backpack()) Count(*backpack, counts);
  if (const IDropManager* drops = play.Services().DropManager())
    for (const auto& item : drops->Items()) Count(item, counts);
  for (const ItemId kind : HOLDERS)
    if (auto* table = dynamic_cast<TileEntityTable*>(play.Services().TileEntityManager()->GetTileEntityManager(kind)))
      for (const TileEntityPtr& block : table->Entities()) Count(*block, counts);
  return counts;
}

void ItemRun::Go(int steps) {
  _expected = CountItems(Play);
  for (int step = 1; step <= steps; ++step) {
    const Operation& next = _operations[size_t(Below(int(_operations.size())))];
    std::string name = next.Name;
    next.Run(*this);
    Play.Tick(1 + Below(3));
    if (step % PAUSE == 0) {
      const bool leaves = Below(2) == 0;
      leaves ? Play.ComeBack() : Play.Save();
      name += leaves ? ", and coming back" : ", and saving";
    }
    const std::string difference = Difference(_expected, CountItems(Play));
    ASSERT_EQ(difference, "") << "in step " << step << ": " << name;
  }
}

}  // namespace Qel::Quarvo
