// The screens in which items are moved: whatever is tapped or held, no item is lost or doubled.
#include <gtest/gtest.h>

#include <random>

#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/stations/Furnace.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/items/ItemsPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

class InventoryTest : public testing::Test {
 protected:
  using Holder = KitloCore::ItemsHolder<Item>;

  InventoryTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    Game.Enter(world);
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
  }
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  static void Put(Holder& holder, ItemId id, int count) {
    holder.Add(ItemSet::GetItemClone(id, 0, count), count, false);
  }
  static int CountOf(const Holder& holder, ItemId id) {
    int count = 0;
    for (const ItemPtr item : holder.Items())
      if (item->ItemId == id) count += item->StackCount();
    return count;
  }
  template <class Options, class Block, class... A>
  std::shared_ptr<Block> Open(PanelType screen, std::weak_ptr<Block> Options::*member, A... arguments) {
    const auto block = std::make_shared<Block>(Game.Locator(), Game.Locator().World()->CurrentDimension(),
                                               Player().CurrentPosWorld(), arguments..., "");
    Options options;
    options.Player = &Player();
    options.*member = block;
    UIManager::Instance().Show(screen, std::move(options));
    return block;
  }
  // A tap, or a hold that goes on to its end.
  static void Press(std::string_view part, int index = -1, bool held = false) {
    Engine::ObjectRef object = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), part);
    if (index >= 0) object = object->Find<Engine::RecyclingGrid>()->CellAt(index);
    if (!object) return;
    if (held)
      object->Find<Engine::PressHold>()->Complete();
    else
      object->Find<Engine::Button>()->Press();
  }
  static PanelType Shown() { return UIManager::Instance().ActivePanel()->Type(); }

  TestGame Game;
};

TEST_F(InventoryTest, AFirstToolIsMadeByHand) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Wood, 3);
  InventoryPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
  inventory.PressTab("Craft");
  CraftBackpackPanel& page = inventory.CraftPage();
  Game.Run();
  const auto width = [] {
    return Engine::RectNode::Of(*Engine::FindPart(Engine::FindByPath("InventoryPanel"), "AllRecipes"))
        .PixelRect()
        .Size()
        .x;
  };
  const float wide = width();
  EXPECT_FALSE(page.SelectItem(ItemId::Wooden_Pickaxe, 0));  // too large for the hands
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(page.SelectItem(ItemId::Wooden_Planks, 0));
    page.ClickCraft();
  }
  EXPECT_TRUE(page.SelectItem(ItemId::Crafting_Table, 0));
  page.ClickCraft();
  Game.Run();
  EXPECT_EQ(width(), wide) << "what flies to the table pushes nothing aside";
  page.ClickCraft();
  page.ClickCraft();  // there is nothing left for a third
  EXPECT_EQ(CountOf(backpack, ItemId::Wood), 1);
  EXPECT_EQ(CountOf(backpack, ItemId::Wooden_Planks), 0);
  EXPECT_EQ(CountOf(backpack, ItemId::Crafting_Table), 2);
}

TEST_F(InventoryTest, AChestGivesAndTakesWhatFits) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Stone, 20);
  Put(backpack, ItemId::Torch, 9);
  const auto chest = Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North);
  EXPECT_EQ(Shown(), PanelType::ChestPanel);
  Press("BackpackItems", 0);
  EXPECT_EQ(CountOf(*chest, ItemId::Stone), 1);
  Press("BackpackItems", 0, true);
  EXPECT_EQ(CountOf(*chest, ItemId::Stone), 20);
  EXPECT_EQ(CountOf(backpack, ItemId::Stone), 0);

  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    Press(random() % 2 ? "BackpackItems" : "Items", int(random() % 27), random() % 3 == 0);
    if (i % 100 == 0) Game.Run();
    ASSERT_EQ(CountOf(*chest, ItemId::Stone) + CountOf(backpack, ItemId::Stone), 20) << "after press " << i;
    ASSERT_EQ(CountOf(*chest, ItemId::Torch) + CountOf(backpack, ItemId::Torch), 9) << "after press " << i;
  }

  const int before = CountOf(backpack, ItemId::Stone);
  chest->Dispose();
  for (int i = 0; i < 3; ++i) Press("Items", i), Press("BackpackItems", i);
  EXPECT_EQ(CountOf(backpack, ItemId::Stone), before);  // it is gone, and moves nothing any more
  Game.Run(3);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
}

TEST_F(InventoryTest, AFurnaceIsFilledAndEmptied) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Coal, 5);
  Put(backpack, ItemId::Iron_Ore, 7);
  Put(backpack, ItemId::Lava_Bucket, 1);
  const auto furnace = Open(PanelType::FurnacePanel, &FurnacePanelOptions::Furnace, BlockData(ItemId::Furnace, 0));
  Press("BackpackItems", 0, true);  // only what can be smelted is listed
  ASSERT_TRUE(furnace->Ingredient());
  EXPECT_EQ(furnace->Ingredient()->StackCount(), 7);
  Press("Fuel");
  Press("BackpackItems", 0);
  ASSERT_TRUE(furnace->Fuel());
  EXPECT_EQ(furnace->Fuel()->StackCount(), 1);
  Press("Fuel");  // it was the current one
  Press("Ingredient");
  Press("Ingredient");
  EXPECT_FALSE(furnace->Ingredient() || furnace->Fuel());
  EXPECT_EQ(CountOf(backpack, ItemId::Coal), 5);
  EXPECT_EQ(CountOf(backpack, ItemId::Iron_Ore), 7);
}

}  // namespace
}  // namespace Qel::Quarvo
