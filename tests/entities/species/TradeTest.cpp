// What traders offer, and that every bargain is what it says.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/trade/Trader.h"
#include "items/ItemSet.h"
#include "kitlo/enums/WorldTypes.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/Golden.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::SeasonEventType;

// Two blocks from the start, near enough for the trade button to be offered.
constexpr Vector3i BESIDE = TestPlay::START + Vector3i(2, 0, 0);

// Writes the item, its decor in brackets unless that is 0, and the count, as a range only if it
// varies: 2 to 4 gives "2..4", while 2 to 2 gives "2".
std::string Text(const Goods& goods) {
  const Item& item = *goods.Prototype;
  std::string text = ToString(item.ItemId) + (item.DecorId > 0 ? "[" + std::to_string(item.DecorId) + "]" : "");
  text += " " + std::to_string(goods.MinCount);
  if (goods.MaxCount != goods.MinCount) text += ".." + std::to_string(goods.MaxCount);
  return text + (goods.Enchanted ? " enchanted" : "");
}

TEST(TradeTest, BargainsAreThoseOfTheGoldenText) {
  // No TestPlay is made in this test, so the items are set up here before the bargains are read.
  ItemSet::Init();
  std::string text;
  const auto add = [&](const std::string& name, const TraderConfiguration& trader) {
    text += "\n# " + name + ", " + std::to_string(trader.Tier) + " to " + std::to_string(trader.MaxTraderTier) + "\n";
    // Bargains are written in the order of their table, so moving one changes the text just as a
    // new price does.
    for (const Bargain& bargain : *trader.Bargains) {
      text += std::to_string(bargain.Id) + " (" + std::to_string(bargain.Tier) + ")";
      for (const Goods& goods : bargain.Contribute()) text += " " + Text(goods) + ",";
      text += " -> " + Text(bargain.Obtain()) + "\n";
    }
  };
  using enum KitloCore::EntityId;
  for (const EntityId id : {Farmer, Fisherman, Shepherd, Fletcher, Librarian, Cartographer, Cleric, Armorer,
                            WeaponSmith, ToolSmith, Butcher, Leatherworker, TraderBaby, CookieGood})
    add(ToString(id), TraderSet::GetTraderConfiguration(id));
  using enum SeasonEventType;
  // Traders of the seasons are looked up by their event and not by an entity id.
  for (const SeasonEventType season : {ChristmasBellsItemGathering, EasterEggsItemGathering, ButterfliesItemGathering,
                                       CocktailsItemGathering, IceCreamsItemGathering, HalloweenMobsAndItemGathering})
    add(ToString(season), TraderSet::GetEventTraderConfiguration(season));
  Testing::ExpectGolden(text, "entities/species/Bargains.txt");
}

TEST(TradeTest, EnchantedBooksCostByTheirLevel) {
  ItemSet::Init();
  // Indexed by level less one. The least price rises by 3 a level and the highest by 13: level 4
  // may cost 14 to 58, and level 5 would reach 71 but ends at 64.
  constexpr int LEAST[] = {5, 8, 11, 14, 17}, MOST[] = {19, 32, 45, 58, 64};
  // A reference and not a copy, as each Generate leaves its draw in this very bargain, where the
  // lines below read it. The 2 is a position in the table, not an id.
  Bargain& books = (*TraderSet::GetTraderConfiguration(EntityId::Librarian).Bargains)[2];
  for (int i = 0; i < 300; ++i) {
    books.Generate();
    const auto& enchantments = books.GeneratedObtain()->ItemProperties.Enchantment.Enchantments;
    ASSERT_EQ(enchantments.size(), 1u);
    ASSERT_EQ(books.GeneratedContribute().size(), 2u);
    // The part at index 1 is the one whose count depends on the level. Both sizes are asserted
    // first, so neither index can run past the end.
    const int level = enchantments[0].Level, price = books.GeneratedContribute()[1]->StackCount();
    // Has to be an assertion that stops the test, since the level is used as an index right after.
    ASSERT_TRUE(level >= 1 && level <= 5) << level;
    EXPECT_TRUE(price >= LEAST[level - 1] && price <= MOST[level - 1]) << price << " for level " << level;
  }
}

// Each test gets a fresh game of its own. A Trader here is the mind that controls a creature, and
// its body is reached through Creature().
struct TradingTest : testing::Test {
  TestPlay Play;

  // Throws instead of asserting, because the fatal assertions of gtest need a function that
  // returns void. The cast turns a null pointer into null, so one check covers both a refused
  // spawn and something that is no living creature. The reference must not be used once the
  // entities are disposed of.
  Trader& Spawn(EntityId profession, Vector3i place = BESIDE) {
    auto* creature = dynamic_cast<LivingCreature*>(Play.Spawn(profession, place));
    if (!creature) throw std::runtime_error("It was refused");
    return dynamic_cast<Trader&>(*creature->Controller());
  }
  // Gives the first trader found, or null if there is none, which lets a test wait for one to
  // appear.
  Trader* Only() {
    for (LivingCreature* creature : Play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
      if (auto* trader = dynamic_cast<Trader*>(creature->Controller())) return trader;
    return nullptr;
  }
  KitloCore::ItemsHolder<Item>& Backpack() { return *Play.Player().Backpack(); }
  int Count(const Item& like) {  // also those with another name
    return Backpack().GetItemsCount(
        [&](const Item& item) { return item.ItemId == like.ItemId && item.DecorId == like.DecorId; });
  }
  // Adds up the stacks lying in the world by item id alone, whatever their decor.
  int Thrown(ItemId id) {
    int count = 0;
    for (const auto& item : Play.Services().DropManager()->Items())
      count += item->ItemId == id ? item->StackCount() : 0;
    return count;
  }
};

TEST_F(TradingTest, ItsButtonOpensTheScreenForWhoeverStandsNear) {
  Trader& farmer = Spawn(EntityId::Farmer);
  LivingCreature& body = *farmer.Creature();
  EXPECT_EQ(body.Id(), EntityId::Farmer);
  EXPECT_EQ(body.GetUsableAction(nullptr, &Play.Player()), UIElement::UseMobTrade);
  body.DoUsableAction(nullptr, &Play.Player());
  EXPECT_TRUE(Play.HasShown(PanelType::TradePanel));
  // A trader who is busy offers no button, even to someone near.
  farmer.SetIsTrading(true);
  EXPECT_EQ(body.GetUsableAction(nullptr, &Play.Player()), UIElement::None);
  // Has to be undone before he is moved, or the next check would pass because he is busy and not
  // because of the distance, now six blocks from the start.
  farmer.SetIsTrading(false);
  body.SetTransform(body.Position() + Engine::Vec3(4, 0, 0));
  EXPECT_EQ(body.GetUsableAction(nullptr, &Play.Player()), UIElement::None);
}

// Trades with renamed stacks, a full backpack, and others of the same profession who come and draw the goods anew.
TEST_F(TradingTest, ThePlayerAlwaysPaysAndGetsExactlyWhatHeIsShown) {
  int trades = 0;
  for (const EntityId profession : {EntityId::Farmer, EntityId::Fisherman, EntityId::Shepherd, EntityId::Librarian,
                                    EntityId::Cleric, EntityId::WeaponSmith, EntityId::Butcher}) {
    Trader& trader = Spawn(profession);
    trader.SetIsTrading(true);
    int refreshed = 0;
    const Engine::Subscription tells = trader.TradeRefreshed.Subscribe([&](int) { ++refreshed; });
    for (int round = 0; round < 60; ++round) {
      // Asked anew in every round, since trading can change what is on offer. With six bargains,
      // rounds 0 to 5 take each one once and round 6 begins again.
      const std::vector<const Bargain*> offered = trader.GetBargains();
      if (offered.empty()) break;
      const Bargain& bargain = *offered[size_t(round) % offered.size()];
      // Goods and price are cloned before the trade, so the checks compare with what was shown
      // even if the bargain changes afterwards.
      const ItemPtr goods = bargain.GeneratedObtain()->Clone();
      std::vector<ItemPtr> price;
      for (const ItemPtr& part : bargain.GeneratedContribute()) price.push_back(part->Clone());
      Backpack().Clear(false);
      EXPECT_FALSE(trader.Trade(Play.Player(), bargain.Id)) << "for nothing";
      for (const ItemPtr& part : price) {  // half of the stack bears a name
        const ItemPtr named = part->Clone();
        named->ItemName = "Mine";
        // The backpack gets one more than the price. For a price of 5 that is 2 named and 4 plain,
        // so payment must draw on both stacks and leave exactly 1. For a price of 1 the named half
        // is 0 and 2 plain ones go in.
        const int half = part->StackCount() / 2;
        Backpack().Add(named, half, false);
        Backpack().Add(part, part->StackCount() - half + 1, false);
      }
      // In every third round no slot is left free, so goods that find no room have to turn up on
      // the ground. The loop ends only because each hoe takes a slot to itself.
      if (round % 3 == 0)
        while (Backpack().FreeSlots() > 0) {
          const ItemPtr filler = ItemSet::GetItemClone(ItemId::Iron_Hoe, 0);
          Backpack().Add(filler, 1, false);
        }
      // Counted after the filling and just before the trade, so the difference is due to the trade
      // alone.
      const int before = Count(*goods), lying = Thrown(goods->ItemId);
      ASSERT_TRUE(trader.Trade(Play.Player(), bargain.Id)) << ToString(goods->ItemId);
      ++trades;
      // If the goods are of the same item as a part of the price, what is paid and what is gained
      // blur in one count, so only the success of such a trade is checked.
      const bool isPrice =
          std::ranges::any_of(price, [&](const ItemPtr& part) { return part->ItemId == goods->ItemId; });
      if (isPrice) continue;
      for (const ItemPtr& part : price) EXPECT_EQ(Count(*part), 1) << ToString(part->ItemId);
      // It does not matter whether the goods went into the backpack or fell to the ground, but the
      // two together must grow by exactly the stack shown.
      EXPECT_EQ(Count(*goods) + Thrown(goods->ItemId), before + lying + goods->StackCount()) << ToString(goods->ItemId);
    }
    // Trades may have raised the counter already, so it is read again just before the second
    // trader arrives.
    const int before = refreshed;
    Spawn(profession, BESIDE + Vector3i(0, 0, 3));
    EXPECT_GT(refreshed, before) << "his screen shows other goods than he has";
    trader.SetIsTrading(false);
    // Clears away both traders, so that the next profession starts alone at the same place.
    Play.Services().EntityLifeCycleSystem()->DisposeAllEntities();
    Play.Tick();
  }
  // At most 7 times 60 trades are possible. This keeps the test from passing when empty offers end
  // the rounds early.
  EXPECT_GT(trades, 100);
  EXPECT_FALSE(Spawn(EntityId::Farmer).Trade(Play.Player(), 200)) << "he has no such bargain";
}

TEST_F(TradingTest, AClericNeverPaysMoreForAPearlThanHeAsks) {
  // Ids of bargains: in the first the pearls' price is what he gives, in the second what he takes.
  constexpr int BUYS = 4, SELLS = 7;
  std::set<std::pair<int, int>> prices;
  for (int i = 0; i < 100; ++i) {
    const Trader& cleric = Spawn(EntityId::Cleric);
    const int paid = cleric.GetBargain(BUYS)->GeneratedObtain()->StackCount();
    const int asked = cleric.GetBargain(SELLS)->GeneratedContribute()[0]->StackCount();
    EXPECT_TRUE(4 <= paid && paid <= asked && asked <= 7) << paid << " and " << asked;
    prices.emplace(paid, asked);
    Play.Services().EntityLifeCycleSystem()->DisposeAllEntities();
  }
  // With 4 <= paid <= asked <= 7 there are ten possible pairs, and a hundred clerics must show at
  // least six of them.
  EXPECT_GT(prices.size(), 5u) << "they vary";
}

TEST_F(TradingTest, WhatIsBoughtTooOftenIsRefusedUntilALuckyTrade) {
  Trader& farmer = Spawn(EntityId::Farmer);
  std::vector<std::pair<int, bool>> told;
  const Engine::Subscription tells =
      farmer.BargainStateChanged.Subscribe([&](int id, bool available) { told.emplace_back(id, available); });
  int most = 0, count = 0, tier = farmer.TraderTier();
  for (int i = 0; i < 200; ++i) {
    // Emptied each time and refilled with the exact price, so goods from earlier trades never fill
    // it up.
    Backpack().Clear(false);
    for (const ItemPtr& part : farmer.GetBargain(5)->GeneratedContribute())
      Backpack().Add(part, part->StackCount(), false);
    ASSERT_TRUE(farmer.Trade(Play.Player(), 5));
    ++count;
    EXPECT_GE(farmer.TraderTier(), tier);
    tier = farmer.TraderTier();
    // The last message is read only once the bargain is in the list of blocked ones. Both must
    // agree: the stored state and what listeners were told.
    if (std::ranges::count(farmer.BlockedBargains, 5) > 0 && told.back() == std::pair(5, false)) {
      EXPECT_GT(count, Trader::MinTradesToBlock);
      most = std::max(most, count);
      count = 0;
      // The block is lifted by hand here, so that the next trade is accepted and a new run can be
      // counted from 0.
      farmer.BlockedBargains.clear();
      told.clear();
    }
  }
  EXPECT_LE(most, Trader::MaxTradesToBlock);
  // Without this the limit above would also hold if nothing had ever been blocked.
  EXPECT_GT(most, 0);
  EXPECT_EQ(tier, 4);
  // One point for each of the 200 trades.
  EXPECT_EQ(farmer.Reputation(), 200);
}

TEST_F(TradingTest, TierAndStocksComeBack) {
  Trader& farmer = Spawn(EntityId::Farmer);
  // The tier comes first and the reputation second, as the checks after the return show.
  farmer.Creature()->AdditionalData = {3, 17};
  farmer.BlockedBargains = {5, 1};
  farmer.FinishedBargains = {{0, 4}, {7, 11}};
  Play.ComeBack();
  // The trader need not be there at once after the return. He is looked up afresh, since the old
  // reference belongs to the creature from before.
  Play.TickUntil([&] { return Only() != nullptr; });
  const Trader& again = *Only();
  EXPECT_EQ(again.Creature()->Id(), EntityId::Farmer);
  EXPECT_EQ(again.TraderTier(), 3);
  EXPECT_EQ(again.Reputation(), 17);
  EXPECT_EQ(again.BlockedBargains, (std::vector<uint8_t>{5, 1}));
  EXPECT_EQ(again.FinishedBargains, (std::map<uint8_t, uint8_t>{{0, 4}, {7, 11}}));
  EXPECT_EQ(again.GetBargains().size(), 6u);
}

}  // namespace
}  // namespace Qel::Quarvo
