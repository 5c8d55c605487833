/*
 * Treats an item as a tool, a weapon or armour, whichever part has a type other than None, and
 * hides that choice from callers. Getters ask the tool first, then the weapon, then mostly the
 * armour, and fall back to a neutral value, while SetDurability writes to every part present. The
 * WearOf functions only compute what an action costs; Item rolls the chance and subtracts the
 * points.
 */
#include "items/ItemProperties.h"

#include <algorithm>

#include "blocks/Block.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

bool ItemsWearOut() {
  const IGameSettings* settings = IServiceLocator::Instance ? IServiceLocator::Instance->GameSettings() : nullptr;
  // Items wear out unless settings exist and say otherwise, so code that runs without a service
  // locator sees normal wear.
  return !settings || settings->ItemDurability();
}

template <class Part>
void SetPart(Part& part, float value) {
  // With wear switched off, any write fills the part up to its maximum, which also restores an
  // item that was damaged before. A part without a maximum takes the value as it is.
  part.Durability = part.MaxDurability > 0 && !ItemsWearOut() ? part.MaxDurability : value;
}

float WearOf(const ToolProperties& tool, ItemAction action, BlockData block) {
  ToolType type = tool.ToolType;
  switch (action) {
    case ItemAction::Breaking:
      // The comparison depends on the order of ToolType: every type declared after FlintAndSteel
      // breaks blocks at no cost. A new tool's place in the enum therefore decides whether it
      // wears here.
      if (type == ToolType::Bucket || type > ToolType::FlintAndSteel) return 0;
      // A block that gives way at once costs nothing.
      return block.Block().IsBreakingInstantly(nullptr, type, WeaponType::None, tool.ItemMaterial) ? 0 : 1;
    case ItemAction::Tilling:
      return type == ToolType::Hoe ? 1 : 0;
    case ItemAction::Hitting:
      if (type == ToolType::Hoe) return 1;
      // Hitting with these tools costs double what a hoe pays.
      return type == ToolType::Axe || type == ToolType::Pickaxe || type == ToolType::Shovel ? 2 : 0;
    case ItemAction::Shearing:
      return type == ToolType::Shears ? 1 : 0;
    case ItemAction::Using:
      return type == ToolType::FlintAndSteel ? 1 : 0;
    default:
      return 0;
  }
}

float WearOf(const WeaponProperties& weapon, ItemAction action, BlockData block) {
  WeaponType type = weapon.WeaponType;
  switch (action) {
    case ItemAction::Firing:
      // Everything but a sword pays for firing. WearOfUse has ruled out None before, so an item
      // that is no weapon does not end up here.
      return type == WeaponType::Sword ? 0 : 1;
    case ItemAction::Hitting:
      return type == WeaponType::Sword ? 1 : type == WeaponType::Trident ? 2 : 0;
    case ItemAction::Breaking:
      if (type != WeaponType::Sword) return 0;
      // Digging with a sword costs 2, twice as much as hitting with it.
      return block.Block().IsBreakingInstantly(nullptr, ToolType::None, type, weapon.ItemMaterial) ? 0 : 2;
    default:
      return 0;
  }
}

}  // namespace

Engine::Rgba8 PotionProperties::Color() const {
  switch (PotionType) {
    case PotionType::WaterBottle:
      return {71, 255, 255};
    case PotionType::Akward:
    case PotionType::Thick:
    case PotionType::Mundane:
      return {0, 58, 255};
    case PotionType::Regeneration:
      return {255, 17, 224};
    case PotionType::Swiftness:
      return {0, 224, 245};
    case PotionType::FireResistance:
      return {255, 234, 0};
    case PotionType::Poison:
      return {0, 248, 0};
    case PotionType::Healing:
      return {255, 35, 82};
    case PotionType::NightVision:
      return {0, 30, 255};
    case PotionType::Weakness:
      return {129, 132, 133};
    case PotionType::Strength:
      return {161, 9, 9};
    case PotionType::Slowness:
      return {68, 115, 153};
    case PotionType::Leaping:
      return {0, 148, 21};
    case PotionType::Harming:
      return {41, 14, 109};
    case PotionType::WaterBreathing:
      return {83, 92, 156};
    case PotionType::Invisibility:
      return {105, 108, 110};
    // None, Experience, Decay and Haste have no case above and come out white.
    default:
      return {255, 255, 255};
  }
}

std::string PotionProperties::ToString() const { return KitloCore::ToString(PotionType) + "#" + std::to_string(Lvl); }

bool EnchantProperties::Contains(EnchantmentType type) const {
  return std::ranges::find(Enchantments, type, &EnchantElement::EnchantmentType) != Enchantments.end();
}

// The order of the enchantments does not matter: equal sizes and a match for each element are
// enough. This relies on neither list holding the same element twice.
bool EnchantProperties::IsSame(const std::vector<EnchantElement>& other) const {
  return Enchantments.size() == other.size() && std::ranges::all_of(Enchantments, [&](const EnchantElement& element) {
           return std::ranges::find(other, element) != other.end();
         });
}

// Two enchantments read like "+FrostWalker#2+FrostWalker#1", each with its own plus sign, type and
// level.
std::string EnchantProperties::ToString() const {
  if (Enchantments.empty()) return "Empty";
  std::string text;
  for (const EnchantElement& element : Enchantments) {
    text += "+" + KitloCore::ToString(element.EnchantmentType) + "#" + std::to_string(element.Level);
  }
  return text;
}

float ItemProperties::Durability() const {
  if (Tool.ToolType != ToolType::None) return Tool.Durability;
  if (Weapon.WeaponType != WeaponType::None) return Weapon.Durability;
  // An item without any part reports 1 here and in MaxDurability, so it does not look broken and
  // the ratio of the two is full.
  return Armor.ArmorType != ArmorType::None ? Armor.Durability : 1;
}

float ItemProperties::UnbreakingChance() const {
  if (Tool.ToolType != ToolType::None) return Tool.UnbreakingChance;
  // The armour is not checked for a type, so an item with no part at all gets the value stored in
  // its Armor.
  return Weapon.WeaponType != WeaponType::None ? Weapon.UnbreakingChance : Armor.UnbreakingChance;
}

float ItemProperties::MaxDurability() const {
  if (Tool.ToolType != ToolType::None) return Tool.MaxDurability;
  if (Weapon.WeaponType != WeaponType::None) return Weapon.MaxDurability;
  return Armor.ArmorType != ArmorType::None ? Armor.MaxDurability : 1;
}

KitloCore::ItemMaterial ItemProperties::ItemMaterial() const {
  if (Tool.ToolType != ToolType::None) return Tool.ItemMaterial;
  if (Weapon.WeaponType != WeaponType::None) return Weapon.ItemMaterial;
  return Armor.ArmorType != ArmorType::None ? Armor.ItemMaterial : ItemMaterial::None;
}

// Enchantments count in this value, while MaxDamage returns the bare field of the part. Armour has
// no say in either, so it hits with 1 like any other item.
float ItemProperties::Damage() const {
  if (Tool.ToolType != ToolType::None) return Enchantment.ModifiedDemage(Tool);
  return Weapon.WeaponType != WeaponType::None ? Enchantment.ModifiedDemage(Weapon) : 1;
}

float ItemProperties::MaxDamage() const {
  if (Tool.ToolType != ToolType::None) return Tool.MaxDamage;
  return Weapon.WeaponType != WeaponType::None ? Weapon.MaxDamage : 1;
}

bool ItemProperties::SetDurability(float value) {
  const bool isTool = Tool.ToolType != ToolType::None, isWeapon = Weapon.WeaponType != WeaponType::None,
             isArmor = Armor.ArmorType != ArmorType::None;
  if (isTool) SetPart(Tool, value);
  if (isWeapon) SetPart(Weapon, value);
  if (isArmor) SetPart(Armor, value);
  // False means that nothing was stored; Item::SetDurability then raises no events.
  return isTool || isWeapon || isArmor;
}

float ItemProperties::WearOfUse(ItemAction action, BlockData block) const {
  if (Tool.ToolType != ToolType::None) return WearOf(Tool, action, block);
  return Weapon.WeaponType != WeaponType::None ? WearOf(Weapon, action, block) : 0;
}

// Meant for armour, which OnRecieveHit checks beforehand. An anvil takes a third of the maximum,
// so 80 points of 240, and other hits cost 1 whatever their strength.
float ItemProperties::WearOfHit(DamageType damage) const {
  if (damage == DamageType::Magma && Enchantment.Contains(EnchantmentType::FrostWalker)) return 0;
  return damage == DamageType::Anvil ? Armor.MaxDurability / 3 : 1;
}

}  // namespace Qel::Quarvo
