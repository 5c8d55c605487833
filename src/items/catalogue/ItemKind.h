// One row of the item tables: an item and its variants, each of which becomes a prototype. The tables stand in the
// order in which the creative inventory shows them. Only the tables and the catalogue include this.
#pragma once

#include <optional>
#include <span>

#include "items/ItemContainerType.h"
#include "items/ItemProperties.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

struct ItemKind {
  KitloCore::ItemId Id;
  uint8_t FirstDecor = 0, LastDecor = 0;
  std::optional<bool> IsBlock;  // ids below 256 are blocks
  int MaxStackCount = 64;
  int BurningTime = 0;  // ticks in a furnace
  int Experience = 0;
  ItemContainerType Container = ItemContainerType::None;
  uint8_t Height = 15, Width = 15;  // of the placed block, in sixteenths minus one
  ToolProperties Tool;
  WeaponProperties Weapon;
  ArmorProperties Armor;
  FoodProperties Food;
  PotionProperties Potion;
  EnchantElement Enchantment;
};

using Group = ItemContainerType;

// The row of a new tool: it does full damage and is not worn.
constexpr ItemKind Tool(ItemKind kind, ToolType type, ItemMaterial material, float damage, float durability) {
  kind.MaxStackCount = 1;
  kind.Tool = {type, material, damage, damage, durability, durability};
  return kind;
}
constexpr ItemKind Weapon(ItemKind kind, WeaponType type, ItemMaterial material, float damage, float durability) {
  kind.MaxStackCount = 1;
  kind.Weapon = {type, material, damage, damage, durability, durability};
  return kind;
}
constexpr ItemKind Armor(ItemKind kind, ArmorType type, ItemMaterial material, float durability, int defense) {
  kind.MaxStackCount = 1;
  kind.Armor = {type, material, durability, durability, defense};
  return kind;
}

namespace ItemKinds {
std::span<const ItemKind> Foods();
std::span<const ItemKind> Equipment();
std::span<const ItemKind> Decorations();
std::span<const ItemKind> Blocks();
std::span<const ItemKind> Others();
std::span<const ItemKind> Mechanisms();
std::span<const ItemKind> Unlisted();  // given, dropped or thrown, but in no list
}  // namespace ItemKinds

}  // namespace Qel::Quarvo
