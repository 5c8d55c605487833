// Cells that show stacks, and grids of them: what an inventory, a chest or a shop is made of.
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>

#include "engine/base/Random.h"
#include "engine/platform/Window.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "tests/support/TestGame.h"
#include "ui/inventory/CraftSlots.h"
#include "ui/items/ItemViewers.h"
#include "ui/items/ItemsPanel.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {
namespace {

// Fills a chest, opens a panel of cells on it and reads each cell back as a short text, so that a
// test can compare what the player would see with what the chest holds. The constructor enters a
// world first and then builds a screen with two grids, the panel sitting on the first. Tests
// change the chest, or an item in it, and look again through Shown, with or without an update of
// the panel in between. The crafting tests further down derive from this fixture for its running
// game and add a table of their own.
class ItemCellsTest : public testing::Test {
 protected:
  ItemCellsTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen), Chest(36) {
    Game.Enter();  // cells need a world
    Screen = Engine::Instantiate(*Engine::Template::FromXml("Screen", R"(<Screen>
      <RecyclingGrid name="Grid" size="820 400" spacing="4"><Node name="Content"/></RecyclingGrid>
      <RecyclingGrid name="Next" size="820 400" spacing="4"><Node name="Content"/></RecyclingGrid></Screen>)"));
    Game.Run();
    Panel = Engine::FindPart(Screen, "Grid")->Add<SurvivalItemsPanel>();
  }
  // The body runs before any member is destroyed, so the cells go while the chest they show and
  // the game they run in are still alive.
  ~ItemCellsTest() override { Engine::DestroyNow(Screen); }

  // The item is cloned from the catalogue, because setting the count on the catalogue's own item
  // would change it for whoever asks for it next.
  ItemPtr Put(ItemId id, int count) {
    const ItemPtr item = ItemSet::GetItem(id, 0)->Clone();
    item->SetStackCount(count);
    Chest.Add(item, count, false);
    return item;
  }
  // Gives "away" when the panel has no cell for the index, "empty" for a cell without an item, and
  // otherwise the item's name, a space and the text of its count label. A single piece has no
  // count to show, so it reads "Torch " with the space at the end.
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
  Engine::Ref<SurvivalItemsPanel> Panel;
};

TEST_F(ItemCellsTest, TheyFollowTheirStacks) {
  Put(ItemId::Stone, 20);
  Put(ItemId::Torch, 1);
  Panel->Open(Chest, {});
  EXPECT_EQ(Shown(0), "Stone 20");
  EXPECT_EQ(Shown(1), "Torch ");
  EXPECT_EQ(Shown(2), "empty");
  // Cells of 96 with 4 between them fit 8 across 820 and 4 down 400, which makes indices 0 to 31.
  // Index 35 belongs to the fifth row, so no cell is built for it although the chest has that
  // slot.
  EXPECT_EQ(Shown(35), "away");
  // Only the item is told of the new count. The panel gets no call, so the cell has to follow the
  // stack by itself.
  Chest.GetByIndex(0)->SetStackCount(7);
  EXPECT_EQ(Shown(0), "Stone 7");

  // The filter leaves out the stone, and the torch moves up from cell 1 to cell 0 instead of
  // leaving a hole.
  Panel->UpdateViewers([](const Item& item) { return item.ItemId == ItemId::Torch; });
  EXPECT_EQ(Shown(0), "Torch ");
  EXPECT_EQ(Shown(1), "empty");
}

TEST_F(ItemCellsTest, GapsStayUntilTheNextUpdate) {
  for (const ItemId id : {ItemId::Stone, ItemId::Torch, ItemId::Apple}) Put(id, 2);
  Chest.RemoveByIndex(0, 2, false);
  Panel->Open(Chest, {});
  EXPECT_EQ(Shown(0), "Torch 2") << "packed, whatever slots they lie in";
  EXPECT_EQ(Shown(1), "Apple 2");
  // The index counts chest slots, not cells. Slot 0 was emptied before the panel opened, so the
  // torch in slot 1 is shown by cell 0, and that is the cell that becomes empty.
  Chest.RemoveByIndex(1, 2, false);
  EXPECT_EQ(Shown(0), "empty");
  EXPECT_EQ(Shown(1), "Apple 2") << "what one is about to tap stays where it is";
  // A new stack fills the gap in the cells without moving the apple. Only UpdateViewers below
  // packs them again, which brings the apple from cell 1 to cell 0.
  Put(ItemId::Coal, 5);
  EXPECT_EQ(Shown(0), "Coal 5");
  Chest.RemoveByIndex(0, 5, false);
  Panel->UpdateViewers();
  EXPECT_EQ(Shown(0), "Apple 2");
  EXPECT_EQ(Shown(1), "empty");
}

TEST_F(ItemCellsTest, ServeTheNextGrid) {
  Put(ItemId::Stone, 20);
  Panel->Open(Chest, {});
  const BaseItemViewer* first = Panel->At(0);
  // The first grid gets an odd cell size before it gives its cells back. A size carried over with
  // them would show up as 200 in the second grid instead of 96.
  Panel->Object().Find<Engine::RecyclingGrid>()->SetCellSize(Engine::Vec2(200));
  Panel->Close();
  const auto next = Engine::FindPart(Screen, "Next")->Add<SurvivalItemsPanel>();
  next->Open(Chest, {});
  EXPECT_EQ(next->At(0), first);
  EXPECT_EQ(next->Object().Find<Engine::RecyclingGrid>()->CellSize(), Engine::Vec2(96)) << "as its template has it";
}

TEST_F(ItemCellsTest, AGroupUnfoldsBehindItsCell) {
  const auto item = [](ItemId id) { return ItemSet::GetItem(id, 0); };
  // Folded, the catalogue has two entries: one cell for the swords and the stone, which lies in no
  // group. Pressing cell 0 makes it four: the group, iron sword, golden sword, stone.
  const CreativeItemsPanel::Groups groups = {
      {ItemContainerType::Swords, {item(ItemId::Iron_Sword), item(ItemId::Golden_Sword)}},
      {ItemContainerType::None, {item(ItemId::Stone)}}};
  const auto catalogue = Engine::FindPart(Screen, "Next")->Add<CreativeItemsPanel>();
  std::string given;
  catalogue->Open(groups, BaseItemViewer::InteractionParams::OnClicked(
                              [&](BaseItemViewer& cell) { given += ToString(cell.Item()->ItemId) + " "; }));
  // The cell is looked up anew for each press, since unfolding shifts what an index means: the
  // stone is at 3 while the swords are open and at 1 once they are folded. Presses on the group's
  // own cell never reach the handler, hence three names for five presses.
  const auto press = [&](int index) { catalogue->At(index)->Object().Find<Engine::Button>()->Press(); };
  press(0);
  EXPECT_EQ(catalogue->Items().size(), 4u);
  press(2);
  press(3);
  press(0);
  press(1);
  EXPECT_EQ(catalogue->Items().size(), 2u);
  EXPECT_EQ(given, "Golden_Sword Stone Stone ");
}

TEST_F(ItemCellsTest, OneOfSeveralSlotsIsChosen) {
  const Engine::ObjectRef row = Engine::Instantiate(*Engine::Template::FromXml("Row", R"(<Node>
      <Component type="ToggleGroup"/>
      <Toggle name="A" text=" "><ItemCell name="Cell"><Component type="ItemViewer"/></ItemCell>
        <Component type="SelectedItemViewer"/></Toggle>
      <Toggle name="B" text=" "><ItemCell name="Cell"><Component type="ItemViewer"/></ItemCell>
        <Component type="SelectedItemViewer"/></Toggle></Node>)"),
                                                    Screen);
  std::string chosen, held;
  // Declared after the strings its handlers write to, so it is destroyed before them.
  std::vector<Engine::Subscription> kept;
  for (const char* name : {"A", "B"}) {
    const auto slot = Engine::FindPart(row, name)->Find<SelectedItemViewer>();
    slot->Init(Put(ItemId::Stone, 20));
    kept.push_back(slot->OnSelect.Subscribe([&chosen, name](SelectedItemViewer&) { chosen += name; }));
    kept.push_back(slot->ItemViewer()->OnHoldFinishedEvent.Subscribe(
        [&held, name](ItemViewer& cell, float) { held += name + std::to_string(cell.Count()); }));
  }
  const auto cell = [&](const char* path) { return Engine::FindPart(row, path); };
  // The press goes to the cell inside the toggle, not to the toggle itself, and must still choose
  // the slot. The second press on B is reported again but leaves B on.
  for (const char* path : {"A/Cell", "B/Cell", "B/Cell"}) cell(path)->Find<Engine::Button>()->Press();
  EXPECT_EQ(chosen, "ABB");
  EXPECT_TRUE(cell("B")->Find<Engine::Toggle>()->IsOn());
  cell("A/Cell")->Find<Engine::PressHold>()->Complete();
  // The hold completed before this line gives "A20"; the one after it must add nothing.
  cell("A/Cell")->Find<ItemViewer>()->DisableLongClick();
  cell("A/Cell")->Find<Engine::PressHold>()->Complete();
  EXPECT_EQ(held, "A20");

  const auto slot = cell("B/Cell")->Find<ItemViewer>();
  // Keeps the handler of the current press, because the slot is asked for its handler again below
  // and must then show one that isn't cancelled. A cancel therefore swallows one completed hold
  // and no more.
  const auto press = slot->CancelHandler;
  press->Cancel();
  cell("B/Cell")->Find<Engine::PressHold>()->Complete();
  EXPECT_EQ(held, "A20") << "that press was cancelled";
  EXPECT_FALSE(slot->CancelHandler->Canceled) << "the next one is not";
  cell("B/Cell")->Find<Engine::PressHold>()->Complete();
  EXPECT_EQ(held, "A20B20");
}

TEST_F(ItemCellsTest, AHandlerMayEmptyTheCellThatHasCalledIt) {
  Put(ItemId::Stone, 20);
  Put(ItemId::Torch, 3);
  int taps = 0;
  // Closing the panel takes the item out of the very cell whose click is still being handled. The
  // second SelectItem finds nothing to choose in the closed panel, so the count of taps stays at
  // one.
  Panel->Open(Chest, BaseItemViewer::InteractionParams::OnClicked([&](BaseItemViewer&) {
                ++taps;
                Panel->Close();
              }));
  EXPECT_TRUE(Panel->SelectItem(ItemId::Torch, 0));
  EXPECT_FALSE(Panel->SelectItem(ItemId::Torch, 0));
  EXPECT_EQ(taps, 1);
}

// A hold takes the same share of a stack at every frame rate, as far as frames can tell.
TEST(ItemHold, TakesTheSameShareAtEveryFrameRate) {
  for (const int rate : {30, 60, 144}) {
    TestGame game({}, 1 / float(rate), false, TestGame::Output::Offscreen);
    game.Run(rate);  // until the menu below has come to rest
    const Engine::ObjectRef screen =
        Engine::Instantiate(*Engine::Template::FromXml("Screen", R"(<Screen><ItemCell name="Cell"/></Screen>)"));
    const Engine::ObjectRef cell = Engine::FindPart(screen, "Cell");
    float share = 0;
    int presses = 0;
    cell->Add<BaseItemViewer>()->Initialize(
        ItemSet::GetItemClone(ItemId::Stone, 0, 64),
        std::make_shared<BaseItemViewer::InteractionParams>(
            BaseItemViewer::InteractionParams{.Clicked = [&](BaseItemViewer&) { ++presses; },
                                              .Held =
                                                  [&](BaseItemViewer&, float progress) {
                                                    share = progress;
                                                    ++presses;
                                                  }}));
    game.Run(2);
    const Engine::Vec2 place = Engine::RectNode::Of(*cell).PixelRect().Center();
    using Kind = Engine::RawEvent::Kind;
    game.App().Window()->Received.Raise({.What = Kind::TouchDown, .Id = 1, .Position = place});
    // Whole frames only: at 30 a second this is 22 frames or 0.733 s, at 60 it is 45 and at 144 it
    // is 108, both 0.75 s. Half the stack is expected each time, and the tolerance of one and a
    // half frames, 0.05 at the slowest rate, covers the rounding.
    game.Run(rate * 3 / 4);
    game.App().Window()->Received.Raise({.What = Kind::TouchUp, .Id = 1, .Position = place});
    game.Run(2);
    EXPECT_NEAR(share, 0.5f, 1.5f / float(rate)) << rate << " frames a second";
    // Both callbacks count here, so one means that the hold was reported once and that letting go
    // did not also count as a click.
    EXPECT_EQ(presses, 1);
    Engine::DestroyNow(screen);
  }
}

class CraftSlotsTest : public ItemCellsTest {
 protected:
  CraftSlotsTest() {
    std::string cells;
    for (int i = 0; i < 9; ++i)
      cells += "<ItemCell name=\"Slot" + std::to_string(i) + "\"><Image name=\"Missing\"/></ItemCell>";
    Table = Engine::Instantiate(*Engine::Template::FromXml("Table", "<Screen>" + cells + "</Screen>"));
    // The panel is built over the nine cells, so it can only be made once the table exists. That
    // is why it is an optional and not a plain member.
    Grid.emplace(Table, CraftMode::CraftTable);
  }
  ~CraftSlotsTest() override { Engine::DestroyNow(Table); }

  // Lays the recipe out against the backpack as it is now and collects the item of each cell whose
  // "Missing" image is on. There is one entry per cell, so an item lacking in three cells appears
  // three times.
  std::vector<BaseItemViewer::Shown> Missing(const ShapedRecipes& recipe) {
    Grid->UpdateSlots(&recipe, Backpack);
    std::vector<BaseItemViewer::Shown> missing;
    for (int i = 0; i < Grid->GetSize(); ++i) {
      const Engine::ObjectRef cell = Engine::FindPart(Table, "Slot" + std::to_string(i));
      if (Engine::FindPart(cell, "Missing")->IsActive()) missing.push_back(cell->Find<RecipeIngredientSlot>()->Item());
    }
    return missing;
  }

  CraftManager::Backpack Backpack{60};
  Engine::ObjectRef Table;
  std::optional<CraftSlotsPanel> Grid;
};

TEST_F(CraftSlotsTest, OnePlankOfAnotherTreeLeavesOneCellOfADoorMarked) {
  const auto& recipes = CraftManager::Instance().GetCraftRecipes();
  const auto door = std::ranges::find_if(
      recipes, [](const ShapedRecipes& recipe) { return recipe.GetOutputItem()->ItemId == ItemId::Wooden_door; });
  const ItemPtr oak = ItemSet::GetItemClone(ItemId::Wooden_Planks, 0), birch = ItemSet::GetItemClone(oak->ItemId, 2);
  EXPECT_EQ(Missing(*door).size(), 6u);
  Backpack.Add(birch, 1, false);
  Backpack.Add(oak, 3, false);
  // Slot 9 is away from the other oak, so the five oak planks are counted over separate stacks.
  // With the birch there are six planks for six cells, yet one cell stays marked until a sixth oak
  // plank comes.
  Backpack.AddByIndex(oak, 2, 9, false);
  EXPECT_EQ(Missing(*door).size(), 1u);
  Backpack.Add(oak, 1, false);
  EXPECT_TRUE(Missing(*door).empty());
}

// Whoever gets what is marked can craft, and with one piece less he can't.
TEST_F(CraftSlotsTest, MarkedIsJustWhatCraftingLacks) {
  // A fixed seed gives the same backpacks on every run, so a failing recipe can be reproduced.
  Engine::Random random(118);
  for (const ShapedRecipes& recipe : CraftManager::Instance().GetCraftRecipes())
    for (int round = 0; round < 10; ++round) {
      Backpack.Clear(false);
      for (const SortedItem& part : recipe.Ingredients())
        for (int i = random.Next(part.StackCount + 3); i > 0; --i) {
          // About half of the pieces get the variant the recipe names and the rest a random one,
          // so that backpacks also hold pieces of the right kind in the wrong variant.
          const int variant = random.Next(2) ? part.DecorId : random.Next(ItemSet::GetVariantCount(part.ItemId));
          Backpack.AddByIndex(ItemSet::GetItemClone(part.ItemId, variant), 1, random.Next(20), false);
        }
      const auto canCraft = [&] { return CraftManager::ContainsAllRecipeIngredients(Backpack, recipe.Ingredients()); };
      // The list is made once, before the first piece is added. With two marks, crafting must fail
      // with none added and with one added, and succeed after the second; with no marks it must
      // succeed at once.
      for (const BaseItemViewer::Shown& missing : Missing(recipe)) {
        ASSERT_FALSE(canCraft()) << "recipe " << recipe.Id;
        Backpack.Add(missing->Clone(), 1, false);
      }
      ASSERT_TRUE(canCraft()) << "recipe " << recipe.Id;
    }
}

}  // namespace
}  // namespace Qel::Quarvo
