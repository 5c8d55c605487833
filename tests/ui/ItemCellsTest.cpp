// Cells that show stacks, and grids of them: what an inventory, a chest or a shop is made of.
#include <gtest/gtest.h>

#include "engine/scene/Template.h"
#include "engine/ui/Label.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "tests/support/TestGame.h"
#include "ui/items/ItemsPanel.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {
namespace {

class ItemCellsTest : public testing::Test {
 protected:
  ItemCellsTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen), Chest(36) {
    Screen = Engine::Instantiate(*Engine::Template::FromXml("Screen", R"(<Screen>
      <RecyclingGrid name="Grid" size="820 400" spacing="4"><Node name="Content"/></RecyclingGrid></Screen>)"));
    Game.Run();
    Panel = Engine::FindPart(Screen, "Grid")->Add<BaseSurvivalItemsPanel>();
  }
  ~ItemCellsTest() override { Engine::DestroyNow(Screen); }

  ItemPtr Put(ItemId id, int count) {
    const ItemPtr item = ItemSet::GetItem(id, 0)->Clone();
    item->SetStackCount(count);
    Chest.Add(item, count, false);
    return item;
  }
  std::string Shown(int index) const {
    const BaseItemViewer* cell = Panel->At(index);
    if (!cell) return "away";
    if (!cell->Item()) return "empty";
    return ToString(cell->Item()->ItemId) + " " +
           Engine::FindPart(Engine::ObjectRef(&cell->Object()), "Count")->Find<Engine::Label>()->Text();
  }

  TestGame Game;
  KitloCore::ItemsHolder<Item> Chest;
  Engine::ObjectRef Screen;
  Engine::Ref<BaseSurvivalItemsPanel> Panel;
};

TEST_F(ItemCellsTest, TheyFollowTheirStacks) {
  Put(ItemId::Stone, 20);
  Put(ItemId::Torch, 1);
  Panel->Open(Chest, {});
  EXPECT_EQ(Shown(0), "Stone 20");
  EXPECT_EQ(Shown(1), "Torch ");
  EXPECT_EQ(Shown(2), "empty");
  EXPECT_EQ(Shown(35), "away");
  Chest.GetByIndex(0)->SetStackCount(7);
  EXPECT_EQ(Shown(0), "Stone 7");

  Panel->UpdateViewers([](const Item& item) { return item.ItemId == ItemId::Torch; });
  EXPECT_EQ(Shown(0), "Torch ");
  EXPECT_EQ(Shown(1), "empty");
  EXPECT_EQ(Panel->SlotOf(*Panel->At(0)), 1);
}

TEST_F(ItemCellsTest, AHandlerMayEmptyTheCellThatHasCalledIt) {
  Put(ItemId::Stone, 20);
  Put(ItemId::Torch, 3);
  int taps = 0;
  Panel->Open(Chest, std::make_shared<BaseItemViewer::InteractionParams>(
                         BaseItemViewer::InteractionParams{.Clicked = [&](BaseItemViewer&) {
                           ++taps;
                           Panel->Close();
                         }}));
  EXPECT_TRUE(Panel->SelectItem(ItemId::Torch, 0));
  EXPECT_FALSE(Panel->SelectItem(ItemId::Torch, 0));
  EXPECT_EQ(taps, 1);
}

}  // namespace
}  // namespace Qel::Quarvo
