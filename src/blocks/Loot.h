// The rows of a loot table, and what changes the roll for the player who digs, kills or fishes.
#pragma once

#include <array>
#include <initializer_list>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class Item;

enum class LootType {
  Common,      // a number of items
  Uncommon,    // one, with a second chance by Looting
  Rare,        // one; Looting makes it likelier
  Equiped,     // one that its bearer used
  Experience,  // points
};

enum class FortuneType { None, Multiplayer, Additional, Chance };  // what Fortune does: times, plus, likelier

struct LootItem {
  KitloCore::ItemId Id = ItemId::Air;
  uint8_t DecorId = 0;
  int MinCount = 1, MaxCount = 1;
  int ExpMinCount = 0, ExpMaxCount = 0;  // points, instead of a number of items; for Experience
  float Probability = 1;
  LootType Type = LootType::Common;
  FortuneType Fortune = FortuneType::None;
  const Quarvo::Item* Item = nullptr;  // instead of the one that the catalogue has for the id
};

struct LootData {  // rolled row by row
  static constexpr size_t CAPACITY = 7;
  std::array<LootItem, CAPACITY> LootItems;
  size_t Count = 0;

  constexpr LootData(std::initializer_list<LootItem> items) {
    for (const LootItem& item : items) LootItems[Count++] = item;
  }
  constexpr const LootItem* begin() const { return LootItems.data(); }
  constexpr const LootItem* end() const { return LootItems.data() + Count; }
};

struct Looter {  // who digs, kills or fishes
  const Quarvo::Item* ItemInHand = nullptr;
  bool SilkTouchEnabled = false;
  int FortuneLvl = 0;
  int FortuneMultiplyer = 1;
  int CommonDrop = 0;  // bonus by the Looting enchantment, as the next three
  float UncommonDrop = 0, RareDrop = 0, EquipmentDrop = 0;
};

}  // namespace Qel::Quarvo
