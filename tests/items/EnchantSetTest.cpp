/*
 * Tests the rules of enchanting: which enchantments an item may carry, how two items merge, what
 * is offered for a given power, and what random rolls produce. Make supplies a fresh clone for
 * each check, because EnchantItem, SetEnchants and SetRandomEnchant change the item they are
 * given. Offers and merges have exact expectations, while the rolls are repeated and checked for
 * limits and for the set of results.
 */
#include "items/EnchantSet.h"

#include <gtest/gtest.h>

#include <set>

#include "items/ItemSet.h"

namespace Qel::Quarvo {
namespace {

using enum EnchantmentType;

// Replaces whatever enchantments the clone came with, so calling it without a list yields a bare
// item.
ItemPtr Make(ItemId id, std::vector<EnchantElement> enchantments = {}) {
  ItemPtr item = ItemSet::GetItemClone(id, 0);
  item->ItemProperties.Enchantment.Enchantments = std::move(enchantments);
  return item;
}

TEST(EnchantSet, KnowsWhoCarriesWhat) {
  struct Case {
    const char* Name;
    ItemId Id;
    EnchantmentType Own, Added;
    bool IsCompatible;
  };
  // An enchantment is refused for either of two reasons: the item is of the wrong kind, or it
  // already carries one that excludes the new one. Having the same enchantment already is no
  // obstacle, which merging equal ones depends on. An unknown number is refused like any other
  // misfit.
  constexpr Case CASES[] = {
      {"sharp sword", ItemId::Diamond_Sword, None, Sharpness, true},
      {"sharp or smiting", ItemId::Diamond_Sword, Sharpness, Smite, false},
      {"sharp and looting", ItemId::Diamond_Sword, Sharpness, Looting, true},
      {"sharp and sharper", ItemId::Diamond_Sword, Sharpness, Sharpness, true},
      {"lucky or gentle", ItemId::Iron_Pickaxe, Fortune, SilkTouch, false},
      {"helmet for the feet", ItemId::Iron_Helmet, None, FeatherFalling, false},
      {"crossbow", ItemId::Crossbow, None, Unbreaking, false},
      {"shield", ItemId::Shield, None, VanishingCurse, false},
      {"riptide or channeling", ItemId::Trident, Riptide, Channeling, false},
      {"loyal and channeling", ItemId::Trident, Loyalty, Channeling, true},
      {"unknown", ItemId::Diamond_Sword, None, EnchantmentType(99), false},
  };
  for (const Case& c : CASES) {
    ItemPtr item = Make(c.Id);
    // None stands for a bare item and must not enter the list as an element.
    if (c.Own != None) item->ItemProperties.Enchantment.Enchantments = {{1, c.Own}};
    EXPECT_EQ(EnchantSet::IsCompatible(*item, c.Added), c.IsCompatible) << c.Name;
  }
  // With several enchantments on the item, each has to be considered: Protection is accepted
  // beside both, FrostWalker is not.
  const ItemPtr boots = Make(ItemId::Iron_Boots, {{1, Protection}, {1, DepthStrider}});
  EXPECT_TRUE(EnchantSet::IsCompatible(*boots, Protection)) << "two that exclude others, but not each other";
  EXPECT_FALSE(EnchantSet::IsCompatible(*boots, FrostWalker));
}

TEST(EnchantSet, MergesOnTheAnvil) {
  struct Case {
    const char* Name;
    ItemId Id;
    EnchantElement Own, Added;
    int Level;
  };
  // Equal levels give one more, so 3 and 3 make 4, but 5 and 5 stay at 5. Unequal levels give the
  // higher one, whichever side it comes from.
  constexpr Case CASES[] = {
      {"equal levels make the next", ItemId::Iron_Sword, {3, Sharpness}, {3, Sharpness}, 4},
      {"the higher one stays", ItemId::Iron_Sword, {3, Sharpness}, {1, Sharpness}, 3},
      {"the higher one comes", ItemId::Iron_Sword, {3, Sharpness}, {5, Sharpness}, 5},
      {"no higher than the highest", ItemId::Iron_Sword, {5, Sharpness}, {5, Sharpness}, 5},
      {"nothing is lost above it", ItemId::Trident, {5, Impaler}, {5, Impaler}, 5},
  };
  for (const Case& c : CASES) {
    ItemPtr item = Make(c.Id, {c.Own, {1, Mending}});
    EnchantSet::EnchantItem(*item, *Make(c.Id, {c.Added}));
    // The vectors are compared in order. The merged enchantment is expected at the end, behind
    // Mending, although it was in front before.
    std::vector<EnchantElement> expected = {{1, Mending}, {c.Level, c.Own.EnchantmentType}};
    EXPECT_EQ(item->ItemProperties.Enchantment.Enchantments, expected) << c.Name;
  }
}

// Wrapping the list in EnchantProperties borrows its ToString, which writes "+Name#level" for each
// element and "Empty" for none.
std::string Offers(const Item& item, int power, bool treasure) {
  EnchantProperties offers{EnchantSet::GetPosibleEnchants(item, power, treasure)};
  return offers.ToString();
}

TEST(EnchantSet, OffersByPower) {
  ItemPtr sword = Make(ItemId::Iron_Sword);
  // The order is part of the expectation too, and treasures are appended after these.
  const std::string common = "+Sharpness#3+Smite#4+BaneOfArthropods#4+Knockback#2+FireAspect#2+Looting#2+Unbreaking#3";
  EXPECT_EQ(Offers(*sword, 30, false), common);
  EXPECT_EQ(Offers(*sword, 30, true), common + "+Mending#1+VanishingCurse#1");
  EXPECT_EQ(Offers(*Make(ItemId::Stick), 30, true), "Empty");
  // Without power nothing is offered, not even treasures.
  EXPECT_EQ(Offers(*sword, 0, true), "Empty");
  EXPECT_EQ(Offers(*Make(ItemId::Crossbow), 1, false), "+QuickCharge#3+Multishot#1+Piercing#4");
}

// The outcome is random, so the limits are checked on every round and the variety only after all
// 2000. Fresh items in each round keep earlier rolls from counting as existing enchantments.
TEST(EnchantSet, RollsWhatFits) {
  std::set<EnchantmentType> seen;
  for (int i = 0; i < 2000; ++i) {
    ItemPtr sword = Make(ItemId::Iron_Sword), book = Make(ItemId::Book), stick = Make(ItemId::Stick);
    EnchantSet::SetEnchants(*sword, 30, true);
    const std::vector<EnchantElement>& own = sword->ItemProperties.Enchantment.Enchantments;
    ASSERT_FALSE(own.empty());
    int fighting = 0;
    for (const EnchantElement& element : own) {
      seen.insert(element.EnchantmentType);
      // Counts by the range of enum values, so it relies on the mutually exclusive damage
      // enchantments standing side by side from Sharpness to BaneOfArthropods.
      fighting += element.EnchantmentType >= Sharpness && element.EnchantmentType <= BaneOfArthropods;
    }
    ASSERT_LE(fighting, 1);
    EnchantSet::SetEnchants(*book, 30, true);
    ASSERT_EQ(book->ItemProperties.Enchantment.Enchantments.size(), 1u);
    EnchantSet::SetEnchants(*stick, 30, true);
    ASSERT_FALSE(stick->ItemProperties.Enchantment.IsActive());

    ItemPtr traded = Make(ItemId::Iron_Sword);
    EnchantSet::SetRandomEnchant(*traded);
    ASSERT_EQ(traded->ItemProperties.Enchantment.Enchantments.size(), 1u);
    ASSERT_EQ(traded->ItemProperties.Enchantment.Enchantments[0].EnchantmentType, Sharpness);
    ASSERT_LT(traded->ItemProperties.Enchantment.Enchantments[0].Level, 5);
  }
  // Equality demands that all seven turned up at least once and nothing else did. Mending and
  // VanishingCurse, which are offered to a sword as treasures, must therefore not be rolled here.
  EXPECT_EQ(seen, (std::set<EnchantmentType>{Sharpness, Smite, BaneOfArthropods, Knockback, FireAspect, Looting,
                                             Unbreaking}));
}

TEST(EnchantSet, SomeMaterialsTakeItBetter) {
  struct Case {
    ItemId Id;
    int Enchantability;
    bool IsSource;
  };
  // The two answers are independent: an iron hoe has the same 14 as an iron sword but is no
  // source. Items without a value give -1.
  constexpr Case CASES[] = {{ItemId::Book, 1, true},           {ItemId::Leather_Cap, 15, true},
                            {ItemId::Iron_Sword, 14, true},    {ItemId::Golden_Pickaxe, 22, true},
                            {ItemId::Iron_Hoe, 14, false},     {ItemId::Shears, -1, false},
                            {ItemId::Shield, 10, true},        {ItemId::Trident, 15, true},
                            {ItemId::Golden_Helmet, 25, true}, {ItemId::Stick, -1, false}};
  for (const Case& c : CASES) {
    EXPECT_EQ(EnchantSet::GetEnchantability(*Make(c.Id)), c.Enchantability) << ToString(c.Id);
    EXPECT_EQ(EnchantSet::IsEnchantmentSource(*Make(c.Id)), c.IsSource) << ToString(c.Id);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
