/*
 * Draws 200 chests from a loot table with a fixed seed and checks what turned up. The first test
 * goes through eight tables, each with an item that must appear and one that must not; the second
 * looks at the enchanted books of mineshafts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "core/RandomManager.h"
#include "generation/population/ChestLootGenerator.h"

namespace Qel::Quarvo {
namespace {

TEST(ChestLoot, EveryChestHoldsSomethingOfItsTable) {
  struct Case {
    LootTableList Table;
    ItemId Typical, Never;
  };
  for (Case c : {Case{LootTableList::Village, ItemId::Bread, ItemId::Bone},
                 {LootTableList::SwampHut, ItemId::Bread, ItemId::Bone},
                 {LootTableList::Nether, ItemId::Saddle, ItemId::Bread},
                 {LootTableList::Mineshaft, ItemId::Rail, ItemId::Bone},
                 {LootTableList::DesertPyramid, ItemId::Emerald, ItemId::Coal},
                 {LootTableList::JunglePyramid, ItemId::Emerald, ItemId::Coal},
                 {LootTableList::Dungeons, ItemId::Gunpowder, ItemId::Rail},
                 {LootTableList::Igloo, ItemId::Golden_Apple, ItemId::Saddle}}) {
    SCOPED_TRACE(ToString(c.Table));
    // Seeding for each table keeps a case from depending on how many numbers the cases before it
    // drew.
    Core::RandomManager::SetSeed(1);
    std::set<ItemId> seen;
    for (int chest = 0; chest < 200; ++chest) {
      auto items = ChestLootGenerator::GetItems(c.Table);
      EXPECT_FALSE(items.empty());
      for (const ItemPtr& item : items) {
        seen.insert(item->ItemId);
        EXPECT_GT(item->StackCount(), 0);
        EXPECT_LE(item->DecorId, 5);
      }
      auto isApple = [](const ItemPtr& item) { return item->ItemId == ItemId::Golden_Apple; };
      // Reads as: if this is an igloo, exactly one entry is a golden apple.
      EXPECT_TRUE(c.Table != LootTableList::Igloo || std::ranges::count_if(items, isApple) == 1);
    }
    EXPECT_TRUE(seen.contains(c.Typical));
    EXPECT_FALSE(seen.contains(c.Never));
    EXPECT_FALSE(seen.contains(ItemId::Air));
  }
}

TEST(ChestLoot, AnvilsTakeTheEnchantedBooksOfChests) {
  Core::RandomManager::SetSeed(1);
  int books = 0;
  for (int chest = 0; chest < 200; ++chest)
    for (const ItemPtr& item : ChestLootGenerator::GetItems(LootTableList::Mineshaft)) {
      const size_t enchantments = item->ItemProperties.Enchantment.Enchantments.size();
      // Holds both ways: a book has exactly one enchantment, and an item with exactly one is a
      // book.
      EXPECT_EQ(item->ItemId == ItemId::Enchanted_Book, enchantments == 1);
      books += int(enchantments);
    }
  // Without a book in the 200 chests the check above would have proved little.
  EXPECT_GT(books, 0);
}

}  // namespace
}  // namespace Qel::Quarvo
