// The screens in which items are moved: whatever is tapped or held, no item is lost or doubled.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "engine/input/Input.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/EnchantSet.h"
#include "items/Hotbar.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "kitlo/enums/SystemLanguage.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/CraftingTable.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IBeaconManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "tests/ui/Hands.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/inventory/RecipeOutputItemsPanel.h"
#include "ui/items/ItemViewers.h"
#include "ui/items/ItemsPanel.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Plays the item screens of a running game and checks them by counting stacks. A test fills
// holders with Put and opens a screen through Open, OpenSign, OpenRecipes or the UIManager. It
// then acts in one of two ways: Press works directly on controls of the active panel, while Type
// and raw events enter at the window and are followed by frames. The outcome is read from counts,
// from the block itself and from the panel that is shown. Play, Game and the crafting table are
// built anew for each test, whereas the panels are reached through the one UIManager instance.
class InventoryTest : public testing::Test {
 protected:
  using Holder = KitloCore::ItemsHolder<Item>;

  InventoryTest() { Play.EndTasks(); }
  IClientPlayerController& Player() { return Play.Player(); }
  // The count is given twice, once as the size of the clone and once as the number to add. Whether
  // it all fitted is not checked here, so a test that may run out of room has to count afterwards.
  static void Put(Holder& holder, ItemId id, int count) {
    holder.Add(ItemSet::GetItemClone(id, 0, count), count, false);
  }
  // Adds up pieces, not slots: 64 torches in one slot and 8 in another make 72. The rule is given
  // a reference without a test for null, so it relies on Items() passing over empty slots.
  template <class Rule>
  static int CountIf(const Holder& holder, Rule rule) {
    int count = 0;
    for (const ItemPtr item : holder.Items())
      if (rule(*item)) count += item->StackCount();
    return count;
  }
  // Variants of an item are counted together. Coal and charcoal share one ItemId, so a test that
  // must tell them apart calls CountIf and looks at DecorId.
  static int CountOf(const Holder& holder, ItemId id) {
    return CountIf(holder, [id](const Item& item) { return item.ItemId == id; });
  }
  // The pointer to member tells the compiler both types: &ChestPanelOptions::Chest gives the
  // options and the block to build. The block is only constructed, at the player's own position;
  // it is not set into the world, so a test that needs OnRegistered or ticks calls them itself.
  template <class Options, class Block, class... A>
  std::shared_ptr<Block> Open(PanelType screen, std::weak_ptr<Block> Options::*member, A... arguments) {
    const auto block = std::make_shared<Block>(Play.Services(), Play.Services().World()->CurrentDimension(),
                                               Player().CurrentPosWorld(), arguments..., "");
    Options options;
    options.Player = &Player();
    // The options refer to the block weakly. The local shared_ptr keeps it alive while the screen
    // is being shown, and the caller gets that pointer to hold on to.
    options.*member = block;
    UIManager::Instance().Show(screen, std::move(options));
    return block;
  }
  // Open does not suit a sign, because it ends each constructor call with a string and a Sign is
  // built with its item id last.
  std::shared_ptr<Sign> OpenSign() {
    const auto sign = std::make_shared<Sign>(Play.Services(), Play.Services().World()->CurrentDimension(),
                                             Player().CurrentPosWorld(), ItemId::Standing_Sign);
    SignPanelOptions options;
    options.Player = &Player();
    options.Sign = sign;
    UIManager::Instance().Show(PanelType::SignPanel, std::move(options));
    return sign;
  }
  // The table is passed in both cases, and only the flag says whether the page is opened for it.
  // The reference returned belongs to the inventory panel, so it is not to be used as if the
  // caller owned it.
  CraftBackpackPanel& OpenRecipes(bool isAtTable = false) {
    InventoryPanelOptions options;
    options.Player = &Player();
    options.OpenForCraftTableForce = isAtTable;
    options.CraftingTable = _table;
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    // The cast to a reference throws if another panel is active, so a screen that did not open
    // ends the test here and not in some later count.
    auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
    inventory.PressTab("Craft");
    Game.Run();
    return inventory.CraftPage();
  }
  // Taps a control, or holds it until the whole stack has moved.
  static void Press(std::string_view part, int index = -1, bool held = false) {
    // The part is looked up in whatever panel is active now, so the same path may mean another
    // control once a screen has changed.
    Engine::ObjectRef object = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), part);
    if (index >= 0) object = object->Find<Engine::RecyclingGrid>()->CellAt(index);
    // A cell that does not exist is passed over in silence, which lets the random tests press
    // places beyond the end of a list. The expectations after a press must therefore show that it
    // did something.
    if (!object) return;
    // Complete ends the hold at once, with no frames run for it. Without a hold, a toggle is tried
    // before a button, since Find returns null for a control that is absent.
    if (held)
      object->Find<Engine::PressHold>()->Complete();
    else if (const auto toggle = object->Find<Engine::Toggle>())
      toggle->Press();
    else
      object->Find<Engine::Button>()->Press();
  }
  void Type(Engine::Key key) {
    // Key down and key up get a frame each, so the game sees the key held for one frame. Letters
    // arrive as separate Text events, hence this presses a key but writes nothing into a field.
    for (const auto kind : {Engine::RawEvent::Kind::KeyDown, Engine::RawEvent::Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = kind, .Code = uint16_t(key)});
      Game.Run();
    }
  }
  static PanelType Shown() { return UIManager::Instance().ActivePanel()->Type(); }

  // Must stay the first member: Game and _table are initialised from it, and members are
  // initialised in the order of their declaration. The window is needed because tests raise events
  // on it and read places in pixels.
  TestPlay Play{{.HasWindow = true}};
  TestGame& Game = Play.Game();

 private:
  // Private, so the tests cannot name it, and those that fill in the options themselves make a
  // table of their own. As a member it lives as long as the fixture does.
  const std::shared_ptr<CraftingTable> _table =
      std::make_shared<CraftingTable>(Play.Services().World()->CurrentDimension(), Player().CurrentPosWorld());
};

// He presses a thing, and the key before he has let go of the button. Esc may mean "no".
TEST_F(InventoryTest, WhatIsPressedWhenTheBackpackIsPutAwayIsTaken) {
  using Kind = Engine::RawEvent::Kind;
  // Each event is followed by a frame, so that down, key and up are handled one after the other
  // and not all at once.
  const auto send = [&](Engine::RawEvent event) { Game.App().Window()->Received.Raise(event), Game.Run(); };
  for (const Engine::Key key : {Engine::Key::E, Engine::Key::Escape}) {
    // The first round ends with the diamonds in the hand, so both the backpack and the quick slots
    // are emptied before the second.
    Player().Backpack()->Clear(false);
    Put(*Player().Backpack(), ItemId::Diamond, 3);
    Player().Hotbar()->ClearSlots();
    Type(Engine::Key::E);
    Game.Run(20);
    Engine::Ref<BaseItemViewer> diamonds;
    // Cells without an item are among those found, hence the test for null before the id is read.
    for (const auto& cell : UIManager::Instance().ActivePanel()->Root()->FindAll<BaseItemViewer>(false))
      if (cell->Item() && cell->Item()->ItemId == ItemId::Diamond) diamonds = cell;
    ASSERT_TRUE(diamonds);
    const Engine::Vec2 place = Engine::RectNode::Of(diamonds->Object()).PixelRect().Center();
    send({.What = Kind::PointerMove, .Position = place});
    send({.What = Kind::PointerDown, .Position = place});
    // The key falls between down and up. The screen is already closing when the button is let go,
    // so the release alone could no longer find the cell.
    Type(key);
    send({.What = Kind::PointerUp, .Position = place});
    EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
    const ItemPtr held = Player().ItemInHand();
    // Two truths are compared: after E the diamonds must be in the hand, after Escape they must
    // not.
    EXPECT_EQ(held && held->ItemId == ItemId::Diamond, key == Engine::Key::E);
  }
}

// Three pieces of wood are carried. Two of them give 8 planks, two tables take 4 planks each, and
// so one piece of wood, no planks and two tables remain.
TEST_F(InventoryTest, AFirstToolIsMadeByHand) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Wood, 3);
  CraftBackpackPanel& page = OpenRecipes();
  // Finds the panel by its path and not through the active one, and measures the list in pixels as
  // it is laid out at the moment of the call.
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
  // Lets the layout take in what the craft has set in motion, otherwise the width would be
  // compared before anything could have changed it.
  Game.Run();
  EXPECT_EQ(width(), wide) << "what flies to the table pushes nothing aside";
  page.ClickCraft();
  page.ClickCraft();  // there is no wood left for a third
  EXPECT_EQ(CountOf(backpack, ItemId::Wood), 1);
  EXPECT_EQ(CountOf(backpack, ItemId::Wooden_Planks), 0);
  EXPECT_EQ(CountOf(backpack, ItemId::Crafting_Table), 2);
}

// Whoever presses on looks at the list only once.
TEST_F(InventoryTest, WhatIsMadeOneAfterTheOtherLiesWhereHeSawIt) {
  using enum ItemId;
  // Makes is crafted in this order, one press each. ComesIntoView is looked for only after the
  // last craft.
  struct Case {
    const char* Name;
    bool IsAtTable;
    std::vector<std::pair<ItemId, int>> Carries;
    std::vector<ItemId> Makes, ComesIntoView;
  };
  const std::vector<ItemId> evening = {Torch, Stone_Pickaxe, Stone_Axe, Stone_Shovel, Stone_Sword, Stone_Hoe};
  // In the first case one of two pieces of wood becomes 4 planks and the table uses them up.
  // Sticks and buttons must then still be listed, although no plank is left.
  const Case cases[] = {
      {"the first table", false, {{Wood, 2}}, {Wooden_Planks, Crafting_Table}, {Stick, Wooden_Button}},
      {"the first evening",
       true,
       {{Wood, 6}, {Coal, 5}, {Cobblestone, 20}},
       {Wooden_Planks, Wooden_Planks, Stick, Stone_Pickaxe, Torch},
       evening},
      {"with planks",
       true,
       {{Wood, 6}, {Coal, 5}, {Cobblestone, 20}, {Wooden_Planks, 8}},
       {Stick, Stone_Sword, Stick},
       evening}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    // Products of the case before would change what can be made, and with it the order of the
    // list.
    Player().Backpack()->Clear(false);
    for (const auto& [id, count] : c.Carries) Put(*Player().Backpack(), id, count);
    CraftBackpackPanel& page = OpenRecipes(c.IsAtTable);
    const auto list = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "CraftPage/Items")
                          ->Find<RecipeOutputItemsPanel>();
    // Gives the index of the first entry with this product. The loop runs on after a match, so the
    // test of place keeps a later recipe for the same product from replacing it. Zero is a valid
    // place, which is why absence is an empty optional. The list is read anew at each call, so the
    // answer follows a craft.
    const auto placeOf = [&](ItemId product) {  // none: it is not in view
      std::optional<size_t> place;
      for (size_t i = 0; i < list->WholeCount(); ++i)
        if (list->AllRecipes()[i].Recipe->GetOutputItem()->ItemId == product && !place) place = i;
      return place;
    };
    for (size_t i = 0; i < c.Makes.size(); ++i) {
      // Both places are noted before the craft. After the last product there is no next one, and
      // the check further down then passes by itself.
      const auto now = placeOf(c.Makes[i]), next = i + 1 < c.Makes.size() ? placeOf(c.Makes[i + 1]) : std::nullopt;
      ASSERT_TRUE(now) << ToString(c.Makes[i]);
      // The press on the list only chooses the recipe; ClickCraft makes it.
      Press("CraftPage/Items", int(*now));
      page.ClickCraft();
      Game.Run();
      EXPECT_EQ(placeOf(c.Makes[i]), now);
      // A next product that was not in view before has no place to keep, so nothing is asked of
      // it.
      EXPECT_TRUE(!next || placeOf(c.Makes[i + 1]) == next) << ToString(c.Makes[i + 1]);
      // Counted right after its own craft, since a later one may use it up, as the table does with
      // the planks.
      EXPECT_GT(CountOf(*Player().Backpack(), c.Makes[i]), 0) << ToString(c.Makes[i]);
    }
    for (const ItemId product : c.ComesIntoView) EXPECT_TRUE(placeOf(product)) << ToString(product);
    UIManager::Instance().ReturnToMainPanel();
    Game.Run();
  }
}

// Also where the lower end of the list cuts a row, and where he has tried something in vain.
TEST_F(InventoryTest, TwoPlacesPressedInTurnKeepWhatLayThere) {
  using enum ItemId;
  // ShowsAll goes to the switch for the visibility of recipes, and Places are the two indices in
  // the list that are pressed in turn.
  struct Case {
    const char* Name;
    bool IsAtTable, ShowsAll;
    std::vector<std::pair<ItemId, int>> Carries;
    int Places[2];
  };
  const Case cases[] = {
      {"a cut row", true, true, {{Wooden_Planks, 7}, {Stick, 2}, {Iron_Ingot, 1}}, {20, 11}},
      {"in vain", false, false, {{Wood, 6}, {Cobblestone, 5}, {Iron_Ingot, 5}, {String, 1}}, {10, 4}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    Player().Backpack()->Clear(false);
    for (const auto& [id, count] : c.Carries) Put(*Player().Backpack(), id, count);
    CraftBackpackPanel& page = OpenRecipes(c.IsAtTable);
    page.ClickRecipiesVisibility(c.ShowsAll);
    Game.Run();
    const auto list = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "CraftPage/Items")
                          ->Find<RecipeOutputItemsPanel>();
    // Each press is compared with the list as it was before the first one, not with the press
    // before it, so a slow drift is noticed too.
    const auto before = list->AllRecipes();
    // Ten rounds over two places are twenty presses. The list has to hold still under those that
    // make something and those that can make nothing.
    for (int i = 0; i < 10; ++i)
      for (const int place : c.Places) {
        Press("CraftPage/Items", place);
        page.ClickCraft();
        Game.Run();
        // The recipes are compared and not their products, so another recipe for the same item at
        // this place would fail.
        EXPECT_EQ(list->AllRecipes()[size_t(place)].Recipe, before[size_t(place)].Recipe);
      }
    UIManager::Instance().ReturnToMainPanel();
    Game.Run();
  }
}

// Boots of four ingots leave two, which are enough for a sword.
TEST_F(InventoryTest, TheSameTwoPressesMakeNothingElse) {
  Put(*Player().Backpack(), ItemId::Iron_Ingot, 6);
  Put(*Player().Backpack(), ItemId::Stick, 1);
  // The products in the order in which the page holds its recipes, from which the place of the
  // boots is worked out.
  const auto products = [&](CraftBackpackPanel& page) {
    std::vector<ItemId> all;
    for (const RecipeOutputInfo& info : page.GetRecipeOutputInfos())
      all.push_back(info.Recipe->GetOutputItem()->ItemId);
    return all;
  };
  CraftBackpackPanel& page = OpenRecipes(true);
  const auto sorted = products(page);
  // The distance from the beginning is the index to press. Were the boots not listed, it would be
  // the length of the list, one past the last entry.
  const int place = int(std::ranges::find(sorted, ItemId::Iron_Boots) - sorted.begin());
  // Only the first press can succeed: 6 ingots less 4 leave 2. The other four must meet the boots
  // again and make nothing, and not a sword that has moved up to their place.
  for (int i = 0; i < 5; ++i) {
    Press("CraftPage/Items", place);
    page.ClickCraft();
    Game.Run();
  }
  EXPECT_EQ(CountOf(*Player().Backpack(), ItemId::Iron_Boots), 1);
  EXPECT_EQ(CountOf(*Player().Backpack(), ItemId::Iron_Ingot), 2);
  UIManager::Instance().ReturnToMainPanel();
  OpenRecipes(true);
  // In the reopened list the first place must hold something that takes both remaining ingots, so
  // the order is made anew on opening and not kept from before.
  Press("CraftPage/Items", 0);
  page.ClickCraft();
  EXPECT_EQ(CountOf(*Player().Backpack(), ItemId::Iron_Ingot), 0) << "opened again, it begins with what can be made";
}

TEST_F(InventoryTest, WhoMakesSomethingWithAFullBackpackReadsWhereItLies) {
  Holder& backpack = *Player().Backpack();
  // The wood fills one slot, and single axes fill the others until none is free.
  Put(backpack, ItemId::Wood, 2);
  while (backpack.FreeSlots() > 0) Put(backpack, ItemId::Stone_Axe, 1);
  CraftBackpackPanel& page = OpenRecipes();
  const ILocalizationController& texts = *Play.Services().LocalizationController();
  // In the first round 2 pieces of wood become 1, the slot stays taken and no plank enters the
  // backpack. In the second the last piece goes and the planks move into its slot. The notice must
  // name the place in the one case and the product in the other.
  for (const bool hasRoom : {false, true}) {  // the last piece of wood leaves its slot free
    ASSERT_TRUE(page.SelectItem(ItemId::Wooden_Planks, 0));
    page.ClickCraft();
    EXPECT_EQ(CountOf(backpack, ItemId::Wooden_Planks) > 0, hasRoom);
    // The panel may not have been made yet, so the pointer is tested in the expectation before it
    // is used.
    const auto* alert = dynamic_cast<const AlertPanel*>(UIManager::Instance().GetPanel(PanelType::AlertPanel));
    EXPECT_TRUE(alert && alert->Says(hasRoom ? GetDescription(*ItemSet::GetItem(ItemId::Wooden_Planks, 0), texts)
                                             : texts.GetDescription(UIElement::ProductLiesInFront)));
  }
}

// After one tap and one hold the chest has all 20 stones. From then on only the sum over both
// holders matters, whichever way the presses send them.
TEST_F(InventoryTest, AChestGivesAndTakesWhatFits) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Stone, 20);
  Put(backpack, ItemId::Torch, 9);
  const auto chest = Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North);
  EXPECT_EQ(Shown(), PanelType::ChestPanel);
  // A tap moves one piece, and the hold that follows moves the other 19.
  Press("BackpackItems", 0);
  EXPECT_EQ(CountOf(*chest, ItemId::Stone), 1);
  Press("BackpackItems", 0, true);
  EXPECT_EQ(CountOf(*chest, ItemId::Stone), 20);
  EXPECT_EQ(CountOf(backpack, ItemId::Stone), 0);

  // The seed is fixed, so the number of a failing press can be found again by running the same
  // build.
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    // Half of the presses go to either list and a third of them are holds. The index runs from 0
    // to 26, so it often meets a place with nothing in it.
    Press(random() % 2 ? "BackpackItems" : "Items", int(random() % 27), random() % 3 == 0);
    // Frames run only after every hundredth press. The presses between them come faster than the
    // screen is updated, which is where an item could be moved twice.
    if (i % 100 == 0) Game.Run();
    ASSERT_EQ(CountOf(*chest, ItemId::Stone) + CountOf(backpack, ItemId::Stone), 20) << "after press " << i;
    ASSERT_EQ(CountOf(*chest, ItemId::Torch) + CountOf(backpack, ItemId::Torch), 9) << "after press " << i;
  }

  const int before = CountOf(backpack, ItemId::Stone);
  chest->Dispose();
  // No frame has run since the chest was disposed of, so its screen is still open and can be
  // pressed. It closes only in the frames after that.
  for (int i = 0; i < 3; ++i) Press("Items", i), Press("BackpackItems", i);
  EXPECT_EQ(CountOf(backpack, ItemId::Stone), before);  // the chest is gone, and moves nothing any more
  Game.Run(3);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
}

TEST_F(InventoryTest, WhatFindsNoRoomStaysWhereItWasOrFallsToTheGround) {
  // Six blocks from the start, so that what is dropped there is meant for the hopper and not for
  // the player.
  constexpr Vector3i HOPPER = TestPlay::START + Vector3i(6, 0, 0);
  const auto fill = [](Holder& holder, ItemId id) {  // leaves room for two of them
    holder.Clear(false);
    // A stack holds 64, so 62 leave room for two. Axes close the other slots, and the holder is
    // cleared first because it may be filled more than once in this test.
    Put(holder, id, 62);
    while (holder.FreeSlots() > 0) Put(holder, ItemId::Stone_Axe, 1);
  };
  // Drops ten torches and then lets 60 ticks pass, so that they can be picked up before anything
  // is counted.
  const auto drop = [this](Vector3i place) {
    Play.Services().DropManager()->Drop(DimensionType::Upper, ToV3(place), ItemSet::GetItemClone(ItemId::Torch, 0, 10),
                                        DropType::InstantPlace);
    Play.Tick(60);
  };
  // Counts what lies anywhere, not at one place. Whatever an earlier step has left on the ground
  // is therefore part of the later sums.
  const auto lying = [this](ItemId id) {
    int count = 0;
    for (const auto& item : Play.Services().DropManager()->Items())
      if (item->ItemId == id) count += item->StackCount();
    return count;
  };
  Holder& backpack = *Player().Backpack();
  fill(backpack, ItemId::Torch);
  const auto chest = Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North);
  Put(*chest, ItemId::Torch, 10);
  // Ten torches meet room for two: the backpack is full at 64 and eight stay in the chest.
  Press("Items", 0, true);
  EXPECT_EQ(CountOf(*chest, ItemId::Torch), 8);
  UIManager::Instance().RaiseBackClicked();

  fill(backpack, ItemId::Torch);
  drop(TestPlay::START);
  EXPECT_EQ(CountOf(backpack, ItemId::Torch), 64);
  EXPECT_EQ(lying(ItemId::Torch), 8);

  Play.Set(HOPPER, ItemId::Hopper);
  Holder& hopper = *Play.Services().TileEntityManager()->GetHopper(DimensionType::Upper, HOPPER);
  fill(hopper, ItemId::Torch);
  drop(HOPPER + Vector3i::Up);
  // The sum is 62 in the hopper, 10 newly dropped and the 8 that still lie at the start. How they
  // are shared between hopper and ground is left open; only the total of 80 is fixed.
  EXPECT_EQ(CountOf(hopper, ItemId::Torch) + lying(ItemId::Torch), 62 + 10 + 8);

  fill(backpack, ItemId::Wooden_Planks);
  // Takes away one of the axes behind the planks, which frees the slot that the wood needs.
  backpack.RemoveByIndex(1, 1, false);
  // Two pieces and not one: after the craft a piece is left, so its slot stays taken and gives no
  // room to the new planks.
  Put(backpack, ItemId::Wood, 2);
  CraftManager& recipes = CraftManager::Instance();
  const auto planks = std::ranges::find_if(recipes.GetCraftRecipes(), [](const ShapedRecipes& recipe) {
    return recipe.GetOutputItem()->IsSameItem(*ItemSet::GetItem(ItemId::Wooden_Planks, 0));
  });
  ASSERT_TRUE(recipes.Craft(Player(), *planks, Play.Services()));
  // One piece of wood makes 4 planks. Two fill the stack to 64 and the others have to lie on the
  // ground, so the sum is 66.
  EXPECT_EQ(CountOf(backpack, ItemId::Wooden_Planks) + lying(ItemId::Wooden_Planks), 62 + 4);

  IArmor& armor = *Player().PlayerMob()->Armor();
  armor.EquipArmor(ItemSet::GetItemClone(ItemId::Iron_Helmet, 0), true, false);
  // The backpack is still full, so the helmet that is taken off has nowhere to go but the ground.
  armor.Disarm(armor.Helmet(), true, false);
  EXPECT_EQ(lying(ItemId::Iron_Helmet), 1);
}

TEST_F(InventoryTest, AFurnaceIsFilledAndEmptied) {
  // The variant of Coal that stands for charcoal. It is kept apart from variant 0 in the backpack
  // and in the furnace.
  constexpr uint8_t CHARCOAL = 1;
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Coal, 5);
  backpack.Add(ItemSet::GetItemClone(ItemId::Coal, CHARCOAL, 3), 3, false);
  Put(backpack, ItemId::Iron_Ore, 7);
  Put(backpack, ItemId::Lava_Bucket, 1);
  const auto furnace = Open(PanelType::FurnacePanel, &FurnacePanelOptions::Furnace, BlockData(ItemId::Furnace, 0));
  Press("BackpackItems", 0, true);  // only what can be smelted is listed
  ASSERT_TRUE(furnace->Ingredient());
  EXPECT_EQ(furnace->Ingredient()->StackCount(), 7);
  // Chooses the fuel slot, and the list below changes with it: coal is now at 0 and charcoal at 1.
  Press("Fuel");
  Press("BackpackItems", 0);
  ASSERT_TRUE(furnace->Fuel());
  // The slot already holds one piece of coal. Charcoal does not stack with it, so the press must
  // change nothing.
  Press("BackpackItems", 1);
  EXPECT_EQ(furnace->Fuel()->StackCount(), 1) << "charcoal does not become coal";
  Press("Fuel");  // takes the fuel back
  // The fuel slot was the chosen one, so a single tap emptied it. The ingredient needs two taps,
  // one to choose the slot and one to take the ore back.
  Press("Ingredient");
  Press("Ingredient");
  EXPECT_FALSE(furnace->Ingredient() || furnace->Fuel());
  // Counts only variant 0. Had charcoal been added to the coal, a count by id alone would not show
  // it.
  EXPECT_EQ(CountIf(backpack, [](const Item& item) { return item.ItemId == ItemId::Coal && item.DecorId == 0; }), 5);
  EXPECT_EQ(CountOf(backpack, ItemId::Iron_Ore), 7);

  // Puts an empty bucket where the fuel goes. The press after it only chooses the slot, because
  // the ingredient was chosen last.
  furnace->PushFuel(ItemSet::GetItemClone(ItemId::Bucket, 0), 1);
  Press("Fuel");
  Press("BackpackItems", 0);
  const std::string reason = Play.Services().LocalizationController()->GetDescription(UIElement::TakeBucketOut);
  // Fetched after the press that was refused, so the notice has been shown by then. The same
  // pointer is used again below to see that the text has changed.
  const auto alert = dynamic_cast<AlertPanel*>(UIManager::Instance().GetPanel(PanelType::AlertPanel));
  EXPECT_TRUE(alert->Says(reason)) << "the coal goes nowhere";
  Press("Fuel");  // takes the bucket out
  Press("BackpackItems", 0);
  EXPECT_TRUE(furnace->Fuel());
  EXPECT_FALSE(alert->Says(reason));
}

TEST_F(InventoryTest, AFurnaceListsToolsBehindWhatIsMeantForIt) {
  Holder& backpack = *Player().Backpack();
  // The items are put in mixed order, with tools before ore, so a list that merely copied the
  // backpack would fail.
  for (const ItemId id : {ItemId::Iron_Sword, ItemId::HorseArmorIron, ItemId::Wooden_Pickaxe, ItemId::Raw_Beef,
                          ItemId::Iron_Pickaxe, ItemId::Iron_Ore, ItemId::Coal})
    Put(backpack, id, 1);
  Open(PanelType::FurnacePanel, &FurnacePanelOptions::Furnace, BlockData(ItemId::Furnace, 0));
  // Reads the items that the panel lists and not the cells it draws. Empty entries are left out,
  // so the two expectations name items only.
  const auto listed = [] {
    std::vector<ItemId> ids;
    const Engine::ObjectRef list = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "BackpackItems");
    for (const auto& item : list->Find<SurvivalItemsPanel>()->Items())
      if (item) ids.push_back(item->ItemId);
    return ids;
  };
  using enum KitloCore::ItemId;
  // Beef and ore come first, then the iron things, each group in the order of the backpack. The
  // wooden pickaxe is missing here and appears behind the coal, since it burns but does not smelt.
  EXPECT_EQ(listed(), (std::vector{Raw_Beef, Iron_Ore, Iron_Sword, HorseArmorIron, Iron_Pickaxe}));
  Press("Fuel");
  EXPECT_EQ(listed(), (std::vector{Coal, Wooden_Pickaxe}));
}

// Of two bottles one goes into the stand. It is brewed with one of nine warts, and the other
// bottle must come through unchanged.
TEST_F(InventoryTest, ABrewingStandGivesWhatItHasBrewed) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Potion, 1);
  Put(backpack, ItemId::Potion, 1);
  Put(backpack, ItemId::Nether_Wart_Item, 9);
  const auto stand = Open(PanelType::BrewingStandPanel, &BrewingStandOptions::BrewingStand, BlockData());
  Press("BackpackItems", 0, true);  // one bottle to a slot, however long the hold
  // The slot is taken by now, so this press has to leave the second bottle in the backpack.
  Press("BackpackItems", 0);
  EXPECT_EQ(CountOf(backpack, ItemId::Potion), 1);
  Press("Ingredient");
  Press("BackpackItems", 0, true);
  ASSERT_TRUE(stand->Ingredient());
  EXPECT_EQ(stand->Ingredient()->StackCount(), 9);
  // The stand is not in the world, so its ticks are given by hand, from 1 up to and including
  // TickToBrew.
  for (int tick = 1; tick <= BrewingStand::TickToBrew; ++tick) stand->OnTick(tick);
  // The ingredient slot was chosen last, so it takes one tap to choose this slot and another to
  // take the bottle.
  Press("Left");
  EXPECT_TRUE(stand->GetBottle(BrewingStand::Left)) << "the first tap only chooses the slot";
  Press("Left");
  EXPECT_FALSE(stand->GetBottle(BrewingStand::Left));
  // A brewed bottle is known by a DecorId other than 0. Exactly one is expected, as the bottle
  // that stayed in the backpack still has 0.
  EXPECT_EQ(CountIf(backpack, [](const Item& item) { return item.ItemId == ItemId::Potion && item.DecorId != 0; }), 1);
  EXPECT_EQ(stand->Ingredient()->StackCount(), 8);
}

TEST_F(InventoryTest, ASwordIsEnchantedForLapisAndLevels) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Diamond_Sword, 1);
  Put(backpack, ItemId::Lapis_Lazuli, 10);
  const auto table = Open(PanelType::EnchantmentTablePanel, &EnchantmentTableOptions::EnchantmentTable, BlockData());
  // Open builds the table without registering it, so the step that belongs to registering is done
  // here.
  table->OnRegistered();
  Press("BackpackItems", 0);
  Press("Sacrifice");
  Press("BackpackItems", 0, true);
  // Looks the button up anew at each call, so it tells whether the first offer can be pressed at
  // that moment.
  const auto canChoose = [] {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Offer1")
        ->Find<Engine::Button>()
        ->IsInteractable();
  };
  EXPECT_FALSE(canChoose()) << "he has no experience";
  Player().PlayerStats()->SetTotalExperience(3000);
  const int level = Player().PlayerStats()->Level();
  // The slot is already chosen, so this tap takes the lapis back. It is then laid in again, and
  // the offer is judged with the new experience.
  Press("Sacrifice");
  Press("BackpackItems", 0, true);
  ASSERT_TRUE(canChoose());
  Press("Offer1");
  // A tap on a slot that is not chosen only chooses it and moves nothing, so the chosen offer must
  // survive it.
  Press("Target");
  ASSERT_TRUE(table->GetEnchantedItem()) << "the choice lasts until something is moved";
  int used = 0;
  // The subscription is kept in a variable, so that it still stands when the result is taken.
  const auto counting = table->OnSupplyUse.Subscribe([&](const Item& lapis) { used += lapis.StackCount(); });
  Press("Result");
  EXPECT_EQ(used, 1);
  EXPECT_LT(Player().PlayerStats()->Level(), level);
  // One of the ten pieces is paid for the first offer. The nine others must be back in the
  // backpack although nobody took them out.
  EXPECT_EQ(CountOf(backpack, ItemId::Lapis_Lazuli), 9);
  ASSERT_EQ(CountOf(backpack, ItemId::Diamond_Sword), 1);
  EXPECT_EQ(CountIf(backpack, [](const Item& item) { return item.ItemProperties.Enchantment.IsActive(); }), 1);
}

// A half-worn pickaxe is mended with two of five ingots and renamed on the way. The price is tried
// first without experience and then with it.
TEST_F(InventoryTest, AnAnvilMendsAndRenames) {
  Holder& backpack = *Player().Backpack();
  const ItemPtr worn = ItemSet::GetItemClone(ItemId::Iron_Pickaxe, 0);
  // Half of the durability is left and each ingot restores a quarter, so two ingots make it whole.
  worn->SetDurability(worn->ItemProperties.MaxDurability() / 2);
  worn->ItemName = "Faithful";
  worn->ItemProperties.Enchantment.Enchantments = {{.Level = 1, .EnchantmentType = EnchantmentType::Efficiency}};
  backpack.Add(worn, 1, false);
  Put(backpack, ItemId::Iron_Ingot, 5);
  const auto anvil = Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
  anvil->OnRegistered();
  const auto part = [](const char* path) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), path);
  };
  const auto name = part("ItemName")->Find<Engine::InputField>();
  Press("BackpackItems", 0, true);
  EXPECT_EQ(part("TargetDescription")->Find<Engine::Label>()->Text(), "Faithful");
  EXPECT_EQ(name->Text(), "Faithful");
  // The target slot is the chosen one, so this takes the pickaxe back. It is then put in by a tap
  // and not by a hold, which shows the longer description.
  Press("Target");
  Press("BackpackItems", 0);
  EXPECT_NE(part("TargetDescription")->Find<Engine::Label>()->Text(), "Faithful") << "a tap tells all about it";
  Press("Sacrifice");
  Press("BackpackItems", 0, true);
  name->Focus();
  name->SetText("Old Faithful");
  name->EndEdit();
  const auto mark = part("SuccessMark")->Find<Engine::Image>();
  // The mark is drawn paler while the price cannot be paid. The press on the result after it must
  // leave the pickaxe in the anvil.
  EXPECT_LT(mark->Tint().A, 1) << "he cannot pay";
  Press("Result");
  EXPECT_TRUE(anvil->TargetItem());
  Player().PlayerStats()->SetTotalExperience(500);
  const int level = Player().PlayerStats()->Level();
  // The ingots are taken out and laid in again after the experience was given, so that the price
  // is judged once more.
  Press("Sacrifice");
  Press("BackpackItems", 0, true);
  EXPECT_EQ(mark->Tint().A, 1);
  Engine::Ui::PressKey(part("Take")->Find<Engine::Control>());  // the control beside the result also takes it
  Engine::Ui::ReleaseKey();
  ASSERT_FALSE(anvil->TargetItem());
  ASSERT_EQ(CountOf(backpack, ItemId::Iron_Pickaxe), 1);
  for (const ItemPtr item : backpack.Items())
    if (item->ItemId == ItemId::Iron_Pickaxe) {
      EXPECT_EQ(item->ItemName, "Old Faithful");
      EXPECT_EQ(item->ItemProperties.Durability(), item->ItemProperties.MaxDurability());
    }
  EXPECT_LT(Player().PlayerStats()->Level(), level);
  // Closing the screen hands back the ingots that were not used, so they can be counted only after
  // it: 5 less 2 are 3.
  UIManager::Instance().RaiseBackClicked();
  EXPECT_EQ(CountOf(backpack, ItemId::Iron_Ingot), 3) << "each piece mends a quarter";
}

TEST_F(InventoryTest, AnAnvilTellsAllEnchantments) {
  using enum KitloCore::EnchantmentType;
  using enum KitloCore::SystemLanguage;
  using Enchantments = std::vector<EnchantElement>;
  // Two lists of three that share no enchantment, so that joined they make six.
  const Enchantments some = {{4, ProjectileProtection}, {3, Respiration}, {1, AquaAffinity}};
  const Enchantments others = {{3, Thorns}, {3, Unbreaking}, {1, Mending}};
  Enchantments all = some;
  all.insert(all.end(), others.begin(), others.end());
  ILocalizationController& texts = *Play.Services().LocalizationController();
  // Joined, each helmet brings three enchantments. Mended, the first brings all six and the second
  // none, so the result must show six in either case.
  const auto tellsAll = [&](KitloCore::SystemLanguage language, bool isJoined) {
    SCOPED_TRACE(KitloCore::ToString(language) + (isJoined ? ", joined" : ", mended"));
    texts.ChangeLanguage(language);
    Holder& backpack = *Player().Backpack();
    backpack.Clear(false);
    for (const Enchantments& enchantments : {isJoined ? some : all, isJoined ? others : Enchantments()}) {
      const ItemPtr helmet = ItemSet::GetItemClone(ItemId::Diamond_Helmet, 0);
      // Worn down to 10, so that there is something to mend also when the second helmet adds no
      // enchantment.
      helmet->ItemProperties.SetDurability(10);
      helmet->ItemProperties.Enchantment.Enchantments = enchantments;
      backpack.Add(helmet, 1, false);
    }
    Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
    // Both presses go to index 0: once the first helmet is in the anvil, the second one is the
    // first in the list.
    Press("BackpackItems", 0);
    Press("Sacrifice");
    Press("BackpackItems", 0);
    Game.Run();
    for (const char* part : {"TargetDescription", "SacrificeDescription", "ResultDescription"}) {
      const auto label = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), part)->Find<Engine::Label>();
      // The first letter tells the three labels apart, and n enchantments are parted by n - 1
      // commas. The result has 5. Joined, target and sacrifice have 2 each; mended, the target has
      // 5 and the sacrifice 0.
      EXPECT_EQ(std::ranges::count(label->Text(), ','), *part == 'R' ? 5 : isJoined ? 2 : *part == 'T' ? 5 : 0);
      EXPECT_TRUE(label->FitsIn()) << label->Text();
    }
    UIManager::Instance().RaiseBackClicked();
  };
  for (const KitloCore::SystemLanguage language : {German, Thai, Russian, English}) {
    tellsAll(language, true);   // two helmets become one
    tellsAll(language, false);  // one that has them all is mended
  }
}

// Works on the anvil alone, without a screen. A stack of 64 books must give no result, and a
// single book an enchanted one.
TEST_F(InventoryTest, AnEnchantedBookIsCombinedWithOneBookOnly) {
  const ItemPtr book = ItemSet::GetItemClone(ItemId::Enchanted_Book, 0);
  EnchantSet::EnchantItem(*book, EnchantmentType::Power, 2);
  for (const int count : {64, 1}) {
    const auto anvil = std::make_shared<Anvil>(Play.Services(), DimensionType::Upper, Vector3i(8, 6, 8), "");
    ASSERT_EQ(anvil->AddTarget(ItemSet::GetItemClone(ItemId::Book, 0, count), count), count);
    anvil->AddSacrifice(book, 1);
    int cost = 0;
    const ItemPtr result = anvil->GetResult("", cost);
    ASSERT_EQ(bool(result), count == 1);
    // Without a result the expected id is compared with itself, so this line checks something only
    // for the single book.
    EXPECT_EQ(result ? result->ItemId : ItemId::Enchanted_Book, ItemId::Enchanted_Book) << "an anvil takes it again";
  }
}

// Items in these blocks are in no save, so they go back to the player.
TEST_F(InventoryTest, WhatNoSaveKeepsIsHandedBack) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Iron_Sword, 1);
  Put(backpack, ItemId::Golden_Sword, 1);
  Put(backpack, ItemId::Lapis_Lazuli, 30);
  std::mt19937 random(2);
  // The two swords are counted together because either may be in the block. Given what the slots
  // hold, the sums must be 2 swords and 30 pieces of lapis.
  const auto isWhole = [&](int swords, int lapis) {
    return CountOf(backpack, ItemId::Iron_Sword) + CountOf(backpack, ItemId::Golden_Sword) + swords == 2 &&
           CountOf(backpack, ItemId::Lapis_Lazuli) + lapis == 30;
  };
  // Half of the presses go to the first four places of the backpack and a third of those are
  // holds. The slots are always tapped, with -1 for no cell.
  const auto press = [&] {
    const char* parts[] = {"BackpackItems", "BackpackItems", "Target", "Sacrifice"};
    const size_t part = random() % 4;
    Press(parts[part], part < 2 ? int(random() % 4) : -1, part < 2 && random() % 3 == 0);
  };
  // Gives 0 for an empty slot and for an item of the other kind, so one slot can be asked for
  // swords and for lapis in turn.
  const auto count = [](const ItemPtr& item, bool isLapis) {
    return item && (item->ItemId == ItemId::Lapis_Lazuli) == isLapis ? item->StackCount() : 0;
  };

  const auto table = Open(PanelType::EnchantmentTablePanel, &EnchantmentTableOptions::EnchantmentTable, BlockData());
  for (int i = 0; i < 500; ++i) {
    press();
    ASSERT_TRUE(isWhole(count(table->SourceItem(), false), count(table->SupplyItem(), true))) << "after press " << i;
  }
  while (!table->SourceItem()) press();
  // The loop above has pressed until a sword is in the table, so there is something to hand back.
  // The screen must be closed as soon as the hook has been raised, with no frame in between.
  Play.Services().World()->PreSaveHook.Raise();
  EXPECT_TRUE(isWhole(0, 0));
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);

  const auto anvil = Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
  for (int i = 0; i < 500; ++i) {
    press();
    const ItemPtr &a = anvil->TargetItem(), &b = anvil->SacrificeItem();
    // In the anvil both kinds may lie in either slot, so each slot is counted for both.
    ASSERT_TRUE(isWhole(count(a, false) + count(b, false), count(a, true) + count(b, true))) << "after press " << i;
  }
  while (!anvil->TargetItem()) press();
  anvil->Dispose();
  EXPECT_TRUE(isWhole(0, 0));
  // The anvil is gone but no frame has run, so its screen can still be pressed. Nothing may come
  // out of it a second time.
  press();
  EXPECT_TRUE(isWhole(0, 0));
  Game.Run(3);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
}

TEST_F(InventoryTest, ABeaconThatRefusesCostsNothing) {
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Emerald, 2);
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 2);
  Play.Set(place, ItemId::Beacon);
  Play.Tick(2);
  // The options are filled in by hand and not by a tap on the beacon, since the screen has to
  // believe in a level that the beacon does not have.
  BeaconPanelOptions options;
  options.Player = &Player();
  options.BeaconInfo = std::make_shared<BeaconInfo>();  // outdated data: the beacon has lost its pyramid
  options.BeaconInfo->WorldPos = {place, Play.Services().World()->CurrentDimension()};
  options.BeaconInfo->Level = 1;
  UIManager::Instance().Show(PanelType::BeaconPanel, std::move(options));
  Press("BackpackItems", 0);
  // A second press must not put in a second emerald: one of the two stays in the backpack.
  Press("BackpackItems", 0);
  EXPECT_EQ(CountOf(backpack, ItemId::Emerald), 1);
  Press("Primary2");
  Press("Enable");
  // A refused request leaves the screen open, and the emerald is handed back when it is closed.
  EXPECT_EQ(Shown(), PanelType::BeaconPanel);
  UIManager::Instance().RaiseBackClicked();
  EXPECT_EQ(CountOf(backpack, ItemId::Emerald), 2);
}

TEST_F(InventoryTest, ABeaconNamesThePowersThatItGives) {
  // Four blocks up, so that the lowest of the four layers comes to lie at the height of the start.
  const Vector3i place = TestPlay::START + Vector3i(0, 4, 3);
  // Layer n lies n blocks below the beacon and reaches n blocks to each side, so the layers are 3,
  // 5, 7 and 9 blocks wide.
  for (int layer = 1; layer <= 4; ++layer)
    Play.Fill(place - Vector3i(layer, layer, layer), place + Vector3i(layer, -layer, layer),
              BlockData(ItemId::Block_of_Iron, 0));
  Play.Set(place, ItemId::Beacon);
  Play.Stand(place + Vector3i(0, 0, -2));
  // Gives the beacon time to find its pyramid before the first case opens the screen.
  Play.Tick(100);
  struct Case {
    std::vector<const char*> Presses;
    const char* Second;
    BeaconStatusEffectType Given;  // the same as the first: its second level
  };
  // Secondary2 means the second level of the first power. In the third case it replaces
  // Secondary1, because the last press counts. In the fourth the first power is changed
  // afterwards, and the second one has to follow it from Haste to Leaping.
  for (const Case& c :
       {Case{{"Primary1"}, "Potion of Swiftness 2", BeaconStatusEffectType::Speed},
        Case{{"Primary1", "Secondary1"}, "Potion of Regeneration", BeaconStatusEffectType::Regeneration},
        Case{{"Primary2", "Secondary1", "Secondary2"}, "Haste 2", BeaconStatusEffectType::Haste},
        Case{{"Primary2", "Secondary2", "Primary4"}, "Potion of Leaping 2", BeaconStatusEffectType::JumpBoost}}) {
    SCOPED_TRACE(c.Second);
    Put(*Player().Backpack(), ItemId::Emerald, 1);
    Play.Tap(place);
    ASSERT_EQ(Shown(), PanelType::BeaconPanel);
    for (const char* part : c.Presses) Press(part);
    const Engine::ObjectRef root = UIManager::Instance().ActivePanel()->Root();
    EXPECT_EQ(Engine::FindPart(root, "SecondaryName")->Find<Engine::Label>()->Text(), c.Second);
    Press("BackpackItems", 0);
    Press("Enable");
    Play.Tick(2);
    EXPECT_EQ(Play.Services().BeaconManager()->GetBeaconInfo({place, DimensionType::Upper})->SecondaryEffect, c.Given);
    // Switches the beacon off, so that the next case cannot pass on the power that this one has
    // set.
    Play.Services().BeaconManager()->DisableBeacon({place, DimensionType::Upper});
    Play.Tick(2);
  }
}

TEST_F(InventoryTest, ABeaconSaysWhatItLacksUntilItsPyramidStands) {
  const Vector3i place = TestPlay::START + Vector3i(0, 1, 3);
  // Besides telling whether the button can be pressed, it checks at each call that the message
  // about what is missing shows exactly when it cannot.
  const auto canShine = [] {
    const Engine::ObjectRef& screen = UIManager::Instance().ActivePanel()->Root();
    const bool isOn = Engine::FindPart(screen, "Enable")->Find<Engine::Button>()->IsInteractable();
    EXPECT_EQ(Engine::FindPart(screen, "Missing")->IsActive(), !isOn);
    return isOn;
  };
  Play.Set(place, ItemId::Beacon);
  Play.Tick(2);
  Play.Tap(place);
  ASSERT_EQ(Shown(), PanelType::BeaconPanel);
  EXPECT_FALSE(canShine());
  // The screen stays open while the layer below is laid in iron and then replaced by stone, so the
  // button has to come on and go off again.
  for (const ItemId metal : {ItemId::Block_of_Iron, ItemId::Stone}) {
    Play.Fill(place - Vector3i(1, 1, 1), place + Vector3i(1, -1, 1), BlockData(metal, 0));
    Play.Tick(100);
    EXPECT_EQ(canShine(), metal == ItemId::Block_of_Iron) << "while it is open";
  }
}

TEST_F(InventoryTest, ABeaconThatIsBrokenClosesItsScreen) {
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 2);
  Play.Set(place, ItemId::Beacon);
  Play.Tick(2);
  Put(*Player().Backpack(), ItemId::Emerald, 1);
  Play.Tap(place);
  ASSERT_EQ(Shown(), PanelType::BeaconPanel);
  // The emerald is now in the beacon and not in the backpack, so breaking the block is what has to
  // bring it back.
  Press("BackpackItems", 0);
  EXPECT_EQ(CountOf(*Player().Backpack(), ItemId::Emerald), 0);
  Play.Set(place, ItemId::Air);
  Play.Tick();
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
  EXPECT_EQ(CountOf(*Player().Backpack(), ItemId::Emerald), 1);
}

TEST_F(InventoryTest, NoScreenLeadsBackToABrokenBeacon) {
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 2);
  for (const bool isBroken : {false, true}) {
    Play.Set(place, ItemId::Beacon);
    Play.Tick(2);
    Play.Tap(place);
    ASSERT_EQ(Shown(), PanelType::BeaconPanel);
    InventoryPanelOptions options;
    options.Player = &Player();
    // The inventory opens over the beacon's screen, and the beacon is broken while its screen is
    // out of sight.
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    if (isBroken) Play.Set(place, ItemId::Air);
    Play.Tick(2);
    UIManager::Instance().RaiseBackClicked();
    // Going back leads to the beacon if it still stands, and past it to the game if it does not.
    EXPECT_EQ(Shown(), isBroken ? PanelType::PlayerHUDPanel : PanelType::BeaconPanel);
    UIManager::Instance().RaiseBackClicked();
  }
}

// A guest whose host has gone has lost the world, not what was in a chest.
TEST_F(InventoryTest, ABlockIsSaidToBeGoneUnlessItsWholeWorldIsLeft) {
  // A message that was never needed may have no panel yet, which counts as not told.
  const auto isTold = [](PanelType message) {
    const Panel* panel = UIManager::Instance().GetPanel(message);
    return panel && panel->IsOpen();
  };
  for (const bool isLeaving : {false, true}) {
    const auto loseWhileOpen = [&](ITileEntity& block, PanelType message) {
      // Leaving comes before the block is disposed of, because only then does the block vanish
      // together with its world.
      if (isLeaving) Play.Services().LoadMenu();
      block.Dispose();
      Game.Run(2);
      EXPECT_EQ(isTold(message), !isLeaving) << KitloCore::ToString(message);
      UIManager::Instance().ReturnToMainPanel();
      // The message has to be gone before the next call, which would otherwise take it for its
      // own.
      Game.RunUntil([&] { return !isTold(message); });
      Play.GoBackIn();
    };
    // The temporary pointer lives until the end of the whole statement, so the block exists for as
    // long as the call runs.
    loseWhileOpen(*Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North),
                  PanelType::PopUpNotificationPanel);
    loseWhileOpen(*OpenSign(), PanelType::DialogPanel);
  }
}

TEST_F(InventoryTest, ASignTakesFourLinesUntilItIsGone) {
  const auto type = [](const char* text) { Engine::Input::TextTarget()->OnText(text); };
  const auto sign = OpenSign();
  type(" a\nb\nc\nd\ne\xF0\x9F\x90\x94 ");
  Press("Ok");
  // Spaces at the ends are cut off, the four-byte character is dropped, and so is the fourth line
  // break, which makes d and e one line.
  EXPECT_EQ(sign->Text(), "a\nb\nc\nde");
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);

  // Four ways to leave without pressing Ok. Each of them must keep what was written.
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"Escape", [&] { Type(Engine::Key::Escape); }},
      {"the arrow", [] { Press("Back"); }},
      {"walking away", [&] { Play.Stand(TestPlay::START + Vector3i(9, 0, 0)), Play.Tick(); }},
      {"another screen", [] { UIManager::Instance().Show(PanelType::GameMenuPanel); }}};
  for (const auto& [way, leave] : ways) {
    const auto left = OpenSign();
    type("Home");
    leave();
    EXPECT_NE(Shown(), PanelType::SignPanel) << way;
    EXPECT_EQ(left->Text(), "Home") << way;
    UIManager::Instance().ReturnToMainPanel();
  }
  const auto begun = OpenSign();
  type("Ho");
  // Saving writes the text into the sign without ending the input: what is typed after it still
  // belongs to the same sign.
  Play.Save();
  EXPECT_EQ(begun->Text(), "Ho") << "the window may be closed while one writes";
  type("me");
  UIManager::Instance().RaiseBackClicked();
  EXPECT_EQ(begun->Text(), "Home");

  const auto other = OpenSign();
  type("lost");
  // A sign that is gone takes no text any more, so Ok must leave it empty. The message about it
  // comes in the frames that follow.
  other->Dispose();
  Press("Ok");
  EXPECT_EQ(other->Text(), "");
  Game.Run(3);
  EXPECT_EQ(Shown(), PanelType::DialogPanel);
}

TEST_F(InventoryTest, QuickTypistsWriteSignsAndNames) {
  for (const QuickTyping& typist : QUICK_TYPISTS) {
    SCOPED_TRACE(testing::Message() << typist.FramesApart << " frames apart, " << typist.KeysDown << " keys down");
    const auto sign = OpenSign();
    Game.Run();
    // The text ends with the escape character, so the same quick hand writes and closes. Not a
    // letter may be lost to the key that follows.
    typist.Write(Game, "tree house\nwe\x1b");
    EXPECT_EQ(sign->Text(), "tree house\nwe");
    EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);

    const auto anvil = Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
    anvil->AddTarget(ItemSet::GetItemClone(ItemId::Iron_Pickaxe, 0), 1);
    Game.Run();
    const auto field = UIManager::Instance().ActivePanel()->Root()->Find<Engine::InputField>(true);
    field->Focus();
    // The name contains an e, whose key also closes this screen. While the field is being written
    // in, it must only write, and the line break must end the name and not the screen.
    typist.Write(Game, "old pickaxe\n");
    EXPECT_EQ(Shown(), PanelType::AnvilPanel);
    EXPECT_EQ(field->Text(), "old pickaxe");
    Type(Engine::Key::E);
    EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel) << "pressed anew the key closes the screen";
  }
}

// E, the key of the backpack, closes other screens.
TEST_F(InventoryTest, WithoutACursorASignIsWrittenOnAndANameIsNot) {
  const auto sign = OpenSign();
  // Declared outside the loop and without a type of its own, so that it keeps the anvil alive
  // until the test is over.
  std::shared_ptr<void> anvil;
  for (const bool isSign : {true, false}) {
    if (!isSign) anvil = Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
    Game.Run();
    const auto field = UIManager::Instance().ActivePanel()->Root()->Find<Engine::InputField>(true);
    field->Focus();
    Engine::Input::TextTarget()->OnText("Hom");
    field->EndEdit();  // as by a click beside it
    Game.Run();
    // Key and letter are raised together before a single frame, as a keyboard sends them; Type
    // would send the key alone.
    Game.App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::KeyDown, .Code = uint16_t(Engine::Key::E)});
    Game.App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::Text, .Text = "e"});
    Game.Run();
    EXPECT_EQ(Shown(), isSign ? PanelType::SignPanel : PanelType::PlayerHUDPanel);
    // For the anvil the screen has closed, so the field is not read and the comparison passes by
    // itself.
    EXPECT_EQ(isSign ? field->Text() : "Home", "Home");
    // Without the release the key would still be down when the second round begins.
    Game.App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::KeyUp, .Code = uint16_t(Engine::Key::E)});
  }
}

TEST_F(InventoryTest, KeysTurnPagesAndChooseQuickSlots) {
  InventoryPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  const auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
  Game.Run();
  Type(Engine::Key::Digit3);
  // Slots are counted from 0, so the key 3 chooses slot 2.
  EXPECT_EQ(Player().Hotbar()->SelectedSlot(), 2);
  Type(Engine::Key::PageDown);
  EXPECT_TRUE(inventory.IsTabSelected(InventoryTab::Armor));

  UIManager::Instance().Show(PanelType::WikiPanel);
  Game.Run();
  const auto category =
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Category")->Find<Engine::Label>();
  const std::string first = category->Text();
  Type(Engine::Key::PageDown);
  EXPECT_NE(category->Text(), first);
  Type(Engine::Key::PageUp);
  EXPECT_EQ(category->Text(), first);
  // With the field in focus, keys might be taken for text. Turning pages has to work all the same.
  UIManager::Instance().ActivePanel()->Root()->Find<Engine::InputField>(true)->Focus();
  Type(Engine::Key::PageDown);
  EXPECT_NE(category->Text(), first) << "while typing";
}

TEST_F(InventoryTest, TheFirstPictureOfTheCatalogueIsWhole) {
  Play.Services().GameSettings()->SetCreativeInventoryInSurvival(true);  // makes the catalogue
  Play.Services().GameData()->WorldData.GameType = GameType::Creative;
  // The page is opened twice, since the first time is when it has to be built.
  for (const char* time : {"first", "second"}) {
    InventoryPanelOptions options;
    options.Player = &Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    const Panel& inventory = *UIManager::Instance().ActivePanel();
    Game.Run();
    const auto grid = Engine::FindPart(inventory.Root(), "CreativePage/Items")->Find<Engine::RecyclingGrid>();
    // A single frame has run and nothing was scrolled, yet the last cell must exist already.
    EXPECT_TRUE(grid->CellAt(grid->Count() - 1)) << time;
    UIManager::Instance().RaiseBackClicked();
  }
}

// So one gets an empty hand, which taming a horse needs.
TEST_F(InventoryTest, AnEmptyPlaceOfTheBackpackEmptiesTheHand) {
  using Kind = Engine::RawEvent::Kind;
  Put(*Player().Backpack(), ItemId::Stone, 1);
  Type(Engine::Key::E);
  const Engine::ObjectRef page = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "BackpackPage");
  const auto cells = page->Find<Engine::RecyclingGrid>(true);
  // Mouse and finger are tried one after the other with the same two cells. Within a pair cell 0
  // comes first and takes the stone into the hand, so that the empty cell 20 has something to put
  // away.
  const std::pair<Kind, Kind> devices[] = {{Kind::PointerDown, Kind::PointerUp}, {Kind::TouchDown, Kind::TouchUp}};
  for (const auto& [down, up] : devices)
    for (const int cell : {0, 20}) {
      const Engine::Vec2 place = Engine::RectNode::Of(*cells->CellAt(cell)).PixelRect().Center();
      for (const Kind what : {down, up}) {
        Game.App().Window()->Received.Raise({.What = what, .Id = 1, .Position = place});
        Game.Run();
      }
      EXPECT_EQ(Player().ItemInHand() != nullptr, cell == 0);
    }
  // Emptying the hand may only change what is chosen; the stone itself stays in the backpack.
  EXPECT_EQ(CountOf(*Player().Backpack(), ItemId::Stone), 1);
}

// Keys type into the search for a recipe, unless a crafting table has opened its page: then E closes it.
TEST_F(InventoryTest, ARecipeCanBeTypedAtOnce) {
  Type(Engine::Key::E);
  auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
  inventory.PressTab("Craft");
  // The search has the focus since the tab was pressed, so E goes there and the screen stays open.
  Type(Engine::Key::E);
  EXPECT_EQ(Shown(), PanelType::InventoryPanel);
  UIManager::Instance().ReturnToMainPanel();

  InventoryPanelOptions options;
  options.Player = &Player();
  options.OpenForCraftTableForce = true;
  const auto table =
      std::make_shared<CraftingTable>(Play.Services().World()->CurrentDimension(), Player().CurrentPosWorld());
  options.CraftingTable = table;
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  // The reference is from the first opening. It still holds because the manager shows the same
  // panel again.
  EXPECT_TRUE(inventory.IsTabSelected(InventoryTab::Craft));
  Type(Engine::Key::E);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
}

TEST_F(InventoryTest, EscapeClosesASearchThatNobodyHasClicked) {
  Play.Services().GameSettings()->SetCreativeInventoryInSurvival(true);
  for (const char* tab : {"Craft", "Search"})
    for (const bool isClicked : {false, true}) {
      Type(Engine::Key::E);
      auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
      inventory.PressTab(tab);
      Game.Run();
      // Pressing the tab alone gives the search the focus. Both rounds begin from this and differ
      // only in the click.
      ASSERT_TRUE(Engine::Input::TextTarget()) << tab;
      Engine::Input::TextTarget()->OnText("wo");
      const Engine::ObjectRef search = Engine::FindPart(inventory.Root(), std::string(tab) + "Page/Search");
      const Engine::Vec2 place = Engine::RectNode::Of(*search).PixelRect().Center();
      if (isClicked)
        for (const auto kind : {Engine::RawEvent::Kind::PointerDown, Engine::RawEvent::Kind::PointerUp})
          Game.App().Window()->Received.Raise({.What = kind, .Position = place});
      Game.Run();
      Type(Engine::Key::Escape);
      // After a click the first Escape only leaves the search, and a second one closes the screen.
      // Without a click the first one closes it at once.
      EXPECT_EQ(Shown(), isClicked ? PanelType::InventoryPanel : PanelType::PlayerHUDPanel) << tab;
      if (isClicked) Type(Engine::Key::Escape);
      EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel) << tab;
    }
}

// A slow click is no hold here, and the right button, which moves stacks elsewhere, throws nothing away.
TEST_F(InventoryTest, OnlyAHoldThrowsOutOfAQuickSlot) {
  using Kind = Engine::RawEvent::Kind;
  // Left is the count that remains in the backpack. Chosen is the quick slot afterwards: 3 means
  // that it was not changed, 0 that the press chose the slot.
  struct Case {
    const char* What;
    int Count, Button, Frames, Left, Chosen;  // Frames: how long it is held, 1/20 s each
  };
  // Held for 24 frames, or 1.2 s, it is still a click. At 31 frames 16 of 33 have been thrown and
  // 17 are left, and at 40 frames, or 2 s, the whole stack is gone. A tool goes by the same times.
  const Case cases[] = {{"a click", 20, 0, 1, 20, 0},
                        {"a slow click", 20, 0, 24, 20, 0},
                        {"a right click", 20, 2, 1, 20, 3},
                        {"a short hold", 33, 0, 31, 17, 3},
                        {"a hold", 20, 0, 40, 0, 3},
                        {"a right click on a tool", 1, 2, 1, 1, 3},
                        {"a slow click on a tool", 1, 0, 24, 1, 0},
                        {"a hold on a tool", 1, 0, 40, 0, 3}};
  Holder& backpack = *Player().Backpack();
  Type(Engine::Key::E);
  const Engine::ObjectRef slot =
      Engine::FindPart(UIManager::Instance().GetPanel(PanelType::HotbarPanel)->Root(), "Slot1");
  const Engine::Vec2 place = Engine::RectNode::Of(*slot).PixelRect().Center();
  for (const Case& c : cases) {
    backpack.Clear(false);
    Put(backpack, ItemId::Stone, c.Count);
    // Chooses another slot than the one pressed, so that a click can be told from a press that
    // chooses nothing.
    Player().Hotbar()->Select(3);
    Game.Run();
    for (const Kind kind : {Kind::PointerDown, Kind::PointerUp}) {
      Game.App().Window()->Received.Raise({.What = kind, .Code = uint16_t(c.Button), .Position = place});
      Game.Run(c.Frames);
    }
    EXPECT_EQ(CountOf(backpack, ItemId::Stone), c.Left) << c.What;
    EXPECT_EQ(Player().Hotbar()->SelectedSlot(), c.Chosen) << c.What;
  }
}

// The large recipes are made at a crafting table alone, and beginners look for them in the backpack.
TEST_F(InventoryTest, ASearchInTheBackpackNamesTheCraftingTable) {
  const auto table =
      std::make_shared<CraftingTable>(Play.Services().World()->CurrentDimension(), Player().CurrentPosWorld());
  ILocalizationController& texts = *Play.Services().LocalizationController();
  // The backpack comes again after the table, so a state left over from the table would be
  // noticed.
  for (const bool isAtTable : {false, true, false}) {
    InventoryPanelOptions options;
    options.Player = &Player();
    options.OpenForCraftTableForce = isAtTable;
    options.CraftingTable = table;
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
    inventory.PressTab("Craft");
    // Gives an empty text while the label is hidden, so one comparison covers both whether
    // something is said and what.
    const auto search = [&](const char* word) {
      inventory.CraftPanel().SearchForRecipie(word);
      const Engine::ObjectRef label = Engine::FindPart(inventory.Root(), "CraftPage/NotFound");
      return label->IsActive() ? label->Find<Engine::Label>()->ShownText() : "";
    };
    // At the table the pickaxes are found and nothing is said. In the backpack the hint names the
    // table.
    EXPECT_EQ(search("pickaxe"), isAtTable ? "" : texts.GetDescription(UIElement::TableMakesMore));
    // This word matches no recipe. Only at the table is that said plainly; in the backpack the
    // table is still named.
    EXPECT_EQ(search("qqq"),
              texts.GetDescription(isAtTable ? UIElement::BlueprintNotFound : UIElement::TableMakesMore));
    UIManager::Instance().ReturnToMainPanel();
  }
}

TEST_F(InventoryTest, EveryDeviceMovesOneOrAll) {
  using Kind = Engine::RawEvent::Kind;
  Holder& backpack = *Player().Backpack();
  Put(backpack, ItemId::Stone, 20);
  const auto chest = Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North);
  Game.Run(2);
  const Engine::ObjectRef cell = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "BackpackItems")
                                     ->Find<Engine::RecyclingGrid>()
                                     ->CellAt(0);
  const Engine::Vec2 place = Engine::RectNode::Of(*cell).PixelRect().Center();
  const auto send = [&](Kind what, int code) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(code), .Id = 1, .Position = place});
  };
  struct Case {
    const char* Device;
    Kind Down, Up;
    int One, All, Frames;  // codes of the keys for one and for the whole stack; frames that they are held
  };
  // The finger moves all by holding for 30 frames and the mouse by its right button. The keyboard
  // uses the same key for both with Shift added, and the pad has a button for each.
  const Case cases[] = {{"a finger", Kind::TouchDown, Kind::TouchUp, 0, 0, 30},
                        {"the mouse", Kind::PointerDown, Kind::PointerUp, 0, 2, 1},
                        {"keys", Kind::KeyDown, Kind::KeyUp, int(Engine::Key::Return), int(Engine::Key::Return), 1},
                        {"a pad", Kind::PadDown, Kind::PadUp, int(Engine::PadButton::A), int(Engine::PadButton::X), 1}};
  send(Kind::PadConnected, 0);
  for (const Case& c : cases) {
    // The mouse must first be over the cell. Keys and pad have no position, so for them the
    // control is marked.
    if (c.Down == Kind::PointerDown) send(Kind::PointerMove, 0);
    if (c.Down == Kind::KeyDown || c.Down == Kind::PadDown)
      UIManager::Instance().MarkControl(cell->Find<Engine::Control>());
    const auto press = [&](int code, int frames) {
      send(c.Down, code);
      Game.Run(frames);
      send(c.Up, code);
      Game.Run(2);
    };
    press(c.One, 1);
    EXPECT_EQ(CountOf(*chest, ItemId::Stone), 1) << c.Device;
    if (c.Down == Kind::KeyDown) send(Kind::KeyDown, int(Engine::Key::LeftShift));
    // One piece has been moved already, so this moves the other 19.
    press(c.All, c.Frames);
    if (c.Down == Kind::KeyDown) send(Kind::KeyUp, int(Engine::Key::LeftShift));
    EXPECT_EQ(CountOf(*chest, ItemId::Stone), 20) << c.Device;
    // All 20 stones are in the chest now. It is emptied and the backpack filled again, so that the
    // next device finds them in the same cell.
    chest->Clear(false);
    Put(backpack, ItemId::Stone, 20);
    Game.Run(2);
  }
}

TEST_F(InventoryTest, TheWholeCatalogueCanBeReached) {
  Play.Services().GameSettings()->SetCreativeInventoryInSurvival(true);
  InventoryPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
  // Holds addresses and not ids, so variants that share an id are told apart and each must have a
  // cell of its own.
  std::set<const Item*> seen;  // in cells that one can scroll to
  const auto scroll = [&](std::string_view list) {
    const auto grid = Engine::FindPart(inventory.Root(), list)->Find<Engine::RecyclingGrid>();
    for (int index = 0; index < grid->Count(); ++index) {
      // A cell is asked for only after scrolling to it, since the grid need not have one for what
      // is out of view.
      grid->ScrollTo(index, 0);
      const Engine::ObjectRef cell = grid->CellAt(index);
      ASSERT_TRUE(cell) << list << " " << index;
      seen.insert(cell->Find<BaseItemViewer>()->Item().get());
    }
  };
  const auto& all = Player().CreativeBackpack()->GetAllItemsByNames();
  for (const char* tab : {"Blocks", "Decor", "Equipment", "Food", "Mechanisms", "Others"}) {
    inventory.PressTab(tab);
    // The items in folded groups have no cells, so they would count as missing.
    inventory.CreativePage().UnfoldAll();
    scroll("CreativePage/Items");
  }
  for (const auto& [name, item] : all) EXPECT_TRUE(seen.contains(item)) << name.Plain << " is on no page";
  // Starts anew, so that the search page has to show everything by itself.
  seen.clear();
  inventory.PressTab("Search");
  scroll("SearchPage/Items");
  for (const auto& [name, item] : all) EXPECT_TRUE(seen.contains(item)) << name.Plain << " is not found";
}

TEST_F(InventoryTest, TabPassesTheBackpackAsAWhole) {
  const auto anvil = Open(PanelType::AnvilPanel, &AnvilOptions::Anvil);
  Game.Run();
  const auto name =
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "ItemName")->Find<Engine::InputField>();
  name->Focus();
  // The limit ends the loop if the focus never comes back; the count is then 40 and the test
  // fails.
  int steps = 0;
  do {
    Type(Engine::Key::Tab);
  } while (++steps < 40 && !name->HasFocus());
  EXPECT_EQ(steps, 6);  // the way back, the backpack, two slots, the result, and round again
}

// --- Double presses

constexpr int PAUSE = 10;  // frames after which a press begins anew

TEST_F(InventoryTest, ADoublePressTakesNoNeighbourAlong) {
  const auto chest = Open(PanelType::ChestPanel, &ChestPanelOptions::Chest, KitloCore::Direction::North);
  Game.Run(2);
  const Engine::ObjectRef cell =
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Items")->Find<Engine::RecyclingGrid>()->CellAt(0);
  WithEachHand(Game, [&](Hand& hand) {
    for (const int count : {1, 20}) {
      // A finger held down on a stack is left out; single items are still tried with it.
      if (count > 1 && dynamic_cast<Finger*>(&hand)) continue;  // who holds a stack sees which one it is
      chest->Clear(false);
      // Three kinds lie side by side. As soon as the stone is gone the torch moves into cell 0,
      // right under the second press.
      for (const ItemId id : {ItemId::Stone, ItemId::Torch, ItemId::Apple}) Put(*chest, id, count);
      Game.Run(PAUSE);
      const auto press = [&] { count > 1 ? hand.HoldDown(cell) : hand.Press(cell); };
      press();
      press();
      EXPECT_EQ(CountOf(*chest, ItemId::Stone), 0);
      EXPECT_EQ(CountOf(*chest, ItemId::Torch), count);
      // A third press in a row does count, so only the second one is held back.
      press();
      EXPECT_EQ(CountOf(*chest, ItemId::Torch), 0) << "he empties the chest";
    }
  });
}

TEST_F(InventoryTest, DoublePressesEnchantWhatWasMeant) {
  Holder& backpack = *Player().Backpack();
  Player().PlayerStats()->SetTotalExperience(3000);
  const auto part = [](const char* path) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), path);
  };
  // No enchantment is ever taken out here, so the experience given once is enough for all hands.
  WithEachHand(Game, [&](Hand& hand) {
    backpack.Clear(false);
    for (const ItemId id : {ItemId::Diamond_Sword, ItemId::Iron_Sword}) Put(backpack, id, 1);
    Put(backpack, ItemId::Lapis_Lazuli, 10);
    const auto table = Open(PanelType::EnchantmentTablePanel, &EnchantmentTableOptions::EnchantmentTable, BlockData());
    table->OnRegistered();
    Game.Run(PAUSE);
    const Engine::ObjectRef cell = part("BackpackItems")->Find<Engine::RecyclingGrid>()->CellAt(0);
    const auto pressTwice = [&](const Engine::ObjectRef& control) {
      hand.Press(control);
      hand.Press(control);
      Game.Run(PAUSE);
    };
    // The first press sends the diamond sword, and the iron sword moves up into its cell. The
    // second press must not exchange them.
    pressTwice(cell);
    ASSERT_TRUE(table->SourceItem());
    EXPECT_EQ(table->SourceItem()->ItemId, ItemId::Diamond_Sword);
    hand.Press(part("Sacrifice"));
    Game.Run(PAUSE);
    // Here the stack stays in its cell after the first press, so both presses mean the same thing
    // and both count.
    pressTwice(cell);
    EXPECT_EQ(table->SupplyItem()->StackCount(), 2) << "one piece more";
    // The button chooses and takes back in turn. Two quick presses must not cancel each other,
    // while a single one after the pause does take the choice back.
    pressTwice(part("Offer1"));
    EXPECT_TRUE(table->GetEnchantedItem()) << "the choice stays";
    hand.Press(part("Offer1"));
    EXPECT_FALSE(table->GetEnchantedItem()) << "one press takes it back";
    UIManager::Instance().ReturnToMainPanel();
  });
}

TEST_F(InventoryTest, QuickPressesMakeAsManyAsTheyAre) {
  Holder& backpack = *Player().Backpack();
  const std::string planks =
      GetDescription(*ItemSet::GetItem(ItemId::Wooden_Planks, 0), *Play.Services().LocalizationController());
  WithEachHand(Game, [&](Hand& hand) {
    for (const int count : {1, 10}) {
      backpack.Clear(false);
      Put(backpack, ItemId::Wood, count);
      ASSERT_TRUE(OpenRecipes().SelectItem(ItemId::Wooden_Planks, 0));
      // The search field would keep the keys to itself, so the input is ended before a hand
      // presses the button.
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "CraftPage/Search")
          ->Find<Engine::InputField>()
          ->EndEdit();
      Game.Run(PAUSE);
      const Engine::ObjectRef make = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "CraftPage/Craft");
      // At least two presses are made. With one piece of wood the second is in vain, and the
      // notice must still name the planks. With ten pieces each press counts, which makes 40
      // planks.
      for (int press = 0; press < std::max(count, 2); ++press) hand.Press(make);
      EXPECT_EQ(CountOf(backpack, ItemId::Wooden_Planks), count * 4);
      const auto* alert = dynamic_cast<const AlertPanel*>(UIManager::Instance().GetPanel(PanelType::AlertPanel));
      EXPECT_TRUE(alert && alert->Says(planks));
      UIManager::Instance().ReturnToMainPanel();
    }
  });
}

TEST_F(InventoryTest, ADoublePressOpensAGroupOfTheCatalogueAndLetsOneSearch) {
  Play.Services().GameSettings()->SetCreativeInventoryInSurvival(true);
  WithEachHand(Game, [&](Hand& hand) {
    InventoryPanelOptions options;
    options.Player = &Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel());
    inventory.PressTab("Equipment");
    Game.Run(PAUSE);
    const auto pressTwice = [&](const Engine::ObjectRef& control) {
      hand.Press(control);
      hand.Press(control);
      Game.Run(PAUSE);
    };
    const auto group = Engine::FindPart(inventory.Root(), "CreativePage")->Find<CreativeItemViewerContainer>(true);
    ASSERT_TRUE(group && group->IsFolded());
    // The first press unfolds the group and the second, coming at once, must not fold it again.
    // After the pause a single press does.
    pressTwice(Engine::ObjectRef(&group->Object()));
    EXPECT_FALSE(group->IsFolded());
    hand.Press(Engine::ObjectRef(&group->Object()));
    EXPECT_TRUE(group->IsFolded());

    // The tabs are tried with the mouse only. After a double press the search has to be ready to
    // be written in, as after a single one.
    if (dynamic_cast<Mouse*>(&hand))
      for (const char* tab : {"Craft", "Search"}) {
        pressTwice(Engine::FindPart(inventory.Root(), std::string("Tabs/") + tab));
        EXPECT_TRUE(Engine::Input::TextTarget()) << tab;
      }
    UIManager::Instance().ReturnToMainPanel();
  });
}

TEST_F(InventoryTest, TheHintAboutFurnitureGivesWayToAGroupThatUnfolds) {
  Play.Services().GameSettings()->SetCreativeInventoryInSurvival(true);  // makes the catalogue
  Play.Services().GameData()->WorldData.GameType = GameType::Creative;
  InventoryPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  Game.Run(3);
  const Engine::ObjectRef root = UIManager::Instance().ActivePanel()->Root();
  const Engine::ObjectRef hint = Engine::FindPart(root, "SharedFurnitureOverlay");
  ASSERT_TRUE(hint->IsActiveInTree());
  // Presses the button of the first group directly and runs no frame after it, so the hint has to
  // give way in the press itself.
  Engine::FindPart(root, "CreativePage")
      ->Find<CreativeItemViewerContainer>(true)
      ->Object()
      .Find<Engine::Button>()
      ->Press();
  EXPECT_FALSE(hint->IsActiveInTree());
}

}  // namespace
}  // namespace Qel::Quarvo
