/*
 * Fills a chest by rolling on a table of rows. GetItems takes the table of the given list and
 * rolls on it two to four times. Each roll walks the groups of the table, draws once for each
 * group and turns a winning row into a new stack. The stacks of all rolls gather in one vector,
 * which Roll also reads back to keep the groups that always add from doing so twice.
 */
#include "generation/population/ChestLootGenerator.h"

#include <algorithm>
#include <array>
#include <span>

#include "core/RandomManager.h"
#include "items/EnchantSet.h"
#include "items/ItemSet.h"

namespace Qel::Quarvo::ChestLootGenerator {

namespace {

// Lies above 1, so that no real chance can equal it. Roll compares for equality and then makes no
// draw.
constexpr float ALWAYS = 2;
constexpr int MIN_ROLLS = 2, MAX_ROLLS = 4;

// A row of the loot tables for chests. Each roll gives every group its chance to add one of its rows. A group that
// always adds, adds all of them, but only once to a chest.
struct LootRow {
  // Rows of one group must stand next to each other: Roll cuts the table where the number changes,
  // and a scattered group would be drawn several times.
  int Group;
  // Roll reads it from the first row of a group only, so the other rows just repeat it.
  float Probability;  // chance of the whole group in each roll
  KitloCore::ItemId ItemId;
  // Both ends can come up.
  int MinCount, MaxCount;
  int MaxRandomDecor = 0;         // number of variants to choose from; 0: the plain one
  bool AddRandomEnchant = false;  // only books have it
};

// Group 2 has nine rows, so each of them has 0.2564 / 9, about 2.8 percent in a roll. The sapling
// comes in one of six variants, 0 to 5.
constexpr LootRow VILLAGE[] = {
    {0, 0.5985f, ItemId::Apple, 1, 3},
    {0, 0.5985f, ItemId::Bread, 1, 3},
    {1, 0.4513f, ItemId::Iron_Ingot, 1, 5},
    {2, 0.2564f, ItemId::Iron_Sword, 1, 1},
    {2, 0.2564f, ItemId::Iron_Pickaxe, 1, 1},
    {2, 0.2564f, ItemId::Iron_Helmet, 1, 1},
    {2, 0.2564f, ItemId::Iron_Chestplate, 1, 1},
    {2, 0.2564f, ItemId::Iron_Leggings, 1, 1},
    {2, 0.2564f, ItemId::Iron_Boots, 1, 1},
    {2, 0.2564f, ItemId::Sapling, 3, 7, 6},
    {2, 0.2564f, ItemId::Obsidian, 3, 7},
    {2, 0.2564f, ItemId::Gold_Ingot, 1, 3},
    {3, 0.1621f, ItemId::Diamond, 1, 3},
    {3, 0.1621f, ItemId::Saddle, 1, 1},
    {4, 0.057f, ItemId::HorseArmorIron, 1, 1},
    {4, 0.057f, ItemId::HorseArmorGolden, 1, 1},
    {4, 0.057f, ItemId::HorseArmorDiamond, 1, 1},
};
constexpr LootRow NETHER[] = {
    {0, 0.49f, ItemId::Gold_Ingot, 1, 3},         {1, 0.353f, ItemId::Saddle, 1, 1},
    {2, 0.291f, ItemId::HorseArmorGolden, 1, 1},  {3, 0.19f, ItemId::Diamond, 1, 3},
    {3, 0.19f, ItemId::Nether_Wart_Item, 3, 7},   {3, 0.19f, ItemId::Iron_Ingot, 1, 5},
    {3, 0.19f, ItemId::Flint_and_Steel, 1, 1},    {3, 0.19f, ItemId::HorseArmorIron, 1, 1},
    {3, 0.19f, ItemId::Golden_Sword, 1, 1},       {3, 0.19f, ItemId::Golden_Chestplate, 1, 1},
    {4, 0.118f, ItemId::HorseArmorDiamond, 1, 1}, {5, 0.08f, ItemId::Obsidian, 2, 4},
};
// The row with Air halves the chance of the pickaxe beside it, from 0.07 to 0.035 in a roll.
// Golden apples are in groups 4 and 10, which are drawn apart, so one roll can give both.
constexpr LootRow MINESHAFT[] = {
    {0, 0.784f, ItemId::Rail, 4, 8},          {1, 0.657f, ItemId::Torch, 1, 16},
    {2, 0.45f, ItemId::Bread, 1, 3},          {3, 0.32f, ItemId::Coal, 3, 8},
    {3, 0.32f, ItemId::Beetroot_Seeds, 2, 4}, {3, 0.32f, ItemId::Melon_Seeds, 2, 4},
    {3, 0.32f, ItemId::Pumpkin_Seeds, 2, 4},  {3, 0.32f, ItemId::Iron_Ingot, 1, 5},
    {4, 0.282f, ItemId::Golden_Apple, 1, 1},  {5, 0.271f, ItemId::Activator_Rail, 1, 4},
    {5, 0.271f, ItemId::Detector_Rail, 1, 4}, {5, 0.271f, ItemId::Powered_Rail, 1, 4},
    {6, 0.17f, ItemId::Lapis_Lazuli, 4, 9},   {6, 0.17f, ItemId::Redstone, 4, 9},
    {6, 0.17f, ItemId::Gold_Ingot, 1, 3},     {7, 0.141f, ItemId::Book, 1, 1, 0, true},
    {8, 0.105f, ItemId::Diamond, 1, 2},       {9, 0.07f, ItemId::Air, 0, 0},
    {9, 0.07f, ItemId::Iron_Pickaxe, 1, 1},   {10, 0.014f, ItemId::Golden_Apple, 1, 1},
};
// Also the base of JUNGLE_PYRAMID: a further group here needs its probability there.
constexpr LootRow DESERT_PYRAMID[] = {
    {0, 0.784f, ItemId::Bone, 4, 6},
    {1, 0.628f, ItemId::Rotten_Flesh, 3, 7},
    {2, 0.602f, ItemId::Gold_Ingot, 2, 7},
    {3, 0.445f, ItemId::Iron_Ingot, 1, 5},
    {4, 0.155f, ItemId::Diamond, 1, 3},
    {4, 0.155f, ItemId::Saddle, 1, 1},
    {5, 0.105f, ItemId::Emerald, 1, 3},
    {6, 0.054f, ItemId::Book, 1, 1, 0, true},
    {6, 0.054f, ItemId::HorseArmorIron, 1, 1},
    {6, 0.054f, ItemId::HorseArmorGolden, 1, 1},
    {6, 0.054f, ItemId::HorseArmorDiamond, 1, 1},
};
// The groups need not be in order of their chances, as each has a draw of its own: 0.097 for group
// 4 is followed by 0.29 for group 5.
constexpr LootRow DUNGEON[] = {
    {0, 0.578f, ItemId::Bone, 1, 10},          {0, 0.578f, ItemId::Gunpowder, 1, 10},
    {0, 0.578f, ItemId::Rotten_Flesh, 1, 10},  {0, 0.578f, ItemId::String, 1, 10},
    {1, 0.353f, ItemId::Wheat, 1, 4},          {1, 0.353f, ItemId::Bread, 1, 1},
    {2, 0.274f, ItemId::Coal, 1, 4},           {2, 0.274f, ItemId::Redstone, 1, 4},
    {3, 0.188f, ItemId::Beetroot_Seeds, 2, 4}, {3, 0.188f, ItemId::Melon_Seeds, 2, 4},
    {3, 0.188f, ItemId::Pumpkin_Seeds, 2, 4},  {3, 0.188f, ItemId::Bucket, 1, 1},
    {3, 0.188f, ItemId::Iron_Ingot, 1, 4},     {4, 0.097f, ItemId::Gold_Ingot, 1, 4},
    {5, 0.29f, ItemId::Saddle, 1, 1},          {6, 0.222f, ItemId::HorseArmorIron, 1, 1},
    {6, 0.222f, ItemId::Golden_Apple, 1, 1},   {7, 0.151f, ItemId::HorseArmorGolden, 1, 1},
    {7, 0.151f, ItemId::Book, 1, 1, 0, true},  {8, 0.077f, ItemId::HorseArmorDiamond, 1, 1},
    {9, 0.031f, ItemId::Golden_Apple, 1, 1},
};
// The first roll adds the golden apple for certain, and later rolls find it there and leave it
// out.
constexpr LootRow IGLOO[] = {
    {0, ALWAYS, ItemId::Golden_Apple, 1, 1},  {1, 0.743f, ItemId::Coal, 1, 4},
    {1, 0.743f, ItemId::Apple, 1, 3},         {2, 0.579f, ItemId::Wheat, 2, 3},
    {2, 0.579f, ItemId::Gold_Nugget, 1, 3},   {2, 0.579f, ItemId::Rotten_Flesh, 1, 1},
    {3, 0.149f, ItemId::Stone_Pickaxe, 1, 1}, {4, 0.077f, ItemId::Emerald, 1, 1},
};

// The loot of jungle pyramids: as in the desert, a little less often.
constexpr auto JUNGLE_PYRAMID = [] {
  // Indexed by group number, 0 to 6. The diamond of group 4, for example, goes from 0.155 to
  // 0.153. As the table is built at compile time, a group beyond the end does not compile.
  constexpr float PROBABILITIES[] = {0.693f, 0.605f, 0.58f, 0.433f, 0.153f, 0.104f, 0.053f};
  auto rows = std::to_array(DESERT_PYRAMID);
  for (LootRow& row : rows) row.Probability = PROBABILITIES[row.Group];
  return rows;
}();

std::span<const LootRow> TableOf(LootTableList list) {
  switch (list) {
    case LootTableList::Nether:
      return NETHER;
    case LootTableList::Igloo:
      return IGLOO;
    case LootTableList::DesertPyramid:
      return DESERT_PYRAMID;
    case LootTableList::JunglePyramid:
      return JUNGLE_PYRAMID;
    case LootTableList::Mineshaft:
      return MINESHAFT;
    case LootTableList::Dungeons:
      return DUNGEON;
    // Every list without a table of its own gets the loot of villages.
    default:
      return VILLAGE;
  }
}

void AddItem(const LootRow& row, std::vector<ItemPtr>& items) {
  if (row.ItemId == ItemId::Air) return;  // a row without an item: the roll found nothing
  ItemPtr item =
      ItemSet::GetItemClone(row.ItemId, row.MaxRandomDecor ? Core::RandomManager::Next(row.MaxRandomDecor) : 0);
  if (row.AddRandomEnchant) {
    // The enchantment has to be on the item before BindBook, whose result then takes the place of
    // the item.
    EnchantSet::SetRandomEnchant(*item);
    item = EnchantSet::BindBook(*item);
  }
  // Comes last because the book may have been replaced above. The upper bound is raised by one so
  // that MaxCount itself can be drawn: 1 and 3 give 1, 2 or 3.
  item->SetStackCount(Core::RandomManager::Next(row.MinCount, row.MaxCount + 1));
  items.push_back(std::move(item));
}

void Roll(std::span<const LootRow> table, std::vector<ItemPtr>& items) {
  while (!table.empty()) {
    // The group at the front reaches up to the first row with another number. It is cut off below,
    // so the table shrinks with each pass and the loop ends.
    auto end = std::ranges::find_if(table, [&](const LootRow& row) { return row.Group != table[0].Group; });
    auto group = table.first(size_t(end - table.begin()));
    table = table.subspan(group.size());
    // No draw here: each row is added unless the chest already has that item in its plain variant,
    // whichever roll or group it came from.
    if (group[0].Probability == ALWAYS) {
      for (const LootRow& row : group)
        if (std::ranges::none_of(items,
                                 [&](const ItemPtr& item) { return item->ItemId == row.ItemId && !item->DecorId; }))
          AddItem(row, items);
    } else if (Core::RandomManager::NextFloat() <= group[0].Probability) {
      // Within a group that has won, all rows are equally likely.
      AddItem(group[size_t(Core::RandomManager::Next(int(group.size())))], items);
    }
  }
}

}  // namespace

std::vector<ItemPtr> GetItems(LootTableList lootTableList) {
  std::vector<ItemPtr> items;
  // A whole set of rolls can find nothing: in a village one roll misses all five groups in about
  // 13 percent of cases, two in a row in about 1.7 percent. Then a new set is rolled. A table must
  // therefore hold at least one row that can give an item, or this would not end.
  while (items.empty())
    for (int rolls = Core::RandomManager::Next(MIN_ROLLS, MAX_ROLLS + 1); rolls > 0; --rolls)
      Roll(TableOf(lootTableList), items);
  return items;
}

}  // namespace Qel::Quarvo::ChestLootGenerator
