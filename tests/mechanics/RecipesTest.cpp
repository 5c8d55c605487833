/*
 * Registers the recipes once for the suite and then questions the one CraftManager from several
 * sides. One test writes the whole book out as text and compares it with a golden file, another
 * pins counts and places in the order of recipes. A third lets the values of items fall round by
 * round until nothing changes, which a circle that gains would prevent. The rest fill backpacks
 * and ask what can be made from them, what a craft takes first, and what furnace and campfire
 * accept.
 */
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "blocks/loot/LootTables.h"
#include "items/EnchantSet.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "tests/support/game/TestPlay.h"
#include "tests/support/Golden.h"

namespace Qel::Quarvo {
namespace {

struct Recipes : testing::Test {
  // Runs once, before the first fixture is built, so Book already refers to a filled book in each
  // test.
  static void SetUpTestSuite() { ItemSet::Init(&RegisterRecipes); }
  const CraftManager& Book = CraftManager::Instance();
};

// The variant is written in brackets only where the item has several and the caller cares which;
// otherwise the bare name stands for any of them.
std::string Name(ItemId id, int variant, bool isExact = true) {
  return ToString(id) + (isExact && ItemSet::GetVariantCount(id) > 1 ? "[" + std::to_string(variant) + "]" : "");
}
std::string Name(const Item& item) {
  // Picks the overload with id and variant, so this is no recursion.
  std::string name = Name(item.ItemId, item.DecorId);
  // A potion is told by its type and level, which replace the name made from the variant.
  if (item.ItemProperties.Potion.PotionType != PotionType::None)
    name = (item.ItemId == ItemId::Splash_Potion ? "splash " : "") + ToString(item.ItemProperties.Potion.PotionType) +
           " " + std::to_string(item.ItemProperties.Potion.Lvl);
  return item.StackCount() == 1 ? name : name + " x" + std::to_string(item.StackCount());
}

TEST_F(Recipes, AreThoseOfTheGoldenText) {
  std::string text;
  // One line for each recipe: number, output, grid, then the summed ingredients. A change in the
  // order of recipes therefore shows up in the golden text as well.
  for (const ShapedRecipes& recipe : Book.GetCraftRecipes()) {
    text += std::to_string(recipe.Id) + " " + Name(*recipe.GetOutputItem()) + " <-";
    std::string letters = "abcdefgh", grid;
    // Keyed by pointer: two cells share a letter when they hold the very same Item object, not
    // merely equal ones.
    std::map<const Item*, char> keys;
    for (int i = 0; i < recipe.GetRecipeSize(); ++i) {
      const Item* item = recipe.GetInputItems()[size_t(i)];
      // A blank opens each row. With a width of 3 it comes before cells 0, 3 and 6.
      grid += i % recipe.Width() == 0 ? " " : "";
      // The letter is chosen before the entry goes in, so the first new item gets 'a' (no keys
      // yet) and the second 'b'. An item met before keeps its letter, and a null cell becomes a
      // dot.
      grid += item ? keys.try_emplace(item, letters[keys.size()]).first->second : '.';
    }
    text += grid;
    for (const SortedItem& part : recipe.Ingredients())
      text += ", " + std::to_string(part.StackCount) + " " + Name(part.ItemId, part.DecorId, part.ConsiderDecor);
    text += '\n';
  }
  text += "\n# Furnace\n";
  for (const FurnaceRecipes& recipe : Book.GetFurnaceRecipes())
    text += Name(*recipe.GetInputItems()[0]) + " -> " + Name(*recipe.GetOutputItem()) + '\n';
  text += "\n# Campfire\n";
  for (const CampfireRecipe& recipe : Book.GetCampfireRecipes())
    text += ToString(recipe.Input) + " -> " + ToString(recipe.Output) + '\n';
  text += "\n# Brewing stand\n";
  for (const PotionRecipes& recipe : Book.GetPotionRecipes())
    text += Name(*recipe.Bottle()) + " + " + Name(*recipe.Ingridient()) + " -> " + Name(*recipe.GetOutputItem()) + '\n';
  Testing::ExpectGolden(text, "mechanics/Recipes.txt");
}

TEST_F(Recipes, HaveTheirNumbers) {
  // The sum is 598, so numbers run from 0 to 597, and the questions for -1 and 598 below probe the
  // first number beyond either end.
  EXPECT_EQ(Book.GetCraftRecipes().size(), 557u + 20 + 5 + 16);
  EXPECT_EQ(Book.GetRecipe(0)->Id, 0);
  EXPECT_EQ(Book.GetRecipe(0)->GetOutputItem()->ItemId, ItemId::Stick);
  // Numbers 556 and 557 are the last of the first 557 recipes and the first after them; a recipe
  // slipped in before this border moves both.
  EXPECT_EQ(Book.GetRecipe(556)->GetOutputItem()->ItemId, ItemId::Snow_Stairs);
  EXPECT_EQ(Book.GetRecipe(557)->GetOutputItem()->ItemId, ItemId::Wooden_Pickaxe);
  EXPECT_EQ(Book.GetRecipe(-1), nullptr);
  EXPECT_EQ(Book.GetRecipe(598), nullptr);
  EXPECT_EQ(Book.GetFurnaceRecipes().size(), 54u);
  EXPECT_EQ(Book.GetPotionRecipes().size(), 105u);
  EXPECT_EQ(Book.PotionIngridients().size(), 14u);
  EXPECT_EQ(Book.Potions().size(), 35u);
}

// Values of items, reckoned from what the land gives. If crafting, smelting or digging in a circle gained anything,
// values would fall for ever.
TEST_F(Recipes, NoCircleGains) {
  using Key = std::pair<ItemId, int>;
  // The lowest value found so far for each item and variant. Items that no craft recipe makes
  // begin at 1000; whatever is absent counts as 1000000, so the first real way to get it always
  // lowers it.
  std::map<Key, double> worth;
  std::set<ItemId> made;
  for (const ShapedRecipes& recipe : Book.GetCraftRecipes()) made.insert(recipe.GetOutputItem()->ItemId);
  const auto valueOf = [&](ItemId id, int variant) {
    auto known = worth.find({id, variant});
    return known == worth.end() ? 1000000.0 : known->second;
  };
  const auto cheapest = [&](const SortedItem& part) {
    // An ingredient that names its variant has just that price. Otherwise the cheapest variant
    // counts, as a player would choose it; variant 0 is taken beforehand, so items without
    // variants have a price too.
    if (part.ConsiderDecor) return valueOf(part.ItemId, part.DecorId);
    double least = valueOf(part.ItemId, 0);
    for (int variant = 1; variant < ItemSet::GetVariantCount(part.ItemId); ++variant)
      least = std::min(least, valueOf(part.ItemId, variant));
    return least;
  };
  bool hasChanged = true;
  int rounds = 0;
  std::string last;
  const auto lower = [&](ItemId id, int variant, double value) {
    double old = valueOf(id, variant);
    // A fall of less than a millionth counts as none. Without this margin, rounding errors in a
    // circle that merely breaks even could keep the rounds going.
    if (value >= old * 0.999999) return;
    worth[{id, variant}] = value;
    // Round 99 is the last that may run. What still falls then is part of a gaining circle or fed
    // by one, and its name goes into the message of the failed test.
    if (rounds == 99) last += ' ' + Name(id, variant);
    hasChanged = true;
  };
  // Only items that nothing makes have a value at first; the others get theirs from recipes.
  for (const ShapedRecipes& recipe : Book.GetCraftRecipes())
    for (const SortedItem& part : recipe.Ingredients())
      if (!made.contains(part.ItemId))
        for (int variant = 0; variant < std::max(ItemSet::GetVariantCount(part.ItemId), 1); ++variant)
          worth[{part.ItemId, variant}] = 1000;
  // Values spread along chains of recipes, so one pass is not enough. The loop ends early once a
  // whole round lowers nothing.
  for (; hasChanged && rounds < 100; ++rounds) {
    hasChanged = false;
    for (const ShapedRecipes& recipe : Book.GetCraftRecipes()) {
      double sum = 0;
      for (const SortedItem& part : recipe.Ingredients()) sum += cheapest(part) * part.StackCount;
      const Item& result = *recipe.GetOutputItem();
      // The cost is shared among the pieces: parts worth 500 together that give four pieces make
      // each worth 125.
      lower(result.ItemId, result.DecorId, sum / result.StackCount());
    }
    // Digging is reckoned at its luckiest, with the largest count a row allows. The lower bound of
    // 1 keeps the division from meeting a zero.
    for (const LootTables::BlockLoot& row : LootTables::OfBlocks())
      for (const LootItem& loot : row.Loot)
        if (loot.Type == LootType::Common && loot.Id != ItemId::XpOrb && row.Block != ItemId::Cocoa)  // cocoa grows
          lower(loot.Id, loot.DecorId, cheapest({1, row.Block}) / std::max(loot.MaxCount, 1));
    // Fuel is left out of the price, so smelting looks as profitable as it can be.
    for (const FurnaceRecipes& recipe : Book.GetFurnaceRecipes()) {
      const Item &input = *recipe.GetInputItems()[0], &output = *recipe.GetOutputItem();
      lower(output.ItemId, output.DecorId, cheapest({1, input.ItemId}));
    }
  }
  EXPECT_EQ(last, "");
}

TEST_F(Recipes, BackpackTellsWhatItCanMake) {
  CraftManager::Backpack backpack(4);
  const ShapedRecipes& stick = *Book.GetRecipe(0);
  EXPECT_EQ(CraftManager::GetRecipeAvailableOutput(backpack, stick, stick.Ingredients()), 0);
  backpack.Add(ItemSet::GetItemClone(ItemId::Wooden_Planks, 1), 3, false);
  backpack.Add(ItemSet::GetItemClone(ItemId::Wooden_Planks, 2), 2, false);
  EXPECT_TRUE(CraftManager::ContainsAllRecipeIngredients(backpack, stick.Ingredients()));
  // Both kinds of planks serve. At two planks for four sticks, the five here allow two crafts, and
  // one plank is left over.
  EXPECT_EQ(CraftManager::GetRecipeAvailableOutput(backpack, stick, stick.Ingredients()), 8);

  const ShapedRecipes& slab = *Book.GetRecipe(12);  // of spruce
  EXPECT_TRUE(CraftManager::ContainsAllRecipeIngredients(backpack, slab.Ingredients()));
  const ShapedRecipes& birch = *Book.GetRecipe(15);
  // Here the two questions part: something for this recipe is in the backpack, but not everything
  // it needs.
  EXPECT_TRUE(CraftManager::IsAnyRecipeIngredientAvailable(backpack, birch.Ingredients()));
  EXPECT_FALSE(CraftManager::ContainsAllRecipeIngredients(backpack, birch.Ingredients()));

  // The two dyes of this recipe differ only in their colour, and both must be there.
  const ShapedRecipes& purple = *Book.GetRecipe(152);
  backpack.Add(ItemSet::GetItemClone(ItemId::Dye, 4), 9, false);
  backpack.Add(ItemSet::GetItemClone(ItemId::Dye, 1), 2, false);
  // The scarcer dye sets the limit: two of variant 1 allow two crafts of two dyes each, however
  // many there are of variant 4.
  EXPECT_EQ(CraftManager::GetRecipeAvailableOutput(backpack, purple, purple.Ingredients()), 4);
}

TEST_F(Recipes, WhatIsEnchantedOrNamedIsSpentLast) {
  TestPlay play;
  // Found by its product, so the test does not depend on the recipe's number.
  const auto dispenser = std::ranges::find_if(Book.GetCraftRecipes(), [](const ShapedRecipes& recipe) {
    return recipe.GetOutputItem()->ItemId == ItemId::Dispenser;
  });
  const auto add = [&](ItemId id, int count, bool isEnchanted = false) {
    const ItemPtr item = ItemSet::GetItemClone(id, 0, count);
    if (isEnchanted) EnchantSet::EnchantItem(*item, EnchantmentType::Power, 5);
    play.Player().Backpack()->Add(item, count, false);
  };
  // The enchanted bow goes in first on purpose: a craft that simply took the first bow it met
  // would spend it at once. Cobblestone and redstone are enough for two dispensers.
  add(ItemId::Bow, 1, true);
  add(ItemId::Cobblestone, 14);
  add(ItemId::Redstone, 2);
  add(ItemId::Bow, 1);
  const auto enchanted = [&] {
    return play.Player().Backpack()->GetItemsCount(
        [](const Item& item) { return !item.ItemProperties.Enchantment.Enchantments.empty(); });
  };
  // The first craft must leave the enchanted bow, the second has no other and must take it rather
  // than fail.
  for (const int left : {1, 0}) {
    EXPECT_TRUE(CraftManager::Instance().Craft(play.Player(), *dispenser, play.Services()));
    EXPECT_EQ(enchanted(), left);
  }
}

TEST_F(Recipes, KitchenKnowsItsFood) {
  EXPECT_EQ(Book.GetCookedItem(*ItemSet::GetItem(ItemId::Wood, 3))->ItemId, ItemId::Coal);
  EXPECT_EQ(Book.GetCookedItem(*ItemSet::GetItem(ItemId::Stick, 0)), nullptr);
  EXPECT_TRUE(Book.CanCookOnCampfire(ItemId::Raw_Fish));
  EXPECT_EQ(Book.GetCampfireProduct(ItemId::Raw_Beef)->ItemId, ItemId::Steak);
  // What only a furnace can smelt has no campfire product, and the answer is null instead of an
  // item.
  EXPECT_EQ(Book.GetCampfireProduct(ItemId::Iron_Ore), nullptr);
}

}  // namespace
}  // namespace Qel::Quarvo
