// The sorts of rounds: snowballs, eggs and beds, islands in the sky. Times, prices and loot are tuned here.
#include <algorithm>
#include <random>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/messages/SetupMessages.h"
#include "tools/standin/RoundsGame.h"

namespace Qel::Tools {

using namespace KitloCore;

namespace {

constexpr double MINUTE = 60;
constexpr uint8_t HEALING = 9, SWIFTNESS = 6, ANY = 0;  // decor of potions, and of items without colours
constexpr size_t MOST_PLACES = 256;                     // of any kind in one map

template <class Init>
Init ReadInit(std::span<const uint8_t> bytes) {
  Init init;
  init.Deserialize(bytes);
  return init;
}

// --- Snowballs

class Snowballs final : public RoundsGame {
 public:
  // The base class is built before _map, so it can still read the spawn points; only afterwards is
  // the map moved away. Eggs and Sky rely on the same order.
  Snowballs(const HelloMessage& hello, std::span<const uint8_t> init, InitSnowballFightMessage map)
      : RoundsGame(hello, init, map.TeamSpawnPoints, 8 * MINUTE), _map(std::move(map)) {
    for (const DropPointData& point : _map.DropPoints) {
      _sources.push_back({.Place = point.DropPosition, .Item = Things(ItemId::Snowball, 4), .Interval = 8, .Most = 16});
      _sources.push_back(
          {.Place = point.DropPosition, .Item = Things(ItemId::Potion, 1, HEALING), .Interval = 30, .Most = 1});
    }
  }

 protected:
  void SendInit(RoundsPlayer& player) override {
    // A copy is filled in, because _map stays as the first player's game sent it. The timeout is
    // the server's own SILENCE, so that both ends give up a link after the same time.
    InitSnowballFightMessage room = _map;
    room.ReconnectTimeoutInSec = SILENCE;
    room.RoomSize = ROOM_SIZE;
    room.TeamsCount = TeamsCount();
    player.Link->Send(room);
  }
  void Begin() override {
    // The first drop is due one interval after the start of the round, not after the room was
    // made: if it begins at 100, snowballs are due at 108 and potions at 130.
    for (Source& source : _sources) source.Next = Now() + source.Interval;
  }
  void Equip(Fighter& fighter) override { Give(fighter, Things(ItemId::Snowball, 16)); }
  void Run() override {
    for (Source& source : _sources) Pour(source);
  }
  float HarmOf(const HitMessage&) const override { return 3; }

 private:
  const InitSnowballFightMessage _map;
  std::vector<Source> _sources;
};

// --- Eggs and beds

constexpr uint8_t HIGHEST_TIER = 3, PRICES[] = {10, 20, 40, 0};  // of the next tier, in the goods of the distributor

ItemId ItemOf(EntityId distributor) {  // for maps that do not name the item
  return distributor == EntityId::DistributorDiamond ? ItemId::Diamond
         : distributor == EntityId::DistributorGold  ? ItemId::Gold_Ingot
                                                     : ItemId::Iron_Ingot;
}

// In seconds. Eggs overwrites the interval of the map with this one; an item that is neither
// diamond nor gold counts as iron.
uint8_t IntervalOf(ItemId kind) { return kind == ItemId::Diamond ? 20 : kind == ItemId::Gold_Ingot ? 8 : 2; }

// Count and price are narrowed to a byte, so both must stay within 0 to 255: 256 would become 0.
MinigameShopItem Good(ItemId kind, int count, ItemId currency, int price, uint8_t decor = ANY) {
  return {.ItemId = kind,
          .DecorId = decor,
          .StackCount = uint8_t(count),
          .CurrencyItemId = currency,
          .Price = uint8_t(price)};
}

std::vector<MinigameShopItem> Goods() {
  using enum ItemId;
  MinigameShopItem wool = Good(Wool, 16, Iron_Ingot, 4);
  wool.DecorDependsOnTeam = true;
  MinigameShopItem strong = Good(Potion, 1, Gold_Ingot, 6, HEALING);  // food would not heal: health is the server's
  strong.PotionLvl = 2;
  return {wool,
          Good(Wooden_Planks, 16, Gold_Ingot, 4),
          Good(Glass, 8, Iron_Ingot, 12),
          Good(Sandstone, 12, Iron_Ingot, 16),
          Good(Ladder, 8, Iron_Ingot, 4),
          Good(Obsidian, 4, Diamond, 4),
          Good(Wooden_Sword, 1, Iron_Ingot, 5),
          Good(Stone_Sword, 1, Iron_Ingot, 10),
          Good(Iron_Sword, 1, Gold_Ingot, 7),
          Good(Diamond_Sword, 1, Diamond, 5),
          Good(Bow, 1, Gold_Ingot, 12),
          Good(Arrow, 8, Gold_Ingot, 2),
          Good(Snowball, 8, Iron_Ingot, 8),
          Good(Shears, 1, Iron_Ingot, 20),
          Good(Iron_Pickaxe, 1, Iron_Ingot, 20),
          Good(Diamon_Pickaxe, 1, Gold_Ingot, 12),
          Good(Iron_Axe, 1, Iron_Ingot, 20),
          Good(Leather_Cap, 1, Iron_Ingot, 8),
          Good(Leather_Tunic, 1, Iron_Ingot, 16),
          Good(Leather_Pants, 1, Iron_Ingot, 14),
          Good(Leather_Boots, 1, Iron_Ingot, 8),
          Good(Iron_Helmet, 1, Gold_Ingot, 8),
          Good(Iron_Chestplate, 1, Gold_Ingot, 16),
          Good(Diamond_Chestplate, 1, Diamond, 10),
          Good(Diamond_Leggings, 1, Diamond, 8),
          Good(Potion, 1, Gold_Ingot, 3, HEALING),
          strong,
          Good(Potion, 1, Gold_Ingot, 4, SWIFTNESS)};
}

// Each team has an object in _room.Eggs, and its dead may come back until that breaks. _room is
// both the message for those who enter and the state of the round: SetTier writes into it, so a
// player who comes later sees the raised distributors.
class Eggs final : public RoundsGame {
 public:
  static constexpr uint8_t TO_RESURRECT = 5;  // s

  Eggs(const HelloMessage& hello, std::span<const uint8_t> init, InitEggWarsMessage map)
      : RoundsGame(hello, init, map.TeamSpawnPoints, 25 * MINUTE), _room(std::move(map)) {
    _room.Goods = Goods();
    _room.ResurectTimeout = TO_RESURRECT;
    _room.ReconnectTimeoutInSec = SILENCE;
    _room.RoomSize = ROOM_SIZE;
    _room.TeamsCount = TeamsCount();
    for (DistributorData& distributor : _room.Distributors) {
      distributor.MaxTier = HIGHEST_TIER;
      if (distributor.Item == ItemId::Air) distributor.Item = ItemOf(distributor.Id);
      distributor.DropInterval = IntervalOf(distributor.Item);
      // The source has no item yet. SetTier finds it by the index of its distributor and fills it
      // in, so it must be in the list first. Tiers above the highest are cut, or PRICES would be
      // read past its end: a map with tier 7 starts at 3.
      _sources.push_back({.Place = distributor.DropPosition, .Interval = double(distributor.DropInterval)});
      SetTier(distributor, std::min(distributor.Tier, HIGHEST_TIER));
    }
  }

 protected:
  void SendInit(RoundsPlayer& player) override { player.Link->Send(_room); }
  void Begin() override {
    for (Source& source : _sources) source.Next = Now() + source.Interval;
  }
  void Run() override {
    for (Source& source : _sources) Pour(source);
    // A wish to come back waits here until TO_RESURRECT has passed since the death. Who died at
    // 100 and asked at 101 returns in the first run from 105 on; who asked at 110 returns in the
    // next run.
    for (auto& [user, fighter] : Fighters()) {
      if (!fighter.WantsBack || !fighter.Plays() || Now() - fighter.DiedAt < TO_RESURRECT) continue;
      fighter.WantsBack = false;
      SetHealth(fighter, FULL_HEALTH);
    }
  }
  void OnCameBack(RoundsPlayer& player) override {
    // While his link was lost he could not be told which eggs broke, so he now hears of all of
    // them.
    for (const BrokenEggMessage& broken : _broken) player.Link->Send(broken);
  }
  void OnDied(Fighter&) override {}  // he may ask to come back; his team is out when its object breaks

  bool MayChange(const RoundsPlayer& player, const SetBlockMessage& change) override {
    // The cell of an egg has its own rule and skips that of the base class: a living player of
    // another team may change it, its own team may not.
    const auto egg = EggAt(change.WorldPos);
    return egg == _room.Eggs.end() ? RoundsGame::MayChange(player, change)
                                   : IsAlive(player) && egg->first != player.Hello.Team;
  }

  void OnChanged(const RoundsPlayer& player, const SetBlockMessage& change) override {
    // An egg counts as broken when its cell gets a block other than Furniture. Changes without
    // block data are passed over, and so is a team that is already in _broken, so that each break
    // is told once.
    const auto egg = EggAt(change.WorldPos);
    if (egg == _room.Eggs.end() || !change.CurrentBlock.BlockData ||
        ItemId(change.CurrentBlock.BlockData->ItemId) == ItemId::Furniture ||
        std::ranges::find(_broken, egg->first, &BrokenEggMessage::LosingTeam) != _broken.end())
      return;
    _broken.push_back({.KillingTeam = player.Hello.Team, .LosingTeam = egg->first});
    SendToAll(_broken.back());
    PutOut(egg->first);
  }

  void Handle(RoundsPlayer& player, std::span<const uint8_t> bytes) override {
    const auto type = MessageType(bytes[1]);
    Fighter* fighter = FindFighter(player.UserId);
    if (type == MessageType::Resurrect) {
      // Only the dead can ask. A wish stored while he lives would bring him back after a later
      // death without his asking.
      if (fighter && fighter->Health <= 0) fighter->WantsBack = true;
    } else if (type == MessageType::UpgradeDistributor) {
      UpgradeDistributorMessage wanted;
      wanted.Deserialize(bytes);
      if (fighter && fighter->Plays() && IsRunning()) Upgrade(*fighter, wanted.Distributor);
    } else {
      RoundsGame::Handle(player, bytes);
    }
  }

 private:
  std::map<Team, Vector3i>::const_iterator EggAt(Vector3i place) const {
    // An entry stays after its egg has broken, so a match says where an egg belongs, not that it
    // still stands. That is why OnChanged looks into _broken too.
    return std::ranges::find(_room.Eggs, place, [](const auto& entry) { return entry.second; });
  }

  void SetTier(DistributorData& distributor, uint8_t tier) {
    // `distributor` must be an element of _room.Distributors and not a copy: its distance from the
    // start of that list is the index of its source. The tier is also the size of the stack that
    // the source gives.
    distributor.Tier = distributor.StackCount = tier;
    distributor.UpgradeCost = PRICES[tier];
    _sources[size_t(&distributor - _room.Distributors.data())].Item =
        Things(distributor.Item, tier, distributor.DecorId);
  }

  // Raises the tier of a distributor. The player has paid for the tier after the one that he saw; if another was faster
  // he gets that back.
  void Upgrade(Fighter& fighter, const DistributorData& seen) {
    const auto found = std::ranges::find(_room.Distributors, seen.Position, &DistributorData::Position);
    // Pay stands last, so nothing is taken when an earlier check fails. The check against
    // HIGHEST_TIER also keeps the index into PRICES in range. From tier 0 to 3 a distributor costs
    // 10 + 20 + 40 = 70.
    if (found == _room.Distributors.end() || seen.Tier > found->Tier || seen.Tier >= HIGHEST_TIER ||
        !fighter.Backpack.Pay(found->Item, PRICES[seen.Tier]))
      return;
    // Two players see tier 1 and both pay 20. The first raises it to 2; for the second the found
    // tier is 2 and the seen one 1, so he gets his 20 back and the tier stays.
    if (found->Tier != seen.Tier) return Give(fighter, Things(found->Item, PRICES[seen.Tier], found->DecorId));
    SetTier(*found, uint8_t(seen.Tier + 1));
    SendToAll(UpgradeDistributorMessage{.UserId = fighter.UserId, .Distributor = *found});
  }

  InitEggWarsMessage _room;
  std::vector<Source> _sources;  // of the distributors, in their order
  std::vector<BrokenEggMessage> _broken;
};

// --- Islands in the sky

struct Loot {
  ItemId Kind;
  int Least, Most;
  // Both ends count: Stone_Sword, from Low to Middle, is found in chests of these two rarities and
  // not in those of High.
  ChestRarity From, To;
};
constexpr int STACKS[] = {0, 5, 6, 7};  // stacks in a chest, besides blocks to build with
// If a rarity matched fewer rows than STACKS asks for, its chests would get fewer stacks. Low has
// 9 rows for 5 stacks, Middle 11 for 6, High 10 for 7.
constexpr Loot LOOT[] = {
    {ItemId::Wooden_Sword, 1, 1, ChestRarity::Low, ChestRarity::Low},
    {ItemId::Stone_Sword, 1, 1, ChestRarity::Low, ChestRarity::Middle},
    {ItemId::Leather_Cap, 1, 1, ChestRarity::Low, ChestRarity::Low},
    {ItemId::Leather_Tunic, 1, 1, ChestRarity::Low, ChestRarity::Low},
    {ItemId::Leather_Pants, 1, 1, ChestRarity::Low, ChestRarity::Middle},
    {ItemId::Leather_Boots, 1, 1, ChestRarity::Low, ChestRarity::Middle},
    {ItemId::Stone_Pickaxe, 1, 1, ChestRarity::Low, ChestRarity::Low},
    {ItemId::Snowball, 4, 12, ChestRarity::Low, ChestRarity::Middle},
    {ItemId::Potion, 1, 1, ChestRarity::Low, ChestRarity::Middle},
    {ItemId::Iron_Pickaxe, 1, 1, ChestRarity::Middle, ChestRarity::Middle},
    {ItemId::Iron_Sword, 1, 1, ChestRarity::Middle, ChestRarity::High},
    {ItemId::Iron_Helmet, 1, 1, ChestRarity::Middle, ChestRarity::High},
    {ItemId::Iron_Chestplate, 1, 1, ChestRarity::Middle, ChestRarity::High},
    {ItemId::Bow, 1, 1, ChestRarity::Middle, ChestRarity::High},
    {ItemId::Arrow, 8, 16, ChestRarity::Middle, ChestRarity::High},
    {ItemId::Potion, 1, 2, ChestRarity::High, ChestRarity::High},
    {ItemId::Diamond_Sword, 1, 1, ChestRarity::High, ChestRarity::High},
    {ItemId::Diamond_Chestplate, 1, 1, ChestRarity::High, ChestRarity::High},
    {ItemId::Diamond_Leggings, 1, 1, ChestRarity::High, ChestRarity::High},
    {ItemId::Diamond_Boots, 1, 1, ChestRarity::High, ChestRarity::High},
};

class Sky final : public RoundsGame {
 public:
  static constexpr double REFILL = 4 * MINUTE;
  static constexpr int SLOTS = 27;  // of a chest

  Sky(const HelloMessage& hello, std::span<const uint8_t> init, InitSkyWarsMessage map)
      : RoundsGame(hello, init, map.TeamSpawnPoints, 12 * MINUTE), _map(std::move(map)) {
    // The world must know the chests before the round begins, because FillChests passes over
    // places where World holds none. They are empty until then.
    for (const auto& [place, rarity] : _map.Chests) World.AddChest(place);
  }

 protected:
  bool IsSameMap(std::span<const uint8_t> init) const override {  // the chests come in any order
    const auto other = ReadInit<InitSkyWarsMessage>(init);
    return other.TeamSpawnPoints == _map.TeamSpawnPoints && other.Chests == _map.Chests;
  }
  void SendInit(RoundsPlayer& player) override {
    InitSkyWarsMessage room{.TeamSpawnPoints = _map.TeamSpawnPoints, .MultiplayerType = MultiplayerType::SkyWars};
    room.ReconnectTimeoutInSec = SILENCE;
    room.RoomSize = ROOM_SIZE;
    room.TeamsCount = TeamsCount();
    player.Link->Send(room);
  }
  void Begin() override { FillChests(); }
  void Run() override {
    if (_areRefilled || PlayedFor() < REFILL) return;
    _areRefilled = true;
    FillChests();
    for (auto& [user, player] : Players())  // they may still move items in a chest as it was
      player.Corrected = RoundsClock::now();
  }

 private:
  int Between(int least, int most) { return std::uniform_int_distribution(least, most)(_chance); }

  void FillChests() {
    for (const auto& [place, rarity] : _map.Chests) {
      // This only reads: it gives the present contents as a message. Loot is added to them, so
      // what players left in the chest stays, and Apply then stores the whole. If that is refused,
      // nobody is told of it.
      std::optional<UpdateChestMessage> chest = World.Refill(place, DimensionType::Upper);
      if (!chest) continue;  // somebody has dug it
      AddLoot(chest->Items, rarity);
      if (World.Apply(*chest)) SendToColumn(*chest, RoundsWorld::ColumnOf(place, chest->Dimension));
    }
  }

  // Puts loot into free slots of a chest. There are always blocks, so that everybody can leave his island.
  void AddLoot(std::vector<MinigameItem>& items, ChestRarity rarity) {
    std::vector<Loot> kinds;
    std::ranges::copy_if(LOOT, std::back_inserter(kinds),
                         [&](const Loot& loot) { return loot.From <= rarity && rarity <= loot.To; });
    // To shuffle and then cut draws without repetition: a Middle chest keeps 6 different rows of
    // its 11. A chest of rarity None matches no row and gets just the blocks that are added below.
    std::ranges::shuffle(kinds, _chance);
    kinds.resize(std::min(kinds.size(), size_t(STACKS[int(rarity)])));
    kinds.push_back({rarity == ChestRarity::High ? ItemId::Stone : ItemId::Wooden_Planks, 16, 32, rarity, rarity});
    std::vector<int> slots;
    // Loot needs slots of its own: of two items with the same slot, InSlots would keep just the
    // later one when the chest is stored.
    for (int slot = 0; slot < SLOTS; ++slot)
      if (std::ranges::find(items, slot, &MinigameItem::BackpackId) == items.end()) slots.push_back(slot);
    std::ranges::shuffle(slots, _chance);
    kinds.resize(std::min(kinds.size(), slots.size()));
    for (const Loot& loot : kinds) {
      items.push_back(Things(loot.Kind, Between(loot.Least, loot.Most), loot.Kind == ItemId::Potion ? HEALING : ANY));
      items.back().SetBackpackId(slots.back());
      slots.pop_back();
    }
  }

  const InitSkyWarsMessage _map;
  bool _areRefilled = false;
  std::mt19937 _chance{std::random_device()()};
};

// --- Maps from outside

bool IsGood(Vector3i place) { return RoundsWorld::IsPlace(place, DimensionType::Upper); }

// This bounds the number of places as well: the keys are teams from 1 to 8, so there are at most
// eight entries, and Make needs no MOST_PLACES for spawns and eggs. An empty map passes.
bool AreGood(const std::map<Team, Vector3i>& places) {
  return std::ranges::all_of(places, [](const auto& entry) {
    return entry.first >= Team::Team_1 && entry.first <= Team::Team_8 && IsGood(entry.second);
  });
}

bool AreSpawns(const std::map<Team, Vector3i>& places) { return places.size() >= 2 && AreGood(places); }

}  // namespace

// Builds the round that fits the sort in the hello and the map in `init`, or returns null when the
// two do not agree or a place is out of range. The constructors take the map as it is, so new
// rules for maps belong here. `init` must have at least two bytes, since the second is the type.
std::shared_ptr<RoundsGame> RoundsGame::Make(const HelloMessage& hello, std::span<const uint8_t> init, double haste) {
  std::shared_ptr<RoundsGame> game;
  const MultiplayerType sort = hello.MultiplayerType;
  const auto type = MessageType(init[1]);
  if (sort == MultiplayerType::SnowballFight && type == MessageType::InitSnowballFight) {
    auto map = ReadInit<InitSnowballFightMessage>(init);
    const bool isGood = AreSpawns(map.TeamSpawnPoints) && map.DropPoints.size() <= MOST_PLACES &&
                        std::ranges::all_of(map.DropPoints, IsGood, &DropPointData::DropPosition);
    if (isGood) game = std::make_shared<Snowballs>(hello, init, std::move(map));
  } else if ((sort == MultiplayerType::EggWars || sort == MultiplayerType::BedWars) &&
             type == MessageType::InitEggWars) {
    auto map = ReadInit<InitEggWarsMessage>(init);
    // Eggs and beds share one message and one class, so the sort named in the map must also agree
    // with the hello.
    const bool isGood = AreSpawns(map.TeamSpawnPoints) && AreGood(map.Eggs) && map.MultiplayerType == sort &&
                        map.Distributors.size() <= MOST_PLACES &&
                        std::ranges::all_of(map.Distributors, IsGood, &DistributorData::DropPosition);
    if (isGood) game = std::make_shared<Eggs>(hello, init, std::move(map));
  } else if (sort == MultiplayerType::SkyWars && type == MessageType::InitSkyWars) {
    auto map = ReadInit<InitSkyWarsMessage>(init);
    const bool isGood =
        AreSpawns(map.TeamSpawnPoints) && map.Chests.size() <= MOST_PLACES &&
        std::ranges::all_of(map.Chests, [](const auto& chest) {
          // The rarity later serves as an index into STACKS, so a value outside the enum has to be
          // stopped here.
          return IsGood(chest.first) && chest.second >= ChestRarity::None && chest.second <= ChestRarity::High;
        });
    if (isGood) game = std::make_shared<Sky>(hello, init, std::move(map));
  }
  // Set after the constructor has run, so the constructors above cannot make use of it.
  if (game) game->_haste = haste;
  return game;
}

}  // namespace Qel::Tools
