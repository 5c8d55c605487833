/*
 * Changes a stack and tells its listeners, copies it, and compares it with others. Wear takes one
 * path: Use and OnRecieveHit ask ItemProperties for the points, chance may spare the item, and
 * SetDurability stores the result before it raises the events. Copies start from ItemFields alone,
 * so whatever Item itself adds begins fresh.
 */
#include "items/Item.h"

#include "blocks/BlockSet.h"
#include "core/RandomManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"

namespace Qel::Quarvo {

namespace {

// With a chance of 0.75, a draw of 0.8 wears the item and a draw of 0.5 spares it.
bool Wears(float unbreakingChance) { return Core::RandomManager::NextFloat() >= unbreakingChance; }

}  // namespace

void Item::SetStackCount(int value) {
  _stackCount = value;
  OnStackCountChanged.Raise(*this);
}

void Item::SetDurability(float value) {
  if (!ItemProperties.SetDurability(value)) return;
  OnDurabilityChange.Raise(*this);
  // The durability is read back instead of testing `value`, because the properties may store the
  // maximum in its place when items do not wear out.
  if (ItemProperties.Durability() <= 0) OnItemBroken.Raise(*this);
}

void Item::Use(ItemAction action, BlockData onWichUsed, const GameData& game) {
  if (game.IsCreative() || !RulesOf(game).ToolsWear) return;
  bool isTool = ItemProperties.Tool.ToolType != ToolType::None;
  if (!isTool && ItemProperties.Weapon.WeaponType == WeaponType::None) return;
  const float unbreakingChance = ItemProperties.UnbreakingChance();
  // Weapons last longer: they wear only when the chance fails them twice.
  if (!Wears(unbreakingChance) || (!isTool && !Wears(unbreakingChance))) return;
  ChangeDurability(-ItemProperties.WearOfUse(action, onWichUsed));
}

void Item::OnRecieveHit(DamageType damage) {
  if (ItemProperties.Armor.ArmorType != ArmorType::None) Wear(ItemProperties.WearOfHit(damage));
}

void Item::Wear(float points) {
  // Zero points, as from Magma under FrostWalker, end here without a draw or an event.
  if (points > 0 && Wears(ItemProperties.UnbreakingChance())) ChangeDurability(-points);
}

ItemPtr Item::Clone() const {
  // The cast picks the constructor that takes only the fields. Count, maximum and BackpackId come
  // along, and MetaData is shared, not copied. A derived class must override this, or its clone is
  // a plain Item.
  auto clone = std::make_shared<Item>(static_cast<const ItemFields&>(*this));
  // These chances follow from the enchantments of whoever holds the item.
  clone->ItemProperties.Tool.UnbreakingChance = 0;
  clone->ItemProperties.Weapon.UnbreakingChance = 0;
  clone->ItemProperties.Armor.UnbreakingChance = 0;
  return clone;
}

ItemPtr Item::Clone(int decorId) const {
  ItemPtr clone = Clone();
  clone->DecorId = uint8_t(decorId);
  return clone;
}

ItemPtr Item::Clone(int decorId, std::shared_ptr<const ItemMetaData> metaData) const {
  ItemPtr clone = Clone(decorId);
  clone->MetaData = std::move(metaData);
  return clone;
}

bool Item::IsSameItem(const Item& other) const {
  return ItemId == other.ItemId && DecorId == other.DecorId && IsPotionsEqual(other) && IsEnchantEqual(other) &&
         ItemName == other.ItemName;
}

bool Item::IsPotionsEqual(const Item& other) const { return ItemProperties.Potion == other.ItemProperties.Potion; }

bool Item::IsEnchantEqual(const Item& other) const {
  return other.ItemProperties.Enchantment.IsSame(ItemProperties.Enchantment.Enchantments);
}

BlockData Item::MakeBlockData() const {
  constexpr int JOINED_EAST_AND_WEST = 5;
  // A pane gets its joints as additional data, and the item's height and width are left out.
  if (ItemId == ItemId::Glass_Pane) return BlockData(ItemId, DecorId).WithAdditional(JOINED_EAST_AND_WEST);
  return BlockData(ItemId, DecorId).WithHeight(Height).WithWidth(Width);
}

const Block& Item::BlockDataBlock() const { return BlockSet::GetBlock(ItemId, DecorId); }

std::string Item::ToString() const {
  return "{ ItemId: " + KitloCore::ToString(ItemId) + ", DecorId: " + std::to_string(DecorId) +
         ", BackpackId: " + std::to_string(_backpackId) + ", StackCount: " + std::to_string(_stackCount) +
         ", Potion: " + ItemProperties.Potion.ToString() + ", Enchantment: " + ItemProperties.Enchantment.ToString() +
         ",}";
}

// Armour is asked first here, while ItemProperties::ItemMaterial starts with the tool; the two can
// differ for an item with several parts.
ItemMaterial GetItemMaterial(const Item& item) {
  const ItemProperties& p = item.ItemProperties;
  if (p.Armor.ArmorType != ArmorType::None) return p.Armor.ItemMaterial;
  if (p.Weapon.WeaponType != WeaponType::None) return p.Weapon.ItemMaterial;
  return p.Tool.ToolType != ToolType::None ? p.Tool.ItemMaterial : ItemMaterial::None;
}

}  // namespace Qel::Quarvo
