// Nothing is lost or doubled, whatever is pressed on the real screens and however they close.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "engine/ui/Button.h"
#include "engine/ui/PressHold.h"
#include "entities/drops/DropableItem.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Dropper.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "player/stats/IArmor.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/items/BaseItemViewer.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Ledger = std::map<ItemId, int>;

class ItemsKeptTest : public testing::TestWithParam<int> {
 protected:
  ItemsKeptTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen), Dice(uint32_t(GetParam())) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    Game.Enter(world);
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
  }
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  int Roll(int sides) { return int(Dice() % uint32_t(sides)); }

  // One of the blocks with the screen for it, none of which is in the world, so that only the player changes it.
  template <class Options, class Block, class... A>
  std::shared_ptr<ITileEntity> Open(PanelType screen, std::weak_ptr<Block> Options::*member, A... arguments) {
    const auto block = std::make_shared<Block>(Game.Locator(), Game.Locator().World()->CurrentDimension(),
                                               Player().CurrentPosWorld(), arguments..., "");
    Options options;
    options.Player = &Player();
    options.*member = block;
    UIManager::Instance().Show(screen, std::move(options));
    return block;
  }
  std::shared_ptr<ITileEntity> OpenAny() {
    switch (Roll(7)) {
      case 0:
        return Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North);
      case 1:
        return Open(PanelType::FurnacePanel, &FurnacePanelOptions::Furnace, BlockData(ItemId::Furnace, 0));
      case 2:
        return Open(PanelType::BrewingStandPanel, &BrewingStandOptions::BrewingStand);
      case 3:
        return Open(PanelType::EnchantmentTablePanel, &EnchantmentTableOptions::EnchantmentTable);
      case 4:
        return Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
      default:
        InventoryPanelOptions options;
        options.Player = &Player();
        UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
        dynamic_cast<InventoryPanel&>(*UIManager::Instance().GetPanel(PanelType::InventoryPanel)).PressTab("Armor");
        return nullptr;
    }
  }
  // A tap or a hold of any length on any cell but those that make something.
  void PressAny() {
    const Panel* screen = UIManager::Instance().ActivePanel();
    std::vector<Engine::Ref<BaseItemViewer>> cells = screen->Root()->FindAll<BaseItemViewer>(true);
    std::erase_if(cells, [](const auto& cell) {
      return !cell->IsActive() || cell->Object().Name == "Result" || cell->Object().Name.starts_with("Slot");
    });
    if (cells.empty()) return;
    const Engine::Ref<BaseItemViewer>& cell = cells[size_t(Roll(int(cells.size())))];
    if (const auto hold = cell->Object().Find<Engine::PressHold>(); hold && Roll(3) == 0)
      hold->Held.Raise(float(Roll(11)) / 10);
    else
      cell->Object().Find<Engine::Button>()->Press();
  }

  Ledger Count() {
    Ledger all;
    const auto add = [&](const ItemPtr& item) {
      if (item && item->StackCount() > 0) all[item->ItemId] += item->StackCount();
    };
    for (const ItemPtr item : Player().Backpack()->Items()) add(item);
    for (const ItemPtr& item : Player().PlayerMob()->Armor()->ArmorItems()) add(item);
    for (const auto& item : Game.Locator().DropManager()->Items()) add(item);
    for (const ItemPtr& item : Loose) add(item);
    return all;
  }

  TestGame Game;
  std::mt19937 Dice;
  std::vector<ItemPtr> Loose;  // out of the blocks
};

TEST_P(ItemsKeptTest, WhateverIsPressed) {
  const std::pair<ItemId, int> goods[] = {
      {ItemId::Stone, 64},        {ItemId::Stone, 40},           {ItemId::Coal, 50},          {ItemId::Iron_Ore, 30},
      {ItemId::Lapis_Lazuli, 20}, {ItemId::Iron_Sword, 1},       {ItemId::Golden_Sword, 1},   {ItemId::Iron_Helmet, 1},
      {ItemId::Golden_Helmet, 1}, {ItemId::Iron_Boots, 1},       {ItemId::Shield, 1},         {ItemId::Potion, 1},
      {ItemId::Potion, 1},        {ItemId::Nether_Wart_Item, 9}, {ItemId::Lava_Bucket, 1},    {ItemId::Lava_Bucket, 1},
      {ItemId::Iron_Ingot, 33},   {ItemId::Bread, 12},           {ItemId::Enchanted_Book, 1}, {ItemId::Book, 5}};
  for (const auto& [id, count] : goods) Player().Backpack()->Add(ItemSet::GetItemClone(id, 0, count), count, false);
  while (Player().Backpack()->FreeSlots() > 1)  // nearly full
    Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Wooden_Axe, 0), 1, false);
  const Ledger before = Count();
  int filled = 0;  // blocks that held something in the end

  for (int visit = 0; visit < 60; ++visit) {
    const std::shared_ptr<ITileEntity> block = OpenAny();
    const PanelType screen = UIManager::Instance().ActivePanel()->Type();
    for (int i = 0; i < 40 && UIManager::Instance().ActivePanel()->Type() == screen; ++i) {
      PressAny();
      if (Roll(60) == 0) Game.Locator().World()->PreSaveHook.Raise();
      if (block && Roll(80) == 0) block->Dispose();
      if (Roll(20) == 0) Game.Run();
    }
    UIManager::Instance().ReturnToMainPanel();
    if (block) {
      const size_t had = Loose.size();
      for (ItemPtr& item : block->TakeContents()) Loose.push_back(std::move(item));
      filled += Loose.size() > had;
      EXPECT_EQ(block->InteractPlayerController(), nullptr);
    }
    ASSERT_EQ(Count(), before) << "after visit " << visit << " to " << ToString(screen) << ", seed " << GetParam();
    while (!Loose.empty() && Player().Backpack()->FreeSlots() > 0) {
      Player().Backpack()->Add(Loose.back(), Loose.back()->StackCount(), false);
      Loose.pop_back();
    }
  }
  EXPECT_GT(filled, 10) << "hardly anything was moved";
}
INSTANTIATE_TEST_SUITE_P(Seeds, ItemsKeptTest, testing::Values(1, 2, 3));

}  // namespace
}  // namespace Qel::Quarvo
