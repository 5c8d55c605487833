/*
 * Works out what an anvil makes of a target and an optional sacrifice, and hands it over once.
 * GetResult builds the result on a copy, through Combine or Repair, and remembers it with its cost
 * and the number of pieces it takes. Use relies on that memory, so the slots must still be as
 * GetResult saw them. It then empties the slots and may wear the block, which goes through
 * AnvilManager to the world.
 */
#include "mechanics/stations/Anvil.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "core/RandomManager.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"
#include "helpers/values/Conversions.h"
#include "items/EnchantSet.h"
#include "mechanics/stations/Slots.h"
#include "native/BlockDatas.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/ISoundManager.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// PART_OF_A_PIECE is a share of the full durability, BONUS a share of what the target has left:
// 100 left counts as 112 when two items are combined.
constexpr float WEAR_CHANCE = 0.12f, PART_OF_A_PIECE = 0.25f, BONUS = 0.12f;
constexpr int LONGEST_NAME = 30;  // letters

// Other materials give Void, which an ordinary sacrifice does not equal, so Repair refuses them.
ItemId MaterialOf(const Item& item) {
  switch (item.ItemProperties.ItemMaterial()) {
    case ItemMaterial::Wooden:
      return ItemId::Wooden_Planks;
    case ItemMaterial::Stone:
      return ItemId::Cobblestone;
    case ItemMaterial::Iron:
      return ItemId::Iron_Ingot;
    case ItemMaterial::Dimond:
      return ItemId::Diamond;
    case ItemMaterial::Golden:
      return ItemId::Gold_Ingot;
    case ItemMaterial::Leather:
      return ItemId::Leather;
    default:
      return ItemId::Void;
  }
}

// Decides in GetResult whether a sacrifice is combined or tried as repair material; one of the
// three kinds is enough.
bool IsEquipment(const Item& item) {
  const ItemProperties& p = item.ItemProperties;
  return p.Armor.ArmorType != ArmorType::None || p.Tool.ToolType != ToolType::None ||
         p.Weapon.WeaponType != WeaponType::None;
}

}  // namespace

Anvil::Anvil(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName)
    : ITileEntity(dimension, worldPos, std::move(blockName)), _container(container) {}

// Changing a slot does not renew the remembered result, so GetResult has to be called again
// afterwards.
int Anvil::AddTarget(const ItemPtr& item, int count) { return item ? AddToSlot(_targetItem, *item, count) : 0; }
int Anvil::AddSacrifice(const ItemPtr& item, int count) { return item ? AddToSlot(_sacrificeItem, *item, count) : 0; }
ItemPtr Anvil::TakeTarget() { return std::exchange(_targetItem, nullptr); }
ItemPtr Anvil::TakeSacrifice() { return std::exchange(_sacrificeItem, nullptr); }

// The pending result is left out: it was made from these very items, and giving it back as well
// would double them.
std::vector<ItemPtr> Anvil::TakeContents() {
  std::vector<ItemPtr> all;
  for (ItemPtr* slot : {&_targetItem, &_sacrificeItem})
    if (*slot) all.push_back(std::move(*slot));
  return all;
}

// The item's own name goes before the localised one. GetResult compares the typed name with this
// shortened form, so a long name left as the field shows it is no rename.
std::string Anvil::GetItemName(const Item& item) const {
  std::string name = item.ItemName;
  const ILocalizationController* texts = _container.LocalizationController();
  if (name.empty() && texts) name = texts->GetDescription(item.ItemId, item.DecorId);
  return std::string(Engine::Trim(Engine::FirstLetters(name, LONGEST_NAME)));  // the cut may leave a blank at the end
}

ItemPtr Anvil::GetResult(const std::string& itemName, int& cost) {
  // Everything remembered is cleared first, so after a refusal Use finds no older result and the
  // cost stays 0.
  cost = _lastCost = _usedSacrifices = 0;
  _repairWithResources = false;
  _resultItem = nullptr;
  if (!_targetItem) return nullptr;
  const std::string name(Engine::Trim(itemName));
  const bool isRenamed = !name.empty() && name != GetItemName(*_targetItem);
  const bool isBound = _sacrificeItem && _sacrificeItem->ItemId == ItemId::Enchanted_Book;
  ItemPtr result =
      isBound && _targetItem->ItemId == ItemId::Book ? EnchantSet::BindBook(*_targetItem) : _targetItem->Clone();
  // Refers into the result, so the increment for a rename below comes on top of the penalty that
  // Combine or Repair has set.
  int& penalty = result->ItemProperties.Enchantment.WorkPenalty;
  if (_sacrificeItem) {
    const bool isCombined = IsEquipment(*_sacrificeItem) || _sacrificeItem->ItemId == ItemId::Enchanted_Book;
    // There is no second try: equipment that cannot be combined is not tested as material.
    if (!(isCombined ? Combine(*result, cost) : Repair(*result, cost))) return nullptr;
    if (isCombined) _usedSacrifices = 1;
    _repairWithResources = !isCombined;
    if (isRenamed) ++cost;
  } else {
    if (!isRenamed) return nullptr;
    // A rename alone costs twice the penalty, but at least one level: penalty 0 costs 1, penalty 3
    // costs 6.
    cost = std::max(2 * penalty, 1);
  }
  if (isRenamed) {
    result->ItemName = name;
    ++penalty;
  }
  _lastCost = cost;
  return _resultItem = result;
}

// Combines the item with a second one of its kind, or with an enchanted book.
bool Anvil::Combine(Item& result, int& cost) const {
  const Item &target = *_targetItem, &sacrifice = *_sacrificeItem;
  const ItemProperties &t = target.ItemProperties, &s = sacrifice.ItemProperties;
  const bool isSameKind = target.ItemId == sacrifice.ItemId;
  if (!isSameKind && sacrifice.ItemId != ItemId::Enchanted_Book) return false;
  if (target.StackCount() > 1) return false;  // one book does not enchant a whole stack
  // The enchantments are merged before the checks below, which need the outcome to see whether
  // anything was gained and what it costs.
  EnchantSet::EnchantItem(result, sacrifice);
  float durability = t.Durability();
  // With a maximum of 200, 100 and 50 left give 112 + 50 = 162, while 150 and 50 give 218 and are
  // cut to 200. A book leaves the durability as it was.
  if (isSameKind) durability = std::min(durability * (1 + BONUS) + s.Durability(), t.MaxDurability());
  const bool isMended = t.Durability() < t.MaxDurability() && durability > t.Durability();
  // Refuses when nothing is gained, neither durability nor a change in enchantments.
  if (!isMended && result.ItemProperties.Enchantment.IsSame(t.Enchantment.Enchantments)) return false;

  cost = t.Enchantment.WorkPenalty + s.Enchantment.WorkPenalty + (t.Durability() != t.MaxDurability() ? 2 : 0);
  const auto& merged = result.ItemProperties.Enchantment.Enchantments;
  // Only what the sacrifice brings is charged, by the level reached after merging: a multiplier of
  // 2 and a merged level of 3 cost 6. One that does not fit still costs 1.
  for (const EnchantElement& added : s.Enchantment.Enchantments) {
    auto found = std::ranges::find(merged, added.EnchantmentType, &EnchantElement::EnchantmentType);
    const bool fits = EnchantSet::IsCompatible(target, added.EnchantmentType) && found != merged.end();
    cost += fits ? EnchantSet::GetEnchantData(added.EnchantmentType).MultiplyerItem * found->Level : 1;
  }
  result.SetDurability(durability);
  // The larger penalty is doubled and one added, so work gets dearer each time: 1 and 3 give 7.
  result.ItemProperties.Enchantment.WorkPenalty =
      2 * std::max(t.Enchantment.WorkPenalty, s.Enchantment.WorkPenalty) + 1;
  return true;
}

// Repairs the item with the material it is made of: each piece mends a quarter.
bool Anvil::Repair(Item& result, int& cost) {
  const ItemProperties& t = _targetItem->ItemProperties;
  const float missing = t.MaxDurability() - t.Durability(), piece = t.MaxDurability() * PART_OF_A_PIECE;
  // Leaving at full durability also keeps the division below from meeting a piece of size 0.
  if (_sacrificeItem->ItemId != MaterialOf(*_targetItem) || missing <= 0) return false;
  // With 70 of 200 left, 130 is missing and a piece mends 50, so 2.6 is rounded up to 3 pieces. A
  // stack of only 2 is used up and mends to 170.
  _usedSacrifices = std::min(int(std::ceil(missing / piece)), _sacrificeItem->StackCount());
  cost = _usedSacrifices + t.Enchantment.WorkPenalty;
  result.SetDurability(std::min(t.Durability() + piece * float(_usedSacrifices), t.MaxDurability()));
  result.ItemProperties.Enchantment.WorkPenalty = 2 * t.Enchantment.WorkPenalty + 1;
  return true;
}

ItemPtr Anvil::Use() {
  // Taking the result out of its field means that a second call gets null.
  ItemPtr result = std::exchange(_resultItem, nullptr);
  if (!result || !IsRegistered()) return nullptr;
  // Must come before the slots are emptied, as it compares the result with both of them.
  Report(*result);
  // Stays 0 for a mere rename, which has no sacrifice.
  if (_usedSacrifices > 0) {
    if (_sacrificeItem->StackCount() > _usedSacrifices)
      _sacrificeItem->SetStackCount(_sacrificeItem->StackCount() - _usedSacrifices);
    else
      _sacrificeItem = nullptr;
  }
  _targetItem = nullptr;
  // Wear may unregister this anvil, so it comes last, when the slots are settled and only the
  // local result is still needed.
  if (Core::RandomManager::NextFloat() < WEAR_CHANCE) Wear();
  return result;
}

void Anvil::Report(const Item& result) const {
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  if (!statistic) return;
  using Action = Analytics::ItemActionType;
  auto report = [&](Action action) { statistic->SendEnchanting(result, "Anvil", action, _lastCost, 0); };
  const ItemProperties &before = _targetItem->ItemProperties, &now = result.ItemProperties;
  // One use may send several actions, for instance a repair and a rename, each with the whole
  // cost.
  if (now.Durability() > before.Durability()) report(Action::Repair);
  if (now.Enchantment.Enchantments != before.Enchantment.Enchantments)
    report(_sacrificeItem->ItemId == ItemId::Enchanted_Book ? Action::Enchant : Action::Enchant_Combine);
  if (result.ItemName != _targetItem->ItemName) report(Action::Rename);
}

void Anvil::Wear() {
  // The cast relies on the manager kept under ItemId::Anvil being an AnvilManager.
  auto* manager = static_cast<AnvilManager*>(_container.TileEntityManager()->GetTileEntityManager(ItemId::Anvil));
  manager->OnAnvilDamaged(Dimension(), WorldPos());
}

void Anvil::ApplyFalling(int damage) {
  // Read before Wear, which may turn the cell into air, so the sound is still that of the anvil.
  const BlockData block = _container.World()->GetBlock(Dimension(), WorldPos());
  const bool isWorn = Core::RandomManager::Next(0, 100) <= damage;
  if (isWorn) Wear();
  ISoundManager* sounds = _container.SoundsManager();
  if (!sounds) return;
  const Engine::Vec3 p = ToV3(WorldPos());
  isWorn ? sounds->PlayBlockDestroyed(block.Block(), p) : sounds->PlayBlockBuilt(block.Block(), p);
}

TileEntityPtr AnvilManager::Make(DimensionType dimension, Vector3i worldPos, BlockData, const std::string& name) {
  return std::make_shared<Anvil>(_container, dimension, worldPos, name);
}

void AnvilManager::OnAnvilDamaged(DimensionType dimension, Vector3i worldPos) {
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(dimension, worldPos);
  if (!IsStable(cell.Chunk) || cell.BlockData().ItemId() != ItemId::Anvil) return;
  BlockData worn = cell.BlockData();
  // DecorId counts the wear: 0 becomes 1, 1 becomes 2, and 2 would become 3, which means broken,
  // so the cell turns into air.
  worn.SetDecorId(uint8_t(worn.DecorId() + 1));
  const bool isBroken = worn.DecorId() > 2;
  if (isBroken) UnregisterEntity(dimension, worldPos);
  _container.World()->Apply(BlockChangedDataItem(cell, isBroken ? BlockDatas::AirBlock : worn));
}

}  // namespace Qel::Quarvo
