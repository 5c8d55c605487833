/*
 * Turns an item laid into the table into three enchantment offers and trades one of them for
 * levels and lapis. Laying the item in calls MakeOffers, which looks in the player's data for a
 * record of the same kind of item and number of bookshelves, and rolls and stores a new one if
 * there is none. The offers are then copied from that record into _enchants, and _seed names the
 * record. An offer must be selected before GetEnchantedItem or Enchant can give anything.
 * Enchanting removes the record, so the next item of that kind is rolled afresh.
 */
#include "mechanics/stations/EnchantmentTable.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "engine/base/Random.h"
#include "items/EnchantSet.h"
#include "items/ItemSet.h"
#include "mechanics/stations/Slots.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::EnchantmentTableRecords;
using KitloCore::EnchantRecord;

constexpr int MOST_BOOKSHELVES = 15, MOST_ROLLS = 100;

// The ring around the table, two blocks away.
constexpr Vector3i RING[] = {{-2, 0, -1}, {-2, 0, 0}, {-2, 0, 1},  {-2, 0, 2}, {-1, 0, 2}, {0, 0, 2},
                             {1, 0, 2},   {2, 0, 2},  {2, 0, 1},   {2, 0, 0},  {2, 0, -1}, {2, 0, -2},
                             {1, 0, -2},  {0, 0, -2}, {-1, 0, -2}, {-2, 0, -2}};

// The traits of an item by which a player's offers are remembered, besides the number of bookshelves.
EnchantmentTableRecords SelectorOf(const Item& item) {
  // Armor, swords and tools go by type and material, so two swords alike in both share a record
  // whatever else differs. Bows, crossbows and tridents go by item id alone. What reaches the
  // default keeps ItemId::Void and no type, so all such items share one record for each number of
  // bookshelves.
  EnchantmentTableRecords selector{.ItemId = ItemId::Void};
  const ItemProperties& p = item.ItemProperties;
  if (item.ItemId == ItemId::Book) {
    selector.ItemId = ItemId::Book;
    return selector;
  }
  switch (EnchantSet::GetItemType(item)) {
    case EnchantSet::ItemType::Armor:
      selector.ArmorType = p.Armor.ArmorType;
      break;
    case EnchantSet::ItemType::Sword:
      selector.WeaponType = p.Weapon.WeaponType;
      break;
    case EnchantSet::ItemType::Tool:
      selector.ToolType = p.Tool.ToolType;
      break;
    case EnchantSet::ItemType::Bow:
    case EnchantSet::ItemType::Crossbow:
    case EnchantSet::ItemType::Trident:
      selector.ItemId = item.ItemId;
      return selector;
    default:
      return selector;
  }
  selector.ItemMaterial = p.ItemMaterial();
  return selector;
}

bool IsFor(const EnchantmentTableRecords& a, const EnchantmentTableRecords& b) {
  return a.BookshelfCount == b.BookshelfCount && a.ItemId == b.ItemId && a.ItemMaterial == b.ItemMaterial &&
         a.ArmorType == b.ArmorType && a.ToolType == b.ToolType && a.WeaponType == b.WeaponType;
}

// Also true for a record without any offers, since all_of holds for an empty list. MakeOffers
// relies on this to enter its rolling loop with a fresh selector.
bool OffersNothing(const EnchantmentTableRecords& record) {
  return std::ranges::all_of(record.Enchants, &std::vector<EnchantElement>::empty, &EnchantRecord::Enchantments);
}

}  // namespace

EnchantmentTable::EnchantmentTable(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData,
                                   const std::string& blockName)
    : ITileEntity(dimension, worldPos, blockName), _container(container) {}

// --- Slots

int EnchantmentTable::AddSourceItem(IPlayerController& player, const ItemPtr& sourceItem) {
  if (_sourceItem || !sourceItem || sourceItem->StackCount() < 1) return 0;
  // The slot gets a copy of one piece, and the caller takes the answered number off his own stack.
  // The slot must be filled before MakeOffers, which reads _sourceItem.
  _sourceItem = sourceItem->Clone();
  _sourceItem->SetStackCount(1);
  _sourceItem->SetBackpackId(SourceItemId);
  MakeOffers(player.PlayerData());
  return 1;
}

ItemPtr EnchantmentTable::TakeSourceItem() {
  // The offers go with their item, but the player's record stays, so a like item brings the same
  // ones back.
  ClearOffers();
  return std::exchange(_sourceItem, nullptr);
}

int EnchantmentTable::AddSupply(const ItemPtr& supplyItem, int count) {
  const int added = supplyItem ? AddToSlot(_supplyItem, *supplyItem, count) : 0;
  if (added > 0) _supplyItem->SetBackpackId(SupplyItemId);
  return added;
}

ItemPtr EnchantmentTable::TakeSupplyItem() { return std::exchange(_supplyItem, nullptr); }

std::vector<ItemPtr> EnchantmentTable::TakeContents() {
  std::vector<ItemPtr> all{TakeSourceItem(), TakeSupplyItem()};
  std::erase(all, nullptr);
  return all;
}

void EnchantmentTable::ClearOffers() {
  _enchants = {};
  _selectedEnchant = -1;
}

// --- Offers

// A shelf counts when the space before it is free. Two above one another count twice.
int EnchantmentTable::CountBookshelves() const {
  const IWorld& world = *_container.World();
  const auto idAt = [&](Vector3i step) { return world.GetBlock(Dimension(), WorldPos() + step).ItemId(); };
  int count = 0;
  for (Vector3i step : RING) {
    // Straight and diagonal cells have one cell exactly between them and the table: (2, 0, 2)
    // looks at (1, 0, 1). A cell such as (2, 0, 1) has none and is counted without this look.
    // Anything but air at either height rules out both shelves of that cell.
    const bool isStraight = step.x == 0 || step.z == 0 || std::abs(step.x) == std::abs(step.z);
    const Vector3i between(step.x / 2, 0, step.z / 2), up(0, 1, 0);
    if (isStraight && (idAt(between) != ItemId::Air || idAt(between + up) != ItemId::Air)) continue;
    count += int(idAt(step) == ItemId::Bookshelf) + int(idAt(step + up) == ItemId::Bookshelf);
  }
  // Sixteen cells at two heights could give 32, but the level formula in MakeOffers sees at most
  // 15.
  return std::min(count, MOST_BOOKSHELVES);
}

void EnchantmentTable::MakeOffers(KitloCore::PlayerData& player) {
  using namespace Core::RandomManager;
  // Cleared first, so that the early return for a negative enchantability leaves no offers behind.
  ClearOffers();
  EnchantmentTableRecords selector = SelectorOf(*_sourceItem);
  selector.BookshelfCount = CountBookshelves();
  std::erase_if(player.EnchantmentTables, &OffersNothing);  // old saves remember such rolls
  auto known = std::ranges::find_if(player.EnchantmentTables,
                                    [&](const EnchantmentTableRecords& record) { return IsFor(record, selector); });
  if (known == player.EnchantmentTables.end()) {
    const int enchantability = EnchantSet::GetEnchantability(*_sourceItem);
    if (enchantability < 0) return;
    // Without bookshelves rods and shields often get nothing at first.
    for (int tries = 0; OffersNothing(selector); ++tries) {
      // Nothing has been stored at this point, so laying the item in again starts a new series of
      // rolls.
      if (tries == MOST_ROLLS) return ClearOffers();
      selector.Enchants.clear();
      _enchants = {};
      selector.Seed = Next(1000000);
      // The seed settles only the three levels; the bonus and the enchantments come from the
      // shared generator. The seed alone could therefore not bring an offer back, and the record
      // keeps the enchantments themselves.
      Engine::Random seeded(uint64_t(selector.Seed));
      const int shelves = selector.BookshelfCount;
      int base = seeded.Next(1, 9);
      base += seeded.Next(0, shelves + 1) + shelves / 2;
      // With 15 shelves and draws of 5 and 10, base is 5 + 10 + 7 = 22 and the levels are 7, 15
      // and 30. Without shelves a base of 5 gives 1, 4 and 5.
      const int levels[] = {std::max(base / 3, 1), 2 * base / 3 + 1, std::max(base, 2 * shelves)};
      const int bonus = Next(enchantability / 4 + 1) + Next(enchantability / 4 + 1) + 1;
      // Filled in order, because RollOffer compares its candidates with the offers already in
      // _enchants.
      for (size_t i = 0; i < _enchants.size(); ++i) _enchants[i] = RollOffer(levels[i], bonus);
      for (const auto& offer : _enchants) selector.Enchants.push_back(*offer);
    }
    player.EnchantmentTables.push_back(selector);
    // push_back may move the records, which makes the old iterator useless.
    known = player.EnchantmentTables.end() - 1;
  }
  // The cost is in no record: it is an offer's number among those that hold something.
  _seed = known->Seed;
  _enchants = {};
  int cost = 0;
  for (size_t i = 0; i < std::min(known->Enchants.size(), _enchants.size()); ++i) {
    _enchants[i] = known->Enchants[i];
    // If the first and third offer hold something and the second does not, the costs are 1, 0 and
    // 2.
    _enchants[i]->EnchantmentCost = known->Enchants[i].Enchantments.empty() ? 0 : ++cost;
  }
}

// No two offers hold the same enchantment at the same level, and none holds what excludes each other.
EnchantRecord EnchantmentTable::RollOffer(int level, int bonus) const {
  using namespace Core::RandomManager;
  EnchantRecord offer{.EnchantmentRequiredLevel = level};
  // Each chosen enchantment is put on this copy, so the next round asks for candidates for an item
  // that already carries it.
  const ItemPtr enchanted = _sourceItem->Clone();
  // Varies the power by up to 15 percent either way, with middle values likelier than the
  // extremes. Level 30 and bonus 5 give 35 for two draws of 0.5, and 30 for two draws of 0.
  const float spread = 1 + (NextFloat() + NextFloat() - 1) * 0.15f;
  int power = std::max(Engine::RoundToInt(spread * float(level + bonus)), 1);
  do {
    std::vector<EnchantElement> candidates = EnchantSet::GetPosibleEnchants(*enchanted, power, false);
    // Within this offer a type may appear once, at whatever level. Against earlier offers only the
    // same type at the same level is barred, so a higher level of it may still come.
    std::erase_if(candidates, [&](const EnchantElement& candidate) {
      const auto isTaken = [&](const EnchantRecord& other, bool anyLevel) {
        return std::ranges::any_of(other.Enchantments, [&](const EnchantElement& taken) {
          return taken.EnchantmentType == candidate.EnchantmentType && (anyLevel || taken.Level == candidate.Level);
        });
      };
      return isTaken(offer, true) ||
             std::ranges::any_of(_enchants, [&](const auto& earlier) { return earlier && isTaken(*earlier, false); });
    });
    const EnchantElement* chosen = EnchantSet::Roll(candidates);
    // This can happen in the first round already, and the offer then stays empty.
    if (!chosen) break;
    offer.Enchantments.push_back(*chosen);
    EnchantSet::EnchantItem(*enchanted, chosen->EnchantmentType, chosen->Level);
    // A book gets one enchantment. Other items go on with a chance of (power + 1) / 50: 62 percent
    // at power 30, then 32 percent at 15.
    if (_sourceItem->ItemId == ItemId::Book || NextFloat() > float(power + 1) / 50) break;
    power /= 2;
  } while (true);
  return offer;
}

// --- Enchanting

ItemPtr EnchantmentTable::GetEnchantedItem() const {
  // In survival something must lie in the supply slot, but whether it and the player's levels
  // suffice is checked only in Enchant. A preview can thus show what the player cannot pay for.
  if (!_sourceItem || _selectedEnchant < 0 || (!_supplyItem && _container.GameData()->IsSurvival())) return nullptr;
  const auto& offer = _enchants.at(size_t(_selectedEnchant));
  if (!offer || offer->Enchantments.empty()) return nullptr;
  ItemPtr result =
      _sourceItem->ItemId == ItemId::Book ? ItemSet::GetItemClone(ItemId::Enchanted_Book, 0) : _sourceItem->Clone();
  for (const EnchantElement& element : offer->Enchantments)
    EnchantSet::EnchantItem(*result, element.EnchantmentType, element.Level);
  result->SetBackpackId(EnchantedItemId);
  return result;
}

ItemPtr EnchantmentTable::Enchant(IPlayerController& player) {
  ItemPtr result = GetEnchantedItem();
  if (!result || !IsRegistered()) return nullptr;
  // This refers into _enchants, so whatever needs the offer has to come before ClearOffers.
  const EnchantRecord& offer = *_enchants[size_t(_selectedEnchant)];
  const bool isFree = _container.GameData()->IsCreative();
  ItemPtr usedSupply;
  if (!isFree) {
    IPlayerStats* stats = player.PlayerStats();
    const int left = _supplyItem->StackCount() - offer.EnchantmentCost;
    // The last refusal stands before the first payment, so a null result has changed nothing.
    if (!stats || stats->Level() < offer.EnchantmentRequiredLevel || left < 0) return nullptr;
    // The full required level is paid, while EnchantmentCost counts pieces of supply: with 5
    // pieces and a cost of 3, 2 stay in the slot.
    stats->PayLevel(offer.EnchantmentRequiredLevel);
    usedSupply = _supplyItem->Clone();
    usedSupply->SetStackCount(offer.EnchantmentCost);
    if (left > 0)
      _supplyItem->SetStackCount(left);
    else
      _supplyItem = nullptr;
  }
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter()) {
    const int levels = isFree ? 0 : offer.EnchantmentRequiredLevel, lapis = isFree ? 0 : offer.EnchantmentCost;
    statistic->SendEnchanting(*result, "Enchantment_Table", Analytics::ItemActionType::Enchant, levels, lapis);
  }
  std::erase_if(player.PlayerData().EnchantmentTables,
                [&](const EnchantmentTableRecords& record) { return record.Seed == _seed; });
  _sourceItem = nullptr;
  ClearOffers();
  // Raised last, so a listener that reads the table finds the slots and offers as they are after
  // the enchantment.
  if (usedSupply) OnSupplyUse.Raise(*usedSupply);
  return result;
}

void EnchantmentTable::OnRegistered() {
  ITileEntity::OnRegistered();
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowEnchantmentTableEffect(WorldPos());
}

void EnchantmentTable::OnUnregistered() {
  ITileEntity::OnUnregistered();
  if (IParticleManager* particles = _container.ParticleManager()) particles->RemoveEnchantmentTableEffect(WorldPos());
}

void EnchantmentTable::Write(ByteWriter& payload) const { payload.Write(TileName); }

void EnchantmentTable::Read(uint8_t, ByteReader& payload) { TileName = payload.Read<std::string>(); }

}  // namespace Qel::Quarvo
