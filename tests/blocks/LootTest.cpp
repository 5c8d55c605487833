/*
 * Checks what blocks, creatures, fishing and gifts yield. The tables are compared as text with a
 * golden file, and the draws of a DropSet are turned into strings by Text, so that one string
 * stands for a whole outcome. Where chance decides, Sample counts the outcomes of 4000 draws, and
 * the tests ask for a number near the expected one or for an outcome to occur at all. A DropSet
 * remembers something between draws, so the order of calls can matter.
 */
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "blocks/DropSet.h"
#include "blocks/loot/LootTables.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "tests/support/Golden.h"

namespace Qel::Quarvo {
namespace {

std::string Describe(const LootData& loot) {
  std::ostringstream text;
  for (const LootItem& row : loot) {
    // The first row is recognised by its address, so the loop has to go by reference; a copy would
    // put a comma before it too.
    if (&row != loot.begin()) text << ", ";
    // Experience keeps its range in fields of its own, and it has no item name to print.
    const bool isExperience = row.Type == LootType::Experience;
    const int least = isExperience ? row.ExpMinCount : row.MinCount;
    const int most = isExperience ? row.ExpMaxCount : row.MaxCount;
    text << (isExperience ? "experience" : ToString(row.Id));
    if (row.DecorId) text << ' ' << int(row.DecorId);
    text << " x" << least;
    if (most != least) text << '-' << most;
    if (row.Probability != 1) text << " at " << row.Probability;
    constexpr const char* BY_LOOTING[] = {"", ", twice with looting", ", likelier with looting", ", used", ""};
    constexpr const char* BY_FORTUNE[] = {"", " times fortune", " plus fortune", " likelier with fortune"};
    // The enum values serve as indices, so both lists must follow the order of LootType and
    // FortuneType, and a new member needs an entry at its place.
    text << BY_LOOTING[int(row.Type)] << BY_FORTUNE[int(row.Fortune)];
  }
  return text.str();
}

TEST(Loot, TablesAreAsWrittenDown) {
  std::ostringstream text;
  for (const LootTables::BlockLoot& row : LootTables::OfBlocks()) {
    text << ToString(row.Block);
    // A row that reaches up to variant 255 is shown without a number; for the others only the
    // start of the range is printed.
    if (row.LastDecor != 255) text << ' ' << row.FirstDecor;
    text << ": " << Describe(row.Loot) << '\n';
  }
  text << '\n';
  for (const LootTables::EntityLoot& row : LootTables::OfEntities()) {
    text << ToString(row.Entity) << ": " << Describe(row.Loot);
    if (row.BurningLoot.Count > 0) text << "; burning: " << Describe(row.BurningLoot);
    text << (row.IsThing ? " (a thing)\n" : "\n");
  }
  Testing::ExpectGolden(text.str(), "blocks/Loot.txt");
}

TEST(Loot, OnlyNamesItemsThatExist) {
  auto check = [](const LootData& loot) {
    for (const LootItem& row : loot) EXPECT_NE(ItemSet::GetItem(row.Id, row.DecorId), nullptr) << ToString(row.Id);
  };
  for (const LootTables::BlockLoot& row : LootTables::OfBlocks()) check(row.Loot);
  for (const LootTables::EntityLoot& row : LootTables::OfEntities()) check(row.Loot), check(row.BurningLoot);
}

// Writes each stack as name, variant and count, ended by a semicolon and a blank. No drops give an
// empty string. The expected texts below must match this exactly, down to the last blank.
std::string Text(const DropSet::ItemList& drops) {
  std::string text;
  for (const auto& item : drops) {
    text +=
        ToString(item->ItemId) + " " + std::to_string(item->DecorId) + " x" + std::to_string(item->StackCount()) + "; ";
  }
  return text;
}

TEST(Loot, OfBlocksDependsOnHowTheyAreDug) {
  // The looter holds only a plain pointer to the shears, so this owner has to live until the last
  // draw.
  ItemPtr shears = ItemSet::GetItemClone(ItemId::Shears, 0);
  const Looter HAND, SHEARS = {.ItemInHand = shears.get()}, SILK = {.SilkTouchEnabled = true},
                     LOOTING = {.CommonDrop = 3};
  struct Case {
    const char* Name;
    ItemId Id;
    int DecorId;
    const Looter* By;
    int AdditionalData;
    const char* Drops;
  };
  // Some variants carry more than the kind. A door has 8 per type, so 47 / 8 gives door 5, and 48
  // would be type 6, which yields nothing. A bed has 2 per colour, so 29 / 2 gives bed 14. A pot
  // keeps its flower's variant in the upper four bits: 0x41 gives Flower 4. Without a looter a
  // block can still drop.
  const Case CASES[] = {
      {"stone", ItemId::Stone, 0, &HAND, 0, "Cobblestone 0 x1; "},
      {"granite", ItemId::Stone, 2, &HAND, 0, "Stone 2 x1; "},
      {"stone, gently", ItemId::Stone, 0, &SILK, 0, "Stone 0 x1; "},
      {"glass", ItemId::Glass, 3, &HAND, 0, ""},
      {"glass, gently", ItemId::Glass, 3, &SILK, 0, "Glass 3 x1; "},
      {"unripe wheat", ItemId::Crops, 6, &HAND, 0, "Seeds 0 x1; "},
      {"vines by hand", ItemId::Vines, 0, &HAND, 0, ""},
      {"vines, cut", ItemId::Vines, 0, &SHEARS, 0, "Vines 0 x1; "},
      {"leaves, cut", ItemId::Leaves, 4, &SHEARS, 0, "Leaves 4 x1; "},
      {"cobweb", ItemId::Cobweb, 0, &HAND, 0, "String 0 x1; "},
      {"thin snow", ItemId::Snow, 0, &HAND, 0, "Snowball 0 x4; "},
      {"five layers of snow", ItemId::Snow, 0, &HAND, 5, "Snowball 0 x2; "},
      {"a door's upper half", ItemId::Wooden_door, 47, &HAND, 0, "Wooden_door 5 x1; "},
      {"no door", ItemId::Wooden_door, 48, &HAND, 0, ""},
      {"a red bed", ItemId::Bed, 29, &HAND, 0, "Bed 14 x1; "},
      {"an impossible bed", ItemId::Bed, 255, &HAND, 0, "Bed 15 x1; "},
      {"a pot with a tulip", ItemId::Flower_Pot_Block, 0, &HAND, 0x41, "Flower_Pot_Block 0 x1; Flower 4 x1; "},
      {"a pot with a daisy", ItemId::Flower_Pot_Block, 0, &HAND, 0x81, "Flower_Pot_Block 0 x1; Flower 8 x1; "},
      {"a pot with a fern", ItemId::Flower_Pot_Block, 0, &HAND, 11, "Flower_Pot_Block 0 x1; Shrub 2 x1; "},
      {"a furnace, by a looter", ItemId::Furnace, 0, &LOOTING, 0, "Furnace 0 x1; "},
      {"a withering bush", ItemId::Dead_Bush, 0, nullptr, 0, "Dead_Bush 0 x1; "},
      {"a torch on a wall", ItemId::Torch, 1, nullptr, 0, "Torch 0 x1; "},
      {"bedrock", ItemId::Bedrock, 0, nullptr, 0, ""},
  };
  DropSet drops;
  for (const Case& c : CASES) {
    EXPECT_EQ(Text(drops.GetDrop(c.Id, c.DecorId, true, c.By, c.AdditionalData)), c.Drops) << c.Name;
  }
}

TEST(Loot, IsNothingInACreativeWorld) {
  // A locator that makes itself the current instance and offers a game in creative mode. Its
  // destructor takes it away again, so that tests run afterwards do not find a pointer to a dead
  // object.
  struct Locator : IServiceLocator {
    Locator() {
      Game.WorldData.GameType = GameType::Creative;
      _services.GameData = &Game;
      Instance = this;
    }
    ~Locator() override { Instance = nullptr; }
    Quarvo::GameData Game;
  } locator;
  // With this looter the same stone yields itself in the test above, so only the game mode can be
  // what empties the result.
  Looter silk = {.SilkTouchEnabled = true};
  EXPECT_EQ(Text(DropSet().GetDrop(ItemId::Stone, 0, true, &silk, 0)), "");
}

// Draws often enough that a chance of 1 in 20 is never missed.
template <class Draw>
std::map<std::string, int> Sample(Draw draw) {
  // Maps the text of each outcome to how often it came up, so an outcome that never occurred has
  // no entry.
  std::map<std::string, int> counts;
  for (int i = 0; i < 4000; ++i) ++counts[Text(draw())];
  return counts;
}

TEST(Loot, GrowsWithLuck) {
  DropSet drops;
  auto flint = [&](int fortune) {
    Looter looter = {.FortuneLvl = fortune};
    int count = 0;
    for (const auto& [text, times] : Sample([&] { return drops.GetDrop(ItemId::Gravel, 0, false, &looter, 0); })) {
      if (text.find("Flint") != std::string::npos) count += times;
    }
    return count;
  };
  // One in ten of 4000 draws is 400, with a standard deviation of about 19, so a margin of 120 is
  // hardly ever left by chance. Fortune 2 raises the share to a quarter, and fortune 3 makes flint
  // certain.
  EXPECT_NEAR(flint(0), 400, 120);
  EXPECT_NEAR(flint(2), 1000, 150);
  EXPECT_EQ(flint(3), 4000);

  // Leaves that wither yield as much as those dug last.
  auto apples = [&](const Looter* looter) {
    int count = 0;
    for (const auto& [text, times] : Sample([&] { return drops.GetDrop(ItemId::Leaves, 0, false, looter, 0); })) {
      if (text.find("Apple") != std::string::npos) count += times;
    }
    return count;
  };
  const Looter hand;
  // These three lines depend on their order and on sharing one DropSet. Without a looter about 1
  // in 200 draws has an apple, by hand 1 in 20; once leaves have been dug by hand, withering ones
  // keep that better chance.
  EXPECT_NEAR(apples(nullptr), 20, 20);
  EXPECT_NEAR(apples(&hand), 200, 80);
  EXPECT_NEAR(apples(nullptr), 200, 80);

  Looter digger = {.FortuneMultiplyer = 3};
  EXPECT_EQ(Text(drops.GetLoot({{.Id = ItemId::Coal, .Fortune = FortuneType::Multiplayer}}, &digger)), "Coal 0 x3; ");
}

TEST(Loot, OfCreatures) {
  DropSet drops;
  EXPECT_EQ(Text(drops.GetDrop(EntityId::Sheep, nullptr, 14, false)), "Wool 14 x1; ");
  EXPECT_EQ(Text(drops.GetDrop(EntityId::Wolf, nullptr, 0, false)), "");
  Looter looter = {.CommonDrop = 1};
  auto golem = Sample([&] { return drops.GetDrop(EntityId::IronGolem, &looter, 0, false); });
  // The key is the whole outcome, so this asks for a draw of three ingots and no flower.
  EXPECT_TRUE(golem.contains("Iron_Ingot 0 x3; "));
  EXPECT_TRUE(golem.contains("Iron_Ingot 0 x5; Flower 0 x3; "));
  looter.CommonDrop = 2;
  golem = Sample([&] { return drops.GetDrop(EntityId::IronGolem, &looter, 0, false); });
  EXPECT_TRUE(golem.contains("Iron_Ingot 0 x8; Flower 0 x4; "));
  // The same looter serves the draws below, so the stronger looting is taken back first.
  looter.CommonDrop = 1;
  EXPECT_EQ(Text(drops.GetDrop(EntityId::CartChest, &looter, 0, false)), "Minecart 0 x1; Chest 0 x1; ");
  // The last argument asks for the loot of a burning creature, hence the cooked meat; the draws
  // must show exactly three different outcomes.
  auto pig = Sample([&] { return drops.GetDrop(EntityId::Pig, nullptr, 0, true); });
  EXPECT_EQ(pig.size(), 3u);
  EXPECT_TRUE(pig.contains("Cooked_Porkchop 0 x2; "));
}

TEST(Loot, FishingAndGifts) {
  DropSet drops;
  std::map<FishingLootType, int> bands;
  ItemPtr rod = ItemSet::GetItemClone(ItemId::Fishing_Rod, 0);
  rod->ItemProperties.Enchantment.Enchantments = {{3, EnchantmentType::LuckOfTheSea}};
  Looter fisher = {.ItemInHand = rod.get()};
  for (int i = 0; i < 4000; ++i) {
    // The type is filled in by the call, and starting afresh each time keeps an old value from
    // being counted.
    FishingLootType type = FishingLootType::None;
    ItemPtr caught = drops.GetFishingLoot(&fisher, type);
    ASSERT_NE(caught, nullptr);
    // An item without durability has a maximum of 0, and for it the limit is 1.
    ASSERT_LE(caught->ItemProperties.Durability(), std::max(caught->ItemProperties.MaxDurability(), 1.0f));
    ++bands[type];
  }
  // With this rod 84.5 percent of the catches are fish and 11.3 percent treasure: 3380 and 452 of
  // 4000.
  EXPECT_NEAR(bands[FishingLootType::Fish], 3380, 150);
  EXPECT_NEAR(bands[FishingLootType::Treasure], 452, 120);

  auto gifts = Sample([&] { return drops.GetDrop(ItemId::GiftBox, 5, false, nullptr, 0); });
  EXPECT_TRUE(gifts.contains("Coin 0 x10; Bed 5 x1; "));
  EXPECT_TRUE(gifts.contains("Coin 0 x300; "));
}

}  // namespace
}  // namespace Qel::Quarvo
