// The shops of items: for coins, at the stand-in of the online service, and for things out of the backpack.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/ShopRecords.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/ui/Hands.h"
#include "tools/standin/OnlineService.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/trade/ItemShopPanels.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Tools::OnlineService;

// Runs the item shops in a real survival world, opened through the UI manager, and judges them by
// what the backpack holds afterwards. The constructor waits until the world is built and the
// loading screen has nothing pending, so tests start with a player who can shop. Shops that trade
// for things get their offers from the test. The coin shop tests derive from this fixture and
// connect the game to a local online service, which supplies the offers and can be told to answer
// late or with garbage.
class ItemShopTest : public testing::Test {
 protected:
  explicit ItemShopTest(GameOptions options = {})
      : Game(std::move(options), 0.05f, false, TestGame::Output::Offscreen) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    Game.Enter(world);
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
  }
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  // Counts pieces over all stacks of that id, whatever their variant or name.
  int Carries(ItemId id) {
    return Player().Backpack()->GetItemsCount([=](const Item& item) { return item.ItemId == id; });
  }
  // Shows the panel of the given type and returns it as that type; if another kind of panel were
  // registered there, the cast to a reference would throw. Without offers the options stay empty,
  // which is what the coin shop tests use.
  template <class Shop>
  Shop& Open(std::vector<ShopItem> offers = {}) {
    ItemShopPanelOptions options;
    options.Player = &Player();
    for (const ShopItem& offer : offers) options.Items.push_back(std::make_shared<ShopItem>(offer));
    UIManager::Instance().Show(Shop::TYPE, std::move(options));
    return dynamic_cast<Shop&>(*UIManager::Instance().GetPanel(Shop::TYPE));
  }
  static std::string Marked(const Panel& shop) {  // the prices of the cells that look chosen
    std::string prices;
    // Offers are told apart by price alone, so those a test compares need different prices. Only
    // cells that exist are asked: a chosen offer that has been scrolled away gives an empty
    // string.
    for (const auto& cell : shop.Root()->FindAll<NewShopItemViewer>(false))
      if (cell->Object().Child("Selected")->IsActive()) prices += std::to_string(cell->Data()->Price) + " ";
    return prices;
  }

  TestGame Game;
};

TEST_F(ItemShopTest, WhatIsCountedPays) {
  auto& backpack = *Player().Backpack();
  const ItemPtr named = ItemSet::GetItemClone(ItemId::Gold_Ingot, 0, 3);
  // Ingots with a name of their own still count as money. Three named and two plain ones make
  // five, and neither lot alone would pay the price of four.
  named->ItemName = "Mine";
  backpack.Add(named, 3, false);
  backpack.Add(ItemSet::GetItemClone(ItemId::Gold_Ingot, 0, 2), 2, false);
  const ShopItem tnt{.ItemId = ItemId::TNT, .Count = 16, .Price = 4, .CurrencyItemId = ItemId::Gold_Ingot};
  auto& shop = Open<ItemShopEggWarsPanel>({{.ItemId = ItemId::Stone, .Count = 1, .Price = 1}, tnt});
  EXPECT_FALSE(shop.IsShopItemExists(ItemId::Stone, 0));
  EXPECT_EQ(Marked(shop), "4 ");
  shop.ClickBuy();
  EXPECT_EQ(Carries(ItemId::TNT), 16);
  EXPECT_EQ(Carries(ItemId::Gold_Ingot), 1);
  // One ingot is left, so the second purchase must change neither the goods nor the money.
  shop.ClickBuy();
  EXPECT_EQ(Carries(ItemId::TNT), 16) << "for one ingot";
  EXPECT_EQ(Carries(ItemId::Gold_Ingot), 1);
}

TEST_F(ItemShopTest, QuickPressesBuyOneSwordButSeveralPotionsAndSnowballs) {
  // Ten frames of 0.05 s, half a second, which sets one series of quick presses apart from the
  // next.
  constexpr int PAUSE = 10;
  const std::string notEnough = Game.Locator().LocalizationController()->GetDescription(UIElement::TradeNotEnough);
  WithEachHand(Game, [&](Hand& hand) {
    // The body runs once for each hand in the same game, so it clears what the previous run left
    // and closes the shop at its end.
    Player().Backpack()->Clear(false);
    Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 64), 64, false);
    auto& shop = Open<ItemShopEggWarsPanel>(
        {{.ItemId = ItemId::Iron_Sword, .Count = 1, .Price = 10, .CurrencyItemId = ItemId::Iron_Ingot},
         {.ItemId = ItemId::Potion, .Count = 1, .Price = 5, .CurrencyItemId = ItemId::Iron_Ingot},
         {.ItemId = ItemId::Snowball, .Count = 1, .Price = 1, .CurrencyItemId = ItemId::Iron_Ingot}});
    Game.Run(PAUSE);
    const auto buy = [&](int presses) {
      for (int press = 0; press < presses; ++press) hand.Press(Engine::FindPart(shop.Root(), "Buy"));
    };
    // Three presses each: the sword must sell once, potions and snowballs three times. That costs
    // 10 + 15 + 3 of the 64 ingots, so money never runs out here and a count that is too low comes
    // from the handling of the presses.
    for (const auto& [thing, count] : {std::pair(ItemId::Iron_Sword, 1), {ItemId::Potion, 3}, {ItemId::Snowball, 3}}) {
      if (thing == ItemId::Potion) shop.SwitchShopTab(PlayTestItemShopPanelTab::Misc);
      if (thing == ItemId::Snowball) shop.SwitchShopTab(PlayTestItemShopPanelTab::Weapon);
      shop.SelectShopItem(thing, 0);
      buy(3);
      EXPECT_EQ(Carries(thing), count);
      Game.Run(PAUSE);
    }
    Player().Backpack()->Clear(false);
    Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 1), 1, false);
    // The snowball is still selected and there is one ingot. The first press spends it; the second
    // can't be paid for, but must not bring up the notice about lacking money right after a
    // purchase that worked.
    buy(2);
    EXPECT_EQ(Carries(ItemId::Snowball), 1);
    const auto* alert = dynamic_cast<const AlertPanel*>(UIManager::Instance().GetPanel(PanelType::AlertPanel));
    EXPECT_FALSE(alert && alert->Says(notEnough)) << "as if he had bought nothing";
    Game.Run(PAUSE);
    hand.GoBack();
  });
}

TEST_F(ItemShopTest, TheLabelNamesWhatIsBoughtAlsoAfterScrolling) {
  Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 64), 64, false);
  std::vector<ShopItem> offers{
      {.ItemId = ItemId::Snowball, .Count = 1, .Price = 1, .CurrencyItemId = ItemId::Iron_Ingot}};
  // Prices 2 to 60 make 59 arrow offers, 60 with the snowball. Each price is used once among them,
  // so Marked can tell them apart, and index 59 is the last.
  for (int price = 2; price <= 60; ++price)
    offers.push_back({.ItemId = ItemId::Arrow, .Count = 1, .Price = price, .CurrencyItemId = ItemId::Iron_Ingot});
  offers.push_back({.ItemId = ItemId(9999), .Count = 1, .Price = 1, .CurrencyItemId = ItemId::Iron_Ingot});
  // Stands before the shop is opened, so that the message about the unknown id falls within its
  // lifetime.
  const Testing::ExpectedLog lacking("Cant find item with id - 9999");
  auto& shop = Open<ItemShopEggWarsPanel>(offers);
  const std::string name = shop.SelectedItemNameString();
  const auto grid = Engine::FindPart(shop.Root(), "Offers")->Find<Engine::RecyclingGrid>();
  EXPECT_EQ(grid->Count(), 60) << "the catalogue lacks the last one";
  grid->ScrollTo(59, 0);
  Game.Run();
  // No visible cell is marked now, because the chosen one is out of view. The choice itself must
  // outlast its cell: buying still gives a snowball, and the mark returns after scrolling back.
  EXPECT_EQ(Marked(shop), "");
  shop.ClickBuy();
  EXPECT_EQ(Carries(ItemId::Snowball), 1);
  EXPECT_EQ(shop.SelectedItemNameString(), name);
  grid->ScrollTo(0, 0);
  Game.Run();
  EXPECT_EQ(Marked(shop), "1 ");
  // None of the offers is on this tab, so nothing is chosen and the purchase below does nothing.
  // The 63 ingots are 64 less the one snowball.
  shop.SwitchShopTab(PlayTestItemShopPanelTab::Block);
  EXPECT_EQ(shop.SelectedItemNameString(), "");
  shop.ClickBuy();
  EXPECT_EQ(Carries(ItemId::Iron_Ingot), 63);
}

TEST_F(ItemShopTest, WhatCanBePaidForMeanwhileLooksSo) {
  Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 1), 1, false);
  const ShopItem cheap{.ItemId = ItemId::Snowball, .Count = 1, .Price = 1, .CurrencyItemId = ItemId::Iron_Ingot},
      dear{.ItemId = ItemId::Arrow, .Count = 1, .Price = 2, .CurrencyItemId = ItemId::Iron_Ingot};
  const auto& shop = Open<ItemShopEggWarsPanel>({cheap, dear});
  // Looks the cell up at each call and compares tints only with each other, so the test doesn't
  // depend on particular colours. With one ingot the prices 1 and 2 must look different, with two
  // the same.
  const auto look = [&](int cell) {
    const auto grid = Engine::FindPart(shop.Root(), "Offers")->Find<Engine::RecyclingGrid>();
    return Engine::FindPart(grid->CellAt(cell), "Price")->Find<Engine::Label>()->Tint();
  };
  EXPECT_FALSE(look(0) == look(1));
  // The shop stays open and isn't told to refresh, so its prices have to follow the backpack.
  Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 1), 1, true);  // his generator has made one
  EXPECT_TRUE(look(0) == look(1));
}

struct CoinShopTest : ItemShopTest {
  // The service is made in the default argument because the base needs its address to start the
  // game, and the base is built before the member Service.
  explicit CoinShopTest(std::shared_ptr<OnlineService> service = std::make_shared<OnlineService>())
      : ItemShopTest({.Server = service->Address()}), Service(service) {}
  CoinsController& Coins() { return *Game.Locator().CoinsController(); }
  // Runs the game until no purchase is under way. It has to follow the click that starts one,
  // since before that there is nothing to wait for.
  void Wait() {
    Game.RunUntil([this] { return !Coins().PurchaseInProgress(); });
  }
  // Returns with the crafting tab pressed but its list possibly still empty, since that waits for
  // the offers. Callers run the game until an item can be selected.
  InventoryPanel& OpenCrafting() {
    InventoryPanelOptions options;
    options.Player = &Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    auto& inventory = dynamic_cast<InventoryPanel&>(*UIManager::Instance().GetPanel(PanelType::InventoryPanel));
    inventory.PressTab("Craft");
    return inventory;
  }

  std::shared_ptr<OnlineService> Service;
};

TEST_F(CoinShopTest, WhatWasPaidForArrivesOnceAlsoWhenTheShopHasClosed) {
  auto& shop = Open<ItemShopSurvivalPanel>();
  // Switching tabs while the list is still empty must do no harm. The top sellers come last, so
  // the diamond is there once the offers arrive, and bread only after the change to Misc.
  for (const char* tab : {"Tabs/Misc", "Tabs/TopSeller"})  // before there are offers
    Engine::FindPart(shop.Root(), tab)->Find<Engine::Toggle>()->SetOn(true);
  Game.RunUntil([&] { return shop.IsShopItemExists(ItemId::Diamond, 0); });
  EXPECT_TRUE(shop.IsShopItemExists(ItemId::Diamond, 0));
  EXPECT_FALSE(shop.IsShopItemExists(ItemId::Bread, 0));
  shop.SwitchShopTab(PlayTestItemShopPanelTab::Misc);
  ASSERT_TRUE(shop.SelectShopItem(ItemId::Bread, 0));
  // Holding back the answer to the purchase leaves time for a second click and for closing the
  // shop while the first is still under way.
  Service->Fail({.Kind = OnlineService::Trouble::Late, .Seconds = 0.2, .Only = "Buy"});
  shop.ClickBuy();
  shop.ClickBuy();
  UIManager::Instance().RaiseBackClicked();
  EXPECT_FALSE(shop.IsOpen());
  Wait();
  EXPECT_EQ(Carries(ItemId::Bread), 16);
  // The crafting test below ends at 470 after paying 30, so the balance starts at 500 and one lot
  // of bread costs 40. Paying twice would leave 420 and bring 32 loaves.
  EXPECT_EQ(Service->Coins(), 460);
  EXPECT_EQ(Coins().Coins(), 460);
}

TEST_F(CoinShopTest, AnAnswerThatComesTooLateOrDamagedChangesNothing) {
  const Testing::ExpectedLog damaged("GET error");
  for (const OnlineService::Trouble trouble : {OnlineService::Trouble::Late, OnlineService::Trouble::Garbage}) {
    Service->Fail({.Kind = trouble, .Seconds = 0.1, .Only = "GET /api/ItemsShop"});
    auto& shop = Open<ItemShopSurvivalPanel>();
    // In the late case the shop is closed before its offers come; in the garbage case it stays
    // open and gets nothing it can use. Either way nothing may be selected and no purchase may
    // start.
    if (trouble == OnlineService::Trouble::Late) UIManager::Instance().RaiseBackClicked();
    Game.RunUntil([] { return !UIManager::Instance().SpinnerPanel.IsOpen(); });
    // Gives the late answer time to come in after the spinner has gone, so that the checks see its
    // effect, if it had one.
    Game.Run(20);
    EXPECT_EQ(shop.SelectedItemNameString(), "");
    shop.ClickBuy();
    EXPECT_FALSE(Coins().PurchaseInProgress());
  }
}

TEST_F(CoinShopTest, WithoutOffersOneCanStillCraft) {
  const Testing::ExpectedLog damaged("GET error");
  Service->Fail({.Kind = OnlineService::Trouble::Garbage, .Only = "GET /api/ItemsShop"});
  InventoryPanel& inventory = OpenCrafting();
  // Selecting is retried until it works. The list waits for the offers, so a failed request has to
  // release it as well, with the buy button off.
  Game.RunUntil([&] { return inventory.SelectItem(ItemId::Torch, 0); });
  EXPECT_FALSE(Engine::FindPart(inventory.Root(), "Buy")->Find<Engine::Button>()->IsInteractable());
}

TEST_F(CoinShopTest, TheCraftingPageSellsWhatItCouldMake) {
  InventoryPanel& inventory = OpenCrafting();
  const auto buy = Engine::FindPart(inventory.Root(), "Buy")->Find<Engine::Button>();
  const auto price = Engine::FindPart(Engine::ObjectRef(&buy->Object()), "Text")->Find<Engine::Label>();
  EXPECT_FALSE(inventory.SelectItem(ItemId::Torch, 0)) << "the list waits for the offers";
  Game.RunUntil([&] { return inventory.SelectItem(ItemId::Torch, 0); });
  EXPECT_EQ(price->Text(), "30");
  EXPECT_TRUE(buy->IsInteractable());
  inventory.CraftPage().ClickBuyItem();
  // Leaves the crafting page while the purchase is under way; the torches must arrive all the
  // same.
  inventory.PressTab("Backpack");
  Wait();
  EXPECT_EQ(Carries(ItemId::Torch), 32);
  EXPECT_EQ(Service->Coins(), 470);
  inventory.PressTab("Craft");
  ASSERT_TRUE(inventory.SelectItem(ItemId::Crafting_Table, 0));
  EXPECT_FALSE(buy->IsInteractable());
  // Calls the page directly, past the disabled button, so the page itself has to refuse.
  inventory.CraftPage().ClickBuyItem();
  EXPECT_FALSE(Coins().PurchaseInProgress());
}

}  // namespace
}  // namespace Qel::Quarvo
