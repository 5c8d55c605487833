/*
 * Builds samples of trading and shop screens, all placed in a world. Trading and Shopping return a
 * sample whose callback has captured their arguments by value, so the callback can run long after
 * they return. When it runs, it puts together the goods and the options, and then shows the panel.
 */
#include "benchmarks/screens/Samples.h"
#include "entities/EntityRef.h"
#include "entities/species/village/EventTrader.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/records/ShopRecords.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

// The screen of a trader who has no place in the world, with the goods of that profession.
static Sample Trading(const char* name, EntityId profession, int tier) {
  return {PanelType::TradePanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            // The options below carry a handle made from the creature, so something must own it
            // after this callback returns. The samples made here share this one variable: opening
            // the next one replaces the creature of the one before.
            static std::unique_ptr<LivingCreature> creature;
            creature = MakeEventTrader(services, KitloCore::SeasonEventType::EasterEggsItemGathering);
            TraderConfiguration trade = TraderSet::GetTraderConfiguration(profession);
            // The bargains are generated and the tier is set before the controller gets the
            // configuration.
            for (Bargain& bargain : *trade.Bargains) bargain.Generate();
            trade.Tier = tier;
            // The cast to a reference throws std::bad_cast if the controller is no Trader, so a
            // wrong creature cannot go unnoticed.
            dynamic_cast<Trader&>(*creature->Controller()).SetTraderConfiguration(trade);
            for (const ItemId id : {ItemId::Emerald, ItemId::Wool, ItemId::Book, ItemId::Paper})
              Player(services)->Backpack()->Add(ItemSet::GetItemClone(id, 0), 20, false);
            TradePanelOptions options;
            options.PlayerController = Player(services);
            options.Trader = HandleOf(*creature);
            screens.Show(PanelType::TradePanel, std::move(options));
          }};
}

// The shop of a mini-game.
static Sample Shopping(const char* name, int count) {
  return {
      PanelType::ItemShopEggWarsPanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
        constexpr ItemId GOODS[] = {ItemId::Iron_Sword, ItemId::TNT, ItemId::Bow, ItemId::Arrow, ItemId::Diamon_Axe};
        ItemShopPanelOptions options;
        options.Player = Player(services);
        // The goods repeat after five, the counts go 1, 32, 63 and the prices are cubes. Item 4 is
        // the axe, 32 of them for 64 ingots; with 30 items the last price is 24389. A count of 0
        // leaves the list empty.
        for (int i = 0; i < count; ++i)
          options.Items.push_back(std::make_shared<ShopItem>(ShopItem{.ItemId = GOODS[i % std::size(GOODS)],
                                                                      .Count = 1 + i % 3 * 31,
                                                                      .Price = i * i * i,
                                                                      .CurrencyItemId = ItemId::Gold_Ingot}));
        screens.Show(PanelType::ItemShopEggWarsPanel, std::move(options));
      }};
}

std::vector<Sample> TradeSamples() {
  return {
      Trading("a few", EntityId::Cartographer, 1),
      Trading("books", EntityId::Librarian, 6),
      Trading("many", EntityId::Shepherd, 2),
      Shopping("sold out", 0),
      Shopping("many", 30),
      {PanelType::ItemShopSurvivalPanel, "for coins", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         ItemShopPanelOptions options;
         options.Player = Player(services);
         // Here the player gets something to carry, and the options name no items.
         options.Player->Backpack()->Add(ItemSet::GetItemClone(ItemId::Bread, 0), 7, false);
         screens.Show(PanelType::ItemShopSurvivalPanel, std::move(options));
       }},
  };
}

}  // namespace Qel::Quarvo
