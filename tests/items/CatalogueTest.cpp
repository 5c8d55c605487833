/*
 * Checks the item catalogue from two sides: its whole contents, written out as text and handed to
 * ExpectGolden, and the answers of the ItemSet lookups for ids, variants, levels and enchantments.
 * Describe turns one item into a phrase, and Lines joins neighbours with equal phrases, so both
 * decide which changes of the catalogue show up in the text. The lookup tests keep three outcomes
 * apart: an item, nullptr for a gap, and std::out_of_range. Clones are tested separately, because
 * they answer with nullptr where the plain lookup throws.
 */
#include <gtest/gtest.h>

#include <set>
#include <sstream>
#include <stdexcept>

#include "items/ItemSet.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Golden.h"

namespace Qel::Quarvo {
namespace {

// Mentions only what departs from the usual, so a plain item yields little more than its stack
// size. Lines compares these texts to decide what to join, so a property that is not printed here
// can change without the golden text showing it. DecorId is left out because Lines prints it
// itself.
std::string Describe(const Item& item) {
  const ItemProperties& p = item.ItemProperties;
  std::ostringstream text;
  text << "stacks to " << item.MaxStackCount();
  // Ids below 256 are expected to be blocks, so the flag is printed only where it disagrees: id
  // 300 with IsBlock set gives ", a block", id 20 without it gives ", no block".
  if (item.IsBlock != (int(item.ItemId) < 256)) text << (item.IsBlock ? ", a block" : ", no block");
  if (item.BurningTime) text << ", burns " << item.BurningTime;
  if (item.ExperienceCount) text << ", experience " << item.ExperienceCount;
  if (item.Height != 15) text << ", height " << int(item.Height);
  if (item.Width != 15) text << ", width " << int(item.Width);
  if (p.Tool.ToolType != ToolType::None) text << ", tool " << ToString(p.Tool.ToolType);
  if (p.Weapon.WeaponType != WeaponType::None) text << ", weapon " << ToString(p.Weapon.WeaponType);
  if (p.Armor.ArmorType != ArmorType::None) {
    text << ", armour " << ToString(p.Armor.ArmorType) << " defends " << p.Armor.DefensePoints;
  }
  // A maximum durability of 1 counts as having nothing to wear out, which keeps material,
  // durability and damage out of the text of such items.
  if (p.MaxDurability() != 1) {
    text << " of " << ToString(p.ItemMaterial()) << ", lasts " << p.Durability() << ", damage " << p.Damage();
  }
  // Items with a weapon type are named further up, so this covers the rest, and only if they deal
  // damage at all.
  if (p.Weapon.WeaponType == WeaponType::None && p.Weapon.Damage > 0) text << ", hits for " << p.Weapon.Damage;
  if (p.Food.FoodPoints) text << ", feeds " << p.Food.FoodPoints << ", saturates " << p.Food.SaturationPoints;
  if (p.Food.IgnoreHungerLevel) text << " also when full";
  if (p.Potion.PotionType != PotionType::None) text << ", potion " << p.Potion.ToString();
  if (p.Enchantment.IsActive()) text << ", " << p.Enchantment.ToString();
  if (item.ContainerType != ItemContainerType::None) text << ", under " << ToString(item.ContainerType);
  return text.str();
}

// Lists items as text. Neighbours of one kind that differ only in their variant share a line.
std::string Lines(const char* title, std::span<const Item* const> items) {
  std::ostringstream text;
  text << "\n# " << title << "\n";
  // The inner loop sets end to the first item that does not belong to the line, and the outer loop
  // goes on from there. It starts at i + 1, so each round consumes at least one item.
  for (size_t i = 0, end; i < items.size(); i = end) {
    const Item& first = *items[i];
    for (end = i + 1; end < items.size(); ++end) {
      if (items[end]->ItemId != first.ItemId || Describe(*items[end]) != Describe(first)) break;
    }
    int last = items[end - 1]->DecorId;
    text << ToString(first.ItemId);
    // A lone variant 0 gets no number, a lone variant 6 prints " 6", and variants 0 to 6 print "
    // 0-6". The range names only the first and last neighbour: 0 followed directly by 2 would also
    // read " 0-2".
    if (last > 0) text << ' ' << int(first.DecorId);
    if (last > first.DecorId) text << '-' << last;
    text << ": " << Describe(first) << '\n';
  }
  return text.str();
}

// The order of the six lists, and of the items within them, is part of the text, so moving an
// entry changes it just as editing one does.
TEST(Catalogue, IsAsWrittenDown) {
  Testing::ExpectGolden(Lines("Food", ItemSet::GetFoodItems()) + Lines("Equipment", ItemSet::GetEquipmentItems()) +
                            Lines("Decoration", ItemSet::GetDecorationItems()) +
                            Lines("Blocks", ItemSet::GetBlocksItems()) + Lines("Other", ItemSet::GetOtherItems()) +
                            Lines("Mechanisms", ItemSet::GetMechanismsItems()),
                        "items/Catalogue.txt");
}

// The comparison works in both directions. An id without an item fails unless it is listed in
// GAPS, and a listed id fails as soon as it has an item, so the list has to shrink when the
// catalogue grows.
TEST(Catalogue, AnswersForEveryId) {
  Testing::ExpectedLog missing("Cant find item");
  const std::set<ItemId> GAPS = {ItemId::Air,
                                 ItemId::Bedrock,
                                 ItemId::Flowing_Water,
                                 ItemId::Fire,
                                 ItemId::Burning_Furnace,
                                 ItemId::Glowing_Redstone_Ore,
                                 ItemId::Nether_Wart,
                                 ItemId::Tripwire,
                                 ItemId::EndStone,
                                 ItemId::EndStone_Fence,
                                 ItemId::EndStone_Slab,
                                 ItemId::EndStone_Stairs,
                                 ItemId::EndStone_Brick,
                                 ItemId::Mesh_Builder_Reserved,
                                 ItemId::Prismarine_Shard,
                                 ItemId::Lingering_Potion,
                                 ItemId::ElephantArmorLeather,
                                 ItemId::ElephantArmorIron,
                                 ItemId::ElephantArmorGolden,
                                 ItemId::ElephantArmorDiamond,
                                 ItemId::Cloud,
                                 ItemId::Hand,
                                 ItemId::Void,
                                 ItemId::Chain_Helmet,
                                 ItemId::Chain_Chestplate,
                                 ItemId::Chain_Leggings,
                                 ItemId::Chain_Boots,
                                 ItemId::Prismarine_Crystals,
                                 ItemId::Blaze_Rod,
                                 ItemId::Furniture};
  for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
    EXPECT_EQ(ItemSet::GetItem(id, 0) == nullptr, GAPS.contains(id))
        << ToString(id) << " needs a row in src/items/catalogue, or to be named among these gaps";
  }
  // A number far from the listed ids also gets nullptr, not an exception.
  EXPECT_EQ(ItemSet::GetItem(ItemId(5000), 0), nullptr);
}

TEST(Catalogue, FindsTheItemBehindABlockOrAVariant) {
  Testing::ExpectedLog missing("Cant find item");
  struct Case {
    const char* Name;
    ItemId Asked;
    int AskedDecor;
    ItemId Found;
    int FoundDecor;
  };
  // Some ids have no entry of their own and are answered by another item. The variant may be kept,
  // as when Farmland 2 becomes Dirt 2, or may choose the item: Piston_Head 1 leads to the sticky
  // piston and Piston_Head 5 to the plain one, both with variant 0.
  constexpr Case CASES[] = {
      {"a single entry serves all variants", ItemId::Torch, 3, ItemId::Torch, 0},
      {"the last variant", ItemId::Stone, 6, ItemId::Stone, 6},
      {"farmland is dirt", ItemId::Farmland, 2, ItemId::Dirt, 2},
      {"a withered shrub", ItemId::Shrub, 0, ItemId::Dead_Bush, 0},
      {"a fern", ItemId::Shrub, 2, ItemId::Shrub, 2},
      {"the head of a sticky piston", ItemId::Piston_Head, 1, ItemId::Sticky_Piston, 0},
      {"the head of a piston", ItemId::Piston_Head, 5, ItemId::Piston, 0},
      {"a sign on a wall", ItemId::Wall_Sign, 0, ItemId::Sign_item, 0},
      {"a torch that is off", ItemId::Redstone_Torch_inactive, 0, ItemId::Redstone_Torch_active, 0},
      {"a pillar of quartz", ItemId::Block_of_Quartz, 2, ItemId::Block_of_Quartz, 2},
      {"beyond the slabs on show", ItemId::Stone_Slab, 9, ItemId::Stone_Slab, 9},
  };
  for (const Case& c : CASES) {
    const Item* item = ItemSet::GetItem(c.Asked, c.AskedDecor);
    // Ends the test before the null pointer would be dereferenced below.
    ASSERT_NE(item, nullptr) << c.Name;
    EXPECT_EQ(item->ItemId, c.Found) << c.Name;
    EXPECT_EQ(item->DecorId, c.FoundDecor) << c.Name;
  }
  // One step past the last variant is not answered alike for all ids: Stone ends at 6 and throws
  // for 7, while Block_of_Quartz has a 2 and gives nullptr for 3.
  EXPECT_THROW(ItemSet::GetItem(ItemId::Stone, 7), std::out_of_range);
  EXPECT_EQ(ItemSet::GetItem(ItemId::Block_of_Quartz, 3), nullptr);
  EXPECT_EQ(ItemSet::GetVariantCount(ItemId::Stone_Stairs), 7);
  EXPECT_EQ(ItemSet::GetVariantCount(ItemId::Bedrock), 0);
}

// Level 1 of these two types does not exist for any of the three ids. Asking for it has to be
// silent, which is why no ExpectedLog is declared here.
TEST(Catalogue, SaysNothingOfPotionsWithoutALevel) {  // an unexpected line in the log is a failure
  for (ItemId id : {ItemId::Potion, ItemId::Splash_Potion, ItemId::Arrow})
    for (const auto type : {KitloCore::PotionType::Healing, KitloCore::PotionType::Harming})
      EXPECT_EQ(ItemSet::GetItem(id, int(type), 1), nullptr) << ToString(id);
}

// For variant 9 level 2 is found, level 1 is a gap with nullptr, and level 3 throws. A negative
// level throws as well. Variant 18 has nothing when the level is left out, though the splash
// potion has it at level 4.
TEST(Catalogue, FindsPotionsAndBooksByLevel) {
  Testing::ExpectedLog missing("Cant find item");
  EXPECT_EQ(ItemSet::GetItem(ItemId::Potion, 9, 2)->ItemProperties.Potion.ToString(), "Healing#2");
  EXPECT_EQ(ItemSet::GetItem(ItemId::Potion, 9, 1), nullptr);
  EXPECT_THROW(ItemSet::GetItem(ItemId::Potion, 9, 3), std::out_of_range);
  EXPECT_THROW(ItemSet::GetItem(ItemId::Potion, 7, 2), std::out_of_range);
  EXPECT_THROW(ItemSet::GetItem(ItemId::Potion, 7, -1), std::out_of_range);
  EXPECT_EQ(ItemSet::GetItem(ItemId::Potion, 18), nullptr);
  EXPECT_EQ(ItemSet::GetItem(ItemId::Splash_Potion, 18, 4)->MaxStackCount(), 64);
  EXPECT_EQ(ItemSet::GetItem(ItemId::Arrow, 0, 2)->ContainerType, ItemContainerType::None);
  EXPECT_EQ(ItemSet::GetItem(ItemId::Arrow, 2), nullptr);

  // Dereferences the result unchecked, so each call has to find a book. Levels outside the range
  // of the enchantment are pulled into it: Sharpness 0 becomes 1 and 9 becomes 5, and Mending 3
  // becomes 1.
  auto book = [](EnchantmentType type, int level) {
    return ItemSet::GetItem(ItemId::Enchanted_Book, 0, 0, type, level)->ItemProperties.Enchantment.ToString();
  };
  EXPECT_EQ(book(EnchantmentType::Sharpness, 0), "+Sharpness#1");
  EXPECT_EQ(book(EnchantmentType::Sharpness, 9), "+Sharpness#5");
  EXPECT_EQ(book(EnchantmentType::Mending, 3), "+Mending#1");
  EXPECT_EQ(book(EnchantmentType::None, 1), "Empty");
}

TEST(Catalogue, ClonesNeverFail) {
  // This is part of the message that libstdc++ puts into the exception of a checked vector access.
  // The clone of Stone 7 turns that exception into nullptr and a log line, where GetItem throws.
  Testing::ExpectedLog failure("_M_range_check");
  // The count is kept between 1 and the maximum stack: 5000 coins become 1000, and 0 apples become
  // 1.
  EXPECT_EQ(ItemSet::GetItemClone(ItemId::Coin, 0, 5000)->StackCount(), 1000);
  EXPECT_EQ(ItemSet::GetItemClone(ItemId::Apple, 0, 0)->StackCount(), 1);
  EXPECT_EQ(ItemSet::GetItemClone(ItemId::Apple, 0)->StackCount(), 1);
  EXPECT_EQ(ItemSet::GetItemClone(ItemId::Stone, 7), nullptr);
  // The last argument raises the maximum to 100 for this clone, so 90 apples fit. The next line
  // makes sure that the shared catalogue item still stops at 64.
  EXPECT_EQ(ItemSet::GetItemClone(ItemId::Apple, 0, 90, 0, EnchantmentType::None, 0, 100)->StackCount(), 90);
  EXPECT_EQ(ItemSet::GetItem(ItemId::Apple, 0)->MaxStackCount(), 64) << "changed for everybody";
  // Asking for an orb worth 7 must likewise leave the catalogue's own orb at 1.
  EXPECT_EQ(ItemSet::GetXpOrbItem(7)->ExperienceCount, 7);
  EXPECT_EQ(ItemSet::GetItem(ItemId::XpOrb, 0)->ExperienceCount, 1);
}

}  // namespace
}  // namespace Qel::Quarvo
