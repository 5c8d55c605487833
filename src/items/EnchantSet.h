// Which enchantments there are, who may carry them, and how they come onto an item: offered at the enchanting table,
// rolled for loot and trades, merged on the anvil.
#pragma once

#include <span>
#include <vector>

#include "items/Item.h"

namespace Qel::Quarvo::EnchantSet {

QEL_ENUM(ItemType, int32_t, Armor = 0, Sword = 1, Bow = 2, Tool = 3, FishingRod = 4, Anything = 5, Crossbow = 6,
         Trident = 7)

struct Enchant {
  struct EnchantingLevel {  // the range of enchanting power that offers a level
    uint8_t MelMin = 0, MelMax = 0;
  };

  KitloCore::EnchantmentType EnchantmentType = EnchantmentType::None;
  int MaxLevel = 0;                             // that an anvil reaches
  std::span<const ItemId> Applies;              // items that can have the enchantment
  int MultiplyerItem = 0, MultiplayerBook = 0;  // cost on the anvil, from an item or a book
  bool CopiesAllowed = false;

  EnchantSet::ItemType ItemType = ItemType::Anything;  // where the table offers it
  int Weight = 0;                                      // weight in the random choice of an enchanting table
  bool Treasure = false;                               // only found, never offered
  EnchantingLevel EnchantingLevels[5] = {};            // 1, 2, ...; the rest is empty
};

const Enchant& GetEnchantData(EnchantmentType type);  // an empty one for None and unknown types
ItemType GetItemType(const Item& item);
int GetEnchantability(const Item& item);  // -1: not at a table
bool IsEnchantmentSource(const Item& item);
bool IsEnchantmentFuel(const Item& item);

// Whether the enchantment may join those in `data`; without it: the item's own.
bool IsCompatible(const Item& item, const std::vector<EnchantElement>& data, EnchantmentType sacrifice);
bool IsCompatible(const Item& item, EnchantmentType enchantment);
std::vector<const Enchant*> GetEnchantmentWeight(const Item& item, bool includeTreasure);  // that fit it, at any power
// The enchantments that an enchanting power offers: each type once, with its highest level.
std::vector<EnchantElement> GetPosibleEnchants(const Item& item, int power, bool treasure);
// Draws one of the candidates by its weight; never a treasure. Null: there is none.
const EnchantElement* Roll(const std::vector<EnchantElement>& candidates);

// Merges enchantments as an anvil does: equal levels make the next one, else the higher one stays. `data` is the list
// to change; the target tells what fits.
void AddEnchant(const Item& target, std::vector<EnchantElement>& data, EnchantmentType sacrifice, int level);
void EnchantItem(Item& target, EnchantmentType enchantment, int level);
void EnchantItem(Item& target, const Item& sacrifice);

void SetEnchants(Item& item, int enchantmentLevel, bool treasure);  // as if from an enchanting table
void SetRandomEnchant(Item& item);                                  // a single weak one
// The enchanted book that a plain one becomes. It keeps name and enchantments; anvils take no other books.
ItemPtr BindBook(const Item& book);

}  // namespace Qel::Quarvo::EnchantSet
