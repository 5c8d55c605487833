// A round through all screens in which things are moved, made and traded, with each device. The blocks stand in the
// world and are opened as a player opens them.
#include <gtest/gtest.h>

#include "engine/ui/InputField.h"
#include "engine/ui/RecyclingGrid.h"
#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/quests/QuestSet.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IBeaconManager.h"
#include "tests/support/game/TestPlay.h"
#include "tests/ui/Hands.h"
#include "ui/items/BaseItemViewer.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {
namespace {

// Plays a round of eleven stops with four kinds of Hand; a stop opens a screen, works it through
// the hand and then checks the state of the game rather than pictures. The stops share one world,
// player and backpack through Play, so a stop that needs goods resets the backpack first, and one
// that puts something at BLOCK takes it away at the end. GoRound runs the stops in a fixed order,
// and each has to end with the HUD active, because the next one starts from there. Two tests at
// the end look at the message banner instead.
class BelongingsTest : public testing::Test {
 protected:
  static constexpr Vector3i BLOCK = TestPlay::START + Vector3i(0, 0, 2);

  BelongingsTest() { Play.EndTasks(); }

  static Panel& Active() { return *UIManager::Instance().ActivePanel(); }
  // Searches the panel that is active at the moment of the call. Names such as "Result" or
  // "BackpackItems" occur on several screens, so a part must be fetched after its screen has
  // opened.
  static Engine::ObjectRef Part(std::string_view name) { return Engine::FindPart(Active().Root(), name); }
  // The cell of a list that shows such an item.
  Engine::ObjectRef Cell(std::string_view list, ItemId id) {
    const auto grid = Part(list)->Find<Engine::RecyclingGrid>();
    // An index may have no cell object or a cell without an item, such as an empty slot; both are
    // passed over.
    for (int i = 0; i < grid->Count(); ++i) {
      const Engine::ObjectRef cell = grid->CellAt(i);
      const auto viewer = cell ? cell->Find<BaseItemViewer>() : nullptr;
      if (viewer && viewer->Item() && viewer->Item()->ItemId == id) return cell;
    }
    // Throwing keeps an empty reference from reaching the hand, and the message tells which item
    // was missing in which list.
    throw std::runtime_error(ToString(id) + " is not in " + std::string(list));
  }
  // Opens nothing itself: it gives the game three frames to change screens and then checks which
  // one is active. The assertion leaves only this method, so the calling stop runs on until
  // GoRound sees the failure.
  void Show(PanelType screen) {
    Play.Game().Run(3);
    ASSERT_EQ(Active().Type(), screen);
  }
  void OpenBlock(ItemId id, PanelType screen) {
    Play.Set(BLOCK, id);
    Play.Tap(BLOCK);
    Show(screen);
  }
  // For stops that end on an open screen. The second position cleared is the one where Store puts
  // its other chest.
  void Leave(Hand& hand) {
    hand.GoBack();
    Show(PanelType::PlayerHUDPanel);
    Play.Set(BLOCK, ItemId::Air);
    Play.Set(BLOCK + Vector3i(1, 0, 0), ItemId::Air);
  }
  // Throws away what earlier stops left, so the counts that a stop checks come from its own goods
  // alone.
  void Start(std::initializer_list<std::pair<ItemId, int>> goods) {
    Play.Player().Backpack()->Clear(false);
    for (const auto& [id, count] : goods) Play.Give(id, count);
  }

  void DressAndMake(Hand& hand) {
    Start({{ItemId::Wood, 2}, {ItemId::Iron_Helmet, 1}, {ItemId::Torch, 5}});
    InventoryPanelOptions options;
    options.Player = &Play.Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    Show(PanelType::InventoryPanel);
    // A press on an item in the backpack page also selects it in the hotbar, which is what the
    // next line reads.
    hand.Press(Cell("BackpackPage/Items", ItemId::Torch));
    EXPECT_EQ(Play.Player().Hotbar()->SelectedItem()->ItemId, ItemId::Torch);
    hand.Press(Part("Tabs/Armor"));
    hand.Press(Cell("ArmorPage/Items", ItemId::Iron_Helmet));
    // Asks for the helmet anew at each call, since it is put on before the first check and taken
    // off before the second.
    const auto worn = [this] {
      return Play.Player().PlayerMob()->Armor()->GetArmorItemFromType(KitloCore::ArmorType::Helmet);
    };
    EXPECT_TRUE(worn());
    hand.Press(Part("Slots/Helmet"));
    EXPECT_FALSE(worn());
    hand.Press(Part("Tabs/Craft"));
    hand.Press(Cell("CraftPage/Items", ItemId::Wooden_Planks));
    hand.Press(Part("CraftPage/Craft"));
    // One press of Craft makes one batch: four planks, although two pieces of wood were given.
    EXPECT_EQ(Play.Carries(ItemId::Wooden_Planks), 4);
    Leave(hand);
  }
  void MakeAtATable(Hand& hand) {
    Start({{ItemId::Wooden_Planks, 3}, {ItemId::Stick, 2}});
    OpenBlock(ItemId::Crafting_Table, PanelType::InventoryPanel);
    hand.Press(Cell("CraftPage/Items", ItemId::Wooden_Pickaxe));
    hand.Press(Part("CraftPage/Craft"));
    EXPECT_EQ(Play.Carries(ItemId::Wooden_Pickaxe), 1);
    Leave(hand);
  }
  void Store(Hand& hand) {
    Start({{ItemId::Chest, 2}});
    // The taps go to the floor, one below BLOCK and one below its neighbour, so that the chests
    // come to stand on top of it side by side.
    for (const int beside : {0, 1}) Play.Tap(BLOCK + Vector3i(beside, -1, 0));
    // Starts again with the goods to be stored, which also removes any chest that was not placed.
    Start({{ItemId::Stone, 20}, {ItemId::Torch, 2}});
    Play.Tap(BLOCK);
    Show(PanelType::ChestPanel);
    // The two chests have to open as one store with 54 cells.
    EXPECT_EQ(Part("Items")->Find<Engine::RecyclingGrid>()->Count(), 54);
    // Holding moves a whole stack and pressing moves one piece: 20 stones go in, one comes back,
    // then the other 19 make it 20 again.
    hand.HoldDown(Cell("BackpackItems", ItemId::Stone));
    EXPECT_EQ(Play.Carries(ItemId::Stone), 0);
    hand.Press(Cell("Items", ItemId::Stone));
    EXPECT_EQ(Play.Carries(ItemId::Stone), 1);
    hand.HoldDown(Cell("Items", ItemId::Stone));
    EXPECT_EQ(Play.Carries(ItemId::Stone), 20);
    Leave(hand);
  }
  void Smelt(Hand& hand) {
    Start({{ItemId::Raw_Beef, 2}, {ItemId::Coal, 1}});
    OpenBlock(ItemId::Furnace, PanelType::FurnacePanel);
    hand.HoldDown(Cell("BackpackItems", ItemId::Raw_Beef));
    // The slot is chosen before the item, so that the coal goes to the fuel. The beef above needed
    // no such choice.
    hand.Press(Part("Fuel"));
    hand.Press(Cell("BackpackItems", ItemId::Coal));
    // Time enough for both pieces of beef, as two steaks are expected below.
    Play.Tick(600);
    hand.Press(Part("Result"));
    hand.Press(Part("Result"));
    EXPECT_EQ(Play.Carries(ItemId::Steak), 2);
    Leave(hand);
  }
  void Brew(Hand& hand) {
    Start({{ItemId::Potion, 1}, {ItemId::Nether_Wart_Item, 1}});
    OpenBlock(ItemId::Brewing_stand, PanelType::BrewingStandPanel);
    hand.Press(Cell("BackpackItems", ItemId::Potion));
    hand.Press(Part("Ingredient"));
    hand.Press(Cell("BackpackItems", ItemId::Nether_Wart_Item));
    Play.Tick(420);
    hand.Press(Part("Left"));
    hand.Press(Part("Left"));
    // A brewed potion keeps its item id and differs from the one put in by its DecorId. A search
    // by id alone would also find a potion that was never brewed.
    const int place = Play.Player().Backpack()->GetFirstIndexWithSameItem(
        [](const Item& item) { return item.ItemId == ItemId::Potion && item.DecorId != 0; });
    EXPECT_GE(place, 0) << "it is no water any more";
    Leave(hand);
  }
  void Enchant(Hand& hand) {
    Start({{ItemId::Iron_Sword, 1}, {ItemId::Lapis_Lazuli, 3}});
    // The experience has to be there before an offer is taken.
    Play.Player().PlayerStats()->ChangeExperience(5000);
    OpenBlock(ItemId::Enchantment_Table, PanelType::EnchantmentTablePanel);
    hand.Press(Cell("BackpackItems", ItemId::Iron_Sword));
    hand.Press(Part("Sacrifice"));
    hand.HoldDown(Cell("BackpackItems", ItemId::Lapis_Lazuli));
    hand.Press(Part("Offer1"));
    hand.Press(Part("Result"));
    // Looks for an active enchantment and not for the sword's id, because an unchanged sword would
    // match that too.
    const int sword = Play.Player().Backpack()->GetFirstIndexWithSameItem(
        [](const Item& item) { return item.ItemProperties.Enchantment.IsActive(); });
    EXPECT_GE(sword, 0);
    Leave(hand);
  }
  void Mend(Hand& hand) {
    Start({{ItemId::Iron_Ingot, 4}});
    const ItemPtr worn = ItemSet::GetItemClone(ItemId::Iron_Pickaxe, 0);
    // With the lowest durability above zero, any repair shows as more than 1, and the check need
    // not know how much four ingots restore.
    worn->SetDurability(1);
    Play.Player().Backpack()->Add(worn, 1, false);
    OpenBlock(ItemId::Anvil, PanelType::AnvilPanel);
    hand.Press(Cell("BackpackItems", ItemId::Iron_Pickaxe));
    hand.Press(Part("Sacrifice"));
    hand.HoldDown(Cell("BackpackItems", ItemId::Iron_Ingot));
    // Write tells whether this hand could enter the text. The name is compared with that answer
    // below, so a device that cannot write must leave the old name in place.
    const bool isRenamed = hand.Write(Part("ItemName"), "Zap");
    hand.Press(Part("Result"));
    const int place = Play.Player().Backpack()->GetFirstIndexWithSameItem(
        [](const Item& item) { return item.ItemId == ItemId::Iron_Pickaxe; });
    // Stops here when nothing is found, because the place is used as an index in the next line.
    ASSERT_GE(place, 0);
    const ItemPtr mended = Play.Player().Backpack()->GetByIndex(place);
    EXPECT_GT(mended->ItemProperties.Durability(), 1);
    EXPECT_EQ(mended->ItemName == "Zap", isRenamed) << mended->ItemName;
    Leave(hand);
  }
  void WriteASign(Hand& hand) {
    Start({{ItemId::Sign_item, 1}});
    // Tapping the floor puts the sign into BLOCK, and its screen opens without a further tap.
    Play.Tap(BLOCK - Vector3i(0, 1, 0));
    Show(PanelType::SignPanel);
    const bool isWritten = hand.Write(Part("Text"), "Home");
    hand.Press(Part("Ok"));
    Show(PanelType::PlayerHUDPanel);
    // The player holds a Sign_item, but what stands in the world is a Standing_Sign, so it is
    // looked up under that id.
    const Sign* sign = Play.Services().TileEntityManager()->GetSign(DimensionType::Upper, BLOCK, ItemId::Standing_Sign);
    ASSERT_TRUE(sign);
    EXPECT_EQ(sign->Text(), isWritten ? "Home" : "");
    Play.Set(BLOCK, ItemId::Air);
  }
  void LightABeacon(Hand& hand) {
    Start({{ItemId::Emerald, 1}});
    const Vector3i beacon = BLOCK;
    // The corners differ by two in x and z and not at all in y, which gives one layer of 3 x 3
    // iron blocks right under the beacon.
    Play.Fill(beacon - Vector3i(1, 1, 1), beacon + Vector3i(1, -1, 1), BlockData(ItemId::Block_of_Iron, 0));
    Play.Set(beacon, ItemId::Beacon);
    Play.Tick(100);
    Play.Tap(beacon);
    Show(PanelType::BeaconPanel);
    hand.Press(Part("Primary2"));
    hand.Press(Cell("BackpackItems", ItemId::Emerald));
    hand.Press(Part("Enable"));
    Show(PanelType::PlayerHUDPanel);
    const auto info = Play.Services().BeaconManager()->GetBeaconInfo({beacon, DimensionType::Upper});
    ASSERT_TRUE(info);
    EXPECT_TRUE(info->Enabled);
    // Enable has already closed the screen, so Leave is not needed. The iron stays, as no later
    // stop uses BLOCK.
    Play.Set(beacon, ItemId::Air);
  }
  void Trade(Hand& hand) {
    Start({{ItemId::Wheat, 64}, {ItemId::Emerald, 20}});
    Entity* farmer = Play.Spawn(EntityId::Farmer, TestPlay::START + Vector3i(1, 0, 1));
    ASSERT_TRUE(farmer);
    auto& creature = dynamic_cast<LivingCreature&>(*farmer);
    // The creature's action is called directly, so the hand only does the trading itself.
    creature.DoUsableAction(nullptr, &Play.Player());
    Show(PanelType::TradePanel);
    const int before = Play.Carries(ItemId::Emerald);
    hand.Press(Part("Trade"));
    // The player carries both wheat and emeralds, so the offer may take emeralds or give them;
    // either way their number has to change.
    EXPECT_NE(Play.Carries(ItemId::Emerald), before);
    hand.GoBack();
    Show(PanelType::PlayerHUDPanel);
  }
  void LookUp(Hand& hand) {
    UIManager::Instance().Show(PanelType::WikiPanel);
    Show(PanelType::WikiPanel);
    const auto grid = Part("Grid")->Find<Engine::RecyclingGrid>();
    hand.Press(grid->CellAt(1));
    hand.Press(Part("Recipe"));
    Show(PanelType::WikiRecipePanel);
    hand.GoBack();
    Show(PanelType::WikiPanel);
    // Nothing is chosen again after coming back from the recipe, so the list must have kept its
    // selection.
    hand.Press(Part("Description"));
    Show(PanelType::WikiDescriptionPanel);
    hand.GoBack();
    // The first step back leads to the list, the second out of it to the world.
    hand.GoBack();
    Show(PanelType::PlayerHUDPanel);
  }

  void GoRound(Hand& hand) {
    using Stop = void (BelongingsTest::*)(Hand&);
    const std::pair<const char*, Stop> stops[] = {
        {"hands", &BelongingsTest::DressAndMake},  {"table", &BelongingsTest::MakeAtATable},
        {"chests", &BelongingsTest::Store},        {"furnace", &BelongingsTest::Smelt},
        {"brewing stand", &BelongingsTest::Brew},  {"enchantment table", &BelongingsTest::Enchant},
        {"anvil", &BelongingsTest::Mend},          {"sign", &BelongingsTest::WriteASign},
        {"beacon", &BelongingsTest::LightABeacon}, {"trader", &BelongingsTest::Trade},
        {"encyclopedia", &BelongingsTest::LookUp}};
    for (const auto& [name, stop] : stops) {
      // Adds the name of the stop to each failure message, since the four tests share this code.
      SCOPED_TRACE(name);
      (this->*stop)(hand);
      // After a fatal failure a wrong screen may be open, and the following stops would fail only
      // for that reason. Failed EXPECT checks let the round go on.
      if (HasFatalFailure()) return;
    }
  }

  // GoogleTest builds a new fixture for each test, so no round sees the goods or the experience of
  // another.
  TestPlay Play{{.HasWindow = true}};
};

TEST_F(BelongingsTest, WithFingers) {
  Finger finger(Play.Game());
  GoRound(finger);
}
TEST_F(BelongingsTest, WithTheMouse) {
  Mouse mouse(Play.Game());
  GoRound(mouse);
}
TEST_F(BelongingsTest, WithKeysAlone) {
  Keys keys(Play.Game());
  GoRound(keys);
}
TEST_F(BelongingsTest, WithAPad) {
  Pad pad(Play.Game());
  GoRound(pad);
}

TEST_F(BelongingsTest, TheNameOfATappedItemStaysOnItsScreen) {
  // The banner may not exist before the first message, which counts as not told.
  const auto isTold = [] {
    const Panel* banner = UIManager::Instance().GetPanel(PanelType::AlertPanel);
    return banner && banner->IsOpen();
  };
  Finger finger(Play.Game());
  Start({{ItemId::Coal, 1}});
  OpenBlock(ItemId::Furnace, PanelType::FurnacePanel);
  finger.Press(Part("Fuel"));
  finger.Press(Cell("BackpackItems", ItemId::Coal));
  EXPECT_TRUE(isTold());
  finger.GoBack();
  Show(PanelType::PlayerHUDPanel);
  EXPECT_FALSE(isTold());
  // A message shown in this way belongs to no screen. It must outlast the change to the menu,
  // while the name of the coal went away with the furnace.
  UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions("The box is filled"));
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  Show(PanelType::GameMenuPanel);
  EXPECT_TRUE(isTold()) << "other messages are for the next screen, too";
}

TEST_F(BelongingsTest, AMessageIsReadAfterTheRewardThatItWouldCover) {
  const auto isSeen = [] {
    const Panel* banner = UIManager::Instance().GetPanel(PanelType::AlertPanel);
    // The banner can be open and yet hidden, so its text must also be active in the tree to count
    // as seen.
    return banner->IsOpen() && Engine::FindPart(banner->Root(), "Text")->IsActiveInTree();
  };
  UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions("The box is filled"));
  Play.Game().Run(3);
  EXPECT_TRUE(isSeen());
  QuestCompletedPanelOptions reward;
  reward.CompletedQuest = QuestSet::GetAllQuests().front();
  UIManager::Instance().Show(PanelType::QuestCompletedPanel, std::move(reward));
  // The message must not use up its time while it is covered: it outlasts 200 ticks here, but is
  // gone 60 ticks after it can be seen again.
  Play.Tick(200);
  EXPECT_FALSE(isSeen());
  UIManager::Instance().RaiseBackClicked();
  Play.Game().Run(3);
  EXPECT_TRUE(isSeen());
  Play.Tick(60);
  EXPECT_FALSE(isSeen());
}

}  // namespace
}  // namespace Qel::Quarvo
