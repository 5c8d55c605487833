// What every trader buys and sells.
#include "core/DebugQel.h"
#include "entities/trade/Trader.h"
#include "items/ItemSet.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

namespace {

using enum KitloCore::ItemId;

// Max defaults to Min, which is initialised before it, so {Raw_Fish, 6} means exactly 6 and
// {Wheat, 18, 22} means 18 to 22. Values are taken in order, so a row that sets Enchanted has to
// write out all that precede it, as in {Crossbow, 1, 1, 0, true}.
struct Stack {
  KitloCore::ItemId Id = Air;
  int Min = 0, Max = Min;  // both included
  int Decor = 0;
  bool Enchanted = false;
};
// One row of a table. A row with one price leaves Price[1] at its defaults, and the Id of Air then
// marks it as missing. Ids may have gaps but must be unique within a profession, since a trader
// finds a bargain by its id.
struct Offer {
  int Id, Tier;
  Stack Price[2];  // the second may be missing
  Stack Obtain;
};

constexpr Offer FARMER[] = {
    {0, 1, {{Wheat, 18, 22}}, {Emerald, 1}},       {1, 1, {{Potato_Item, 15, 19}}, {Emerald, 1}},
    {2, 1, {{Carrot_Item, 15, 19}}, {Emerald, 1}}, {3, 2, {{Pumpkin, 8, 13}}, {Emerald, 1}},
    {4, 3, {{Melon, 7, 12}}, {Emerald, 1}},        {5, 1, {{Emerald, 1}}, {Bread, 2, 4}},
    {6, 2, {{Emerald, 1}}, {Pumpkin_Pie, 2, 3}},   {7, 3, {{Emerald, 1}}, {Apple, 5, 7}},
    {8, 4, {{Emerald, 1}}, {Cookie, 6, 10}},       {9, 4, {{Emerald, 1}}, {Cake_Block, 1}},
};
constexpr Offer FISHERMAN[] = {
    {0, 1, {{String, 15, 20}}, {Emerald, 1}},
    {1, 1, {{Coal, 16, 24}}, {Emerald, 1}},
    {2, 1, {{Raw_Fish, 6}, {Emerald, 1}}, {Cooked_Fish, 6}},
    {3, 2, {{Emerald, 7, 8}}, {Fishing_Rod, 1}},
    {4, 2, {{Emerald, 5}}, {Campfire, 1}},
};
// Ids 3 to 18 have to stay free in this table, because ShepherdsBargains gives them to its wools.
constexpr Offer SHEPHERD[] = {
    // ShepherdsBargains adds wool of every colour.
    {0, 1, {{Wool, 16, 22}}, {Emerald, 1}},
    {2, 1, {{Emerald, 3, 4}}, {Shears, 1}},
};
constexpr Offer FLETCHER[] = {
    {0, 1, {{String, 15, 20}}, {Emerald, 1}}, {2, 1, {{Emerald, 1}}, {Arrow, 8, 12}},
    {3, 2, {{Emerald, 2, 3}}, {Bow, 1}},      {4, 2, {{Emerald, 1}, {Gravel, 10}}, {Flint, 6, 10}},
    {5, 1, {{Emerald, 3}}, {Crossbow, 1}},    {6, 3, {{Emerald, 8}}, {Crossbow, 1, 1, 0, true}},
};
constexpr Offer LIBRARIAN[] = {
    {0, 1, {{Paper, 24, 36}}, {Emerald, 1}},
    {1, 2, {{Book, 8, 10}}, {Emerald, 1}},
    {4, 1, {{Book, 1}, {Emerald, 5, 64}}, {Enchanted_Book, 1, 1, 0, true}},
    {6, 2, {{Emerald, 3, 4}}, {Bookshelf, 1}},
    {8, 3, {{Emerald, 1}}, {Glass, 3, 5}},
    {9, 4, {{Book, 1}, {Emerald, 5, 64}}, {Enchanted_Book, 1, 1, 0, true}},
    {10, 5, {{Book, 1}, {Emerald, 5, 64}}, {Enchanted_Book, 1, 1, 0, true}},
    {11, 2, {{Emerald, 1}}, {Lantern, 1}},
};
constexpr Offer CARTOGRAPHER[] = {
    {0, 1, {{Paper, 24, 36}}, {Emerald, 1}},
};
// The order of the rows, not the id, is the order of the bargains, so id 4 comes before 2 and 3.
// The Ender_Pearl has decor 1 both as price and as goods, so he sells the same item that he takes.
constexpr Offer CLERIC[] = {
    {0, 1, {{Rotten_Flesh, 36, 40}}, {Emerald, 1}},        {1, 1, {{Gold_Ingot, 8, 10}}, {Emerald, 1}},
    {4, 3, {{Ender_Pearl, 1, 1, 1}}, {Emerald, 4, 7}},     {2, 2, {{Emerald, 1}}, {Redstone, 1, 4}},
    {3, 2, {{Emerald, 1}}, {Lapis_Lazuli_Ore, 1, 2}},      {5, 3, {{Emerald, 1}}, {Glowstone, 1, 3, 1}},
    {6, 4, {{Emerald, 3, 11}}, {Splash_Potion, 1, 1, 18}}, {7, 3, {{Emerald, 4, 7}}, {Ender_Pearl, 1, 1, 1}},
    {8, 5, {{Emerald, 3}}, {Splash_Potion, 1, 1, 18}},
};
constexpr Offer ARMORER[] = {
    {0, 1, {{Coal, 16, 24}}, {Emerald, 1}},
    {1, 2, {{Iron_Ingot, 7, 9}}, {Emerald, 1}},
    {2, 3, {{Diamond, 3, 4}}, {Emerald, 1}},
    {3, 1, {{Emerald, 4, 6}}, {Iron_Helmet, 1}},
    {4, 2, {{Emerald, 10, 14}}, {Iron_Chestplate, 1}},
    {5, 3, {{Emerald, 16, 19}}, {Diamond_Chestplate, 1, 1, 0, true}},
    {6, 3, {{Emerald, 5}}, {Shield, 1}},
};
constexpr Offer WEAPON_SMITH[] = {
    {0, 1, {{Coal, 16, 24}}, {Emerald, 1}},
    {1, 2, {{Iron_Ingot, 7, 9}}, {Emerald, 1}},
    {2, 3, {{Diamond, 3, 4}}, {Emerald, 1}},
    {3, 1, {{Emerald, 6, 8}}, {Iron_Axe, 1}},
    {4, 2, {{Emerald, 9, 10}}, {Iron_Sword, 1, 1, 0, true}},
    {5, 3, {{Emerald, 12, 15}}, {Diamond_Sword, 1, 1, 0, true}},
    {6, 3, {{Emerald, 12, 15}}, {Diamon_Axe, 1, 1, 0, true}},
};
constexpr Offer TOOL_SMITH[] = {
    {0, 1, {{Coal, 16, 24}}, {Emerald, 1}},
    {1, 2, {{Iron_Ingot, 7, 9}}, {Emerald, 1}},
    {2, 3, {{Diamond, 3, 4}}, {Emerald, 1}},
    {3, 1, {{Emerald, 5, 7}}, {Iron_Shovel, 1, 1, 0, true}},
    {4, 2, {{Emerald, 9, 11}}, {Iron_Pickaxe, 1, 1, 0, true}},
    {5, 3, {{Emerald, 12, 15}}, {Diamon_Pickaxe, 1, 1, 0, true}},
};
constexpr Offer BUTCHER[] = {
    {0, 1, {{Raw_Porkchop, 14, 18}}, {Emerald, 1}},
    {1, 1, {{Raw_Chicken, 14, 18}}, {Emerald, 1}},
    {2, 2, {{Coal, 16, 24}}, {Emerald, 1}},
    {3, 2, {{Emerald, 1}}, {Cooked_Porkchop, 5, 7, 0, true}},
    {4, 2, {{Emerald, 1}}, {Cooked_Chicken, 6, 8, 0, true}},
};
constexpr Offer LEATHERWORKER[] = {
    {0, 1, {{Leather, 9, 12}}, {Emerald, 1}},
    {2, 1, {{Emerald, 2, 4}}, {Leather_Pants, 1}},
    {3, 2, {{Emerald, 7, 12}}, {Leather_Tunic, 1, 1, 0, true}},
    {4, 3, {{Emerald, 8, 10}}, {Saddle, 1, 1, 0, true}},
};
constexpr Offer COOKIE_GOOD[] = {
    {0, 1, {{Wheat, 4}}, {Cookie, 1}},
};
constexpr Offer CHRISTMAS_BELLS[] = {
    {0, 1, {{EventItem, 5}}, {Torch, 1}},
    {1, 1, {{EventItem, 5}}, {Garland, 1}},
    {2, 1, {{EventItem, 10}}, {Painting, 1}},
    {3, 1, {{EventItem, 10}}, {Cactus, 1}},
    {4, 1, {{EventItem, 15}}, {Slime, 1}},
    {5, 1, {{EventItem, 15}}, {Bread, 4}},
    {6, 1, {{EventItem, 25}}, {Lead, 1}},
    {7, 1, {{EventItem, 25}}, {Sticky_Piston, 1}},
    {8, 1, {{EventItem, 35}}, {Cookie, 10}},
    {9, 1, {{EventItem, 35}}, {Minecart, 1}},
    {10, 1, {{EventItem, 45}}, {Cooked_Porkchop, 5}},
    {11, 1, {{EventItem, 45}}, {Brewing_stand, 1}},
    {12, 1, {{EventItem, 55}}, {Obsidian, 5}},
    {13, 1, {{EventItem, 55}}, {Diamond_Sword, 1}},
    {14, 1, {{EventItem, 55}}, {Glass, 20, 20, 16}},
    {15, 1, {{EventItem, 85}}, {Diamond, 10}},
    {16, 1, {{EventItem, 85}}, {Coin, 150}},
    {17, 1, {{EventItem, 120}}, {Enchantment_Table, 1}},
    {18, 1, {{EventItem, 200}}, {Diamond, 30}},
};
// Five events are built from this one table, each with its own eventDecor from 1 to 5, so a change
// to a row reaches all five.
constexpr Offer OTHER_SEASONS[] = {
    // In each season the EventItem is another thing to gather.
    {0, 1, {{EventItem, 10}}, {Cookie, 15}},
    {1, 1, {{EventItem, 10}}, {Wool, 3}},
    {2, 1, {{EventItem, 20}}, {Bed, 1}},
    {3, 1, {{EventItem, 20}}, {Iron_Boots, 1}},
    {4, 1, {{EventItem, 20}}, {Cooked_Porkchop, 5}},
    {5, 1, {{EventItem, 30}}, {Obsidian, 10}},
    {6, 1, {{EventItem, 30}}, {Iron_Sword, 1}},
    {7, 1, {{EventItem, 20}}, {Furnace, 1}},
    {8, 1, {{EventItem, 50}}, {Diamond, 20}},
    {9, 1, {{EventItem, 50}}, {Coin, 300}},
    {10, 1, {{EventItem, 50}}, {Saddle, 1}},
    {11, 1, {{EventItem, 75}}, {Diamond, 30}},
    {12, 1, {{EventItem, 75}}, {Golden_Sword, 1}},
    {13, 1, {{EventItem, 100}}, {Enchantment_Table, 1}},
    {14, 1, {{EventItem, 100}}, {Diamond_Sword, 1}},
};

// For EventItem the decor of the row is ignored and eventDecor is used: {EventItem, 10} with
// eventDecor 5 becomes exactly 10 of EventItem with decor 5. Other items keep their own, so the
// Glass of CHRISTMAS_BELLS stays at 16.
Goods ToGoods(const Stack& stack, int eventDecor) {
  const int decor = stack.Id == EventItem ? eventDecor : stack.Decor;
  return {ItemSet::GetItem(stack.Id, decor), stack.Min, stack.Max, stack.Enchanted};
}

std::vector<Bargain> Bargains(std::span<const Offer> offers, int eventDecor = 0) {
  std::vector<Bargain> bargains;
  for (const Offer& offer : offers) {
    std::vector<Goods> price;
    // Leaves out a missing second price, so the list holds just what has to be paid: two entries
    // for Raw_Fish with Emerald, one for Wheat. Without the check, Air with an amount of 0 would
    // become part of the price.
    for (const Stack& stack : offer.Price)
      if (stack.Id != Air) price.push_back(ToGoods(stack, eventDecor));
    bargains.emplace_back(offer.Id, offer.Tier, std::move(price), ToGoods(offer.Obtain, eventDecor));
  }
  return bargains;
}

std::vector<Bargain> ShepherdsBargains() {
  std::vector<Bargain> bargains = Bargains(SHEPHERD);
  // The colour is both the decor of the wool and the offset of its id: colour 0 gets id 3 and
  // colour 15 gets id 18. These bargains follow the rows of SHEPHERD, at tier 2 and for 1 or 2
  // emeralds.
  for (int colour = 0; colour < 16; ++colour)
    bargains.emplace_back(3 + colour, 2, std::vector{ToGoods({Emerald, 1, 2}, 0)}, ToGoods({Wool, 1, 1, colour}, 0));
  return bargains;
}

// The goods are shared by all traders of one kind.
struct Trade {
  std::vector<Bargain> Goods;
  TraderConfiguration Configuration;

  // The configuration points at the member Goods, not at the parameter, which is gone after the
  // call. Reputation is not named here and stays 0.
  Trade(EntityId trader, int maxTier, std::vector<Bargain> goods, int tier = 1) : Goods(std::move(goods)) {
    Configuration = {.TraderId = trader, .Tier = tier, .MaxTraderTier = maxTier, .Bargains = &Goods};
  }
  // A copy would still point at the goods of its source. With the copy deleted there is no
  // implicit move either, so each Trade has to be built in place, as the tables below do.
  Trade(const Trade&) = delete;
};

}  // namespace

// The table is built at the first call, so its items are looked up then and not at program start.
// It lives until the program ends, so the reference and the pointer in it may be kept. Whoever
// asks for the same profession gets the same list of goods.
const TraderConfiguration& TraderSet::GetTraderConfiguration(EntityId profession) {
  // The second value is the highest tier. It is not worked out from the rows, so look at it, too,
  // when a table gets a row of a higher tier. The fourth is the tier to start from, 1 if left out.
  static const Trade trades[] = {
      {EntityId::Farmer, 4, Bargains(FARMER)},
      {EntityId::Fisherman, 2, Bargains(FISHERMAN)},
      {EntityId::Shepherd, 2, ShepherdsBargains()},
      {EntityId::Fletcher, 3, Bargains(FLETCHER)},
      {EntityId::Librarian, 6, Bargains(LIBRARIAN)},
      {EntityId::Cartographer, 4, Bargains(CARTOGRAPHER)},
      {EntityId::Cleric, 5, Bargains(CLERIC)},
      {EntityId::Armorer, 4, Bargains(ARMORER)},
      {EntityId::WeaponSmith, 3, Bargains(WEAPON_SMITH)},
      {EntityId::ToolSmith, 3, Bargains(TOOL_SMITH)},
      {EntityId::Butcher, 3, Bargains(BUTCHER)},
      {EntityId::Leatherworker, 3, Bargains(LEATHERWORKER)},
      {EntityId::Trader, 0, {}, 0},  // a villager without a profession
      {EntityId::TraderBaby, 0, {}, 0},
      {EntityId::CookieGood, 1, Bargains(COOKIE_GOOD)},
  };
  for (const Trade& trade : trades)
    if (trade.Configuration.TraderId == profession) return trade.Configuration;
  // An unknown profession gets this instead of a null: tier 0 and a pointer to an empty list. The
  // TraderId is Farmer, whatever was asked for.
  static const Trade nothing(EntityId::Farmer, 0, {}, 0);
  Core::DebugQel::LogError("Unhandled id - " + KitloCore::ToString(profession));
  return nothing.Configuration;
}

const TraderConfiguration& TraderSet::GetEventTraderConfiguration(SeasonEventType event) {
  using enum KitloCore::SeasonEventType;
  // The event is kept beside each Trade because all of them have the TraderId EventTrader and
  // could not be told apart by it. Events that use the same table still get separate lists, as the
  // decor of their EventItem differs.
  static const struct {
    SeasonEventType Event;
    Trade Offers;
  } trades[] = {
      {ChristmasBellsItemGathering, {EntityId::EventTrader, 3, Bargains(CHRISTMAS_BELLS, 0)}},
      {EasterEggsItemGathering, {EntityId::EventTrader, 3, Bargains(OTHER_SEASONS, 1)}},
      {ButterfliesItemGathering, {EntityId::EventTrader, 3, Bargains(OTHER_SEASONS, 2)}},
      {CocktailsItemGathering, {EntityId::EventTrader, 3, Bargains(OTHER_SEASONS, 3)}},
      {IceCreamsItemGathering, {EntityId::EventTrader, 3, Bargains(OTHER_SEASONS, 4)}},
      {HalloweenMobsAndItemGathering, {EntityId::EventTrader, 3, Bargains(OTHER_SEASONS, 5)}},
  };
  for (const auto& trade : trades)
    if (trade.Event == event) return trade.Offers.Configuration;
  // Built only when an event without an entry is first asked for. Callers get an empty list, and
  // each such call logs an error.
  static const Trade nothing(EntityId::EventTrader, 0, {}, 0);
  Core::DebugQel::LogError("Unhandled SeasonEventType - " + KitloCore::ToString(event));
  return nothing.Configuration;
}

}  // namespace Qel::Quarvo
