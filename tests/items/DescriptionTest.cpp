/*
 * Tests the texts that are made from items: descriptions with enchantments and potion durations,
 * the grouping and name list of the creative backpack, and the plain capitals in which names are
 * compared. Descriptions and backpack both take their names from one shared localization
 * controller. The backpack's counts are checked against the sizes of the ItemSet lists, so they
 * need no update when the catalogue grows.
 */
#include "items/ItemDescription.h"

#include <gtest/gtest.h>

#include "engine/text/UpperCase.h"
#include "items/CreativeBackpack.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"

namespace Qel::Quarvo {
namespace {

// Used as it is, it answers with the name of the id, such as "Iron_Sword", which keeps the
// expected texts independent of a language.
const ILocalizationController NAMES_OF_IDS;

// Works on a clone, so the catalogue stays unchanged. The enchantments are replaced even by the
// empty default, and the id must be one that can be cloned, as the result is not checked for null.
std::string Text(ItemId id, int decorId = 0, std::vector<EnchantElement> enchantments = {}, int potionLvl = 0,
                 CustomItemDescriptionType type = CustomItemDescriptionType::None) {
  ItemPtr item = ItemSet::GetItemClone(id, decorId, -1, potionLvl);
  item->ItemProperties.Enchantment.Enchantments = std::move(enchantments);
  return GetDescription(*item, NAMES_OF_IDS, type);
}

TEST(Description, SaysWhatAnItemIs) {
  using enum EnchantmentType;
  EXPECT_EQ(Text(ItemId::Stone), "Stone");
  EXPECT_EQ(Text(ItemId::SlopeSpecial, 12), "Stone_Bricks (Slope)");
  EXPECT_EQ(Text(ItemId::Rocket, 20), "Rocket MediumWeight");
  EXPECT_EQ(Text(ItemId::Iron_Sword, 0, {{2, Sharpness}, {1, Mending}}), "Iron_Sword\nSharpness 2\nMending 1");
  // Two enchantments get a line each, but four are set two to a line, and the comma and space stay
  // in front of the line break.
  EXPECT_EQ(Text(ItemId::Iron_Sword, 0, {{2, Sharpness}, {1, Looting}, {1, Mending}, {3, Unbreaking}}),
            "Iron_Sword\nSharpness 2, Looting 1, \nMending 1, Unbreaking 3");
  EXPECT_EQ(Text(ItemId::Iron_Sword, 0, {{2, Sharpness}, {1, Mending}}, 0,
                 CustomItemDescriptionType::OneEnchantsInDescription),
            "Iron_Sword\nSharpness 2");
  // The no-break space U+00A0 ties each level to its name, so a wrapped line can only break
  // between enchantments.
  EXPECT_EQ(Text(ItemId::Iron_Sword, 0, {{2, Sharpness}, {1, Looting}, {1, Mending}}, 0,
                 CustomItemDescriptionType::EnchantsInOneLine),
            "Iron_Sword\nSharpness\u00A02, Looting\u00A01, Mending\u00A01");
  EXPECT_EQ(Text(ItemId::Potion, 6, {}, 2), "Potion 2\n(1:30)");
  EXPECT_EQ(Text(ItemId::Potion, 6, {}, 2, CustomItemDescriptionType::HidePotionDuration), "Potion 2");
  EXPECT_EQ(Text(ItemId::Potion, 9), "Potion\nInstant");
  EXPECT_EQ(Text(ItemId::Arrow, 6), "Arrow\n(0:22)");
  EXPECT_EQ(Text(ItemId::Potion, 0), "Potion");
}

TEST(Description, KnowsEveryEnchantmentAndPotion) {
  for (EnchantmentType type : KitloCore::ValuesOf<EnchantmentType>()) {
    EXPECT_TRUE(KitloCore::FromName<UIElement>(KitloCore::NameOf(type))) << ToString(type);
  }
  for (const Item* item : ItemSet::GetEquipmentItems()) {
    EXPECT_EQ(GetDescription(*item, NAMES_OF_IDS).find("Doesn't"), std::string::npos) << item->ToString();
  }
}

TEST(CreativeBackpack, SortsTheCatalogueIntoGroups) {
  CreativeBackpack backpack(NAMES_OF_IDS);
  EXPECT_EQ(backpack.GetContainers(BlockInventoryType::Tool), nullptr);
  const auto* food = backpack.GetContainers(BlockInventoryType::Food);
  // Stops here on null, since the loop below dereferences the pointer.
  ASSERT_NE(food, nullptr);
  std::vector<ItemContainerType> groups;
  for (const auto& group : *food) groups.push_back(group.Type);
  EXPECT_EQ(groups, (std::vector{ItemContainerType::None, ItemContainerType::Vegetables, ItemContainerType::Meat,
                                 ItemContainerType::Fish}));
  // The backpack has to hold as many items as the six lists together, so none may get lost or be
  // added while sorting.
  const size_t all = ItemSet::GetFoodItems().size() + ItemSet::GetEquipmentItems().size() +
                     ItemSet::GetDecorationItems().size() + ItemSet::GetBlocksItems().size() +
                     ItemSet::GetOtherItems().size() + ItemSet::GetMechanismsItems().size();
  EXPECT_EQ(backpack.GetAllItems().size(), all);
  const auto& names = backpack.GetAllItemsByNames();
  ASSERT_EQ(names.size(), all);
  EXPECT_EQ(names[1].Name.Plain, "BREAD");
  EXPECT_EQ(names[1].Item->ItemId, ItemId::Bread);
}

TEST(UpperCase, NamesAreComparedWithoutAccents) {
  // The result can be longer than the name, as with ß and Œ. Scripts without capitals pass
  // through, and so does the text with the byte 0xFF, which is not valid UTF-8: it comes back
  // unchanged, with "meat" still in small letters.
  constexpr std::pair<const char*, const char*> CASES[] = {
      {"Çelik kılıç, İp", "CELIK KILIC, IP"},
      {"Железный, зелёный", "ЖЕЛЕЗНЫЙ, ЗЕЛЕНЫЙ"},  // й is a letter of its own
      {"Cửa sồi, đá", "CUA SOI, DA"},
      {"Cu\u031B\u0309a", "CUA"},  // with marks that are letters by themselves
      {"Œuf, weiß, żółty", "OEUF, WEISS, ZOLTY"},
      {"l’épée", "L'EPEE"},
      {"فأس حديدية", "فاس حديديه"},
      {"ประตูไม้", "ประตูไม้"},
      {"참나무 문", "참나무 문"},
      {"ガラス, हिंदी", "ガラス, हिंदी"},
      {"\xFFmeat", "\xFFmeat"}};
  for (const auto& [name, plain] : CASES) EXPECT_EQ(Engine::ToPlainCapitals(name), plain);
}

}  // namespace
}  // namespace Qel::Quarvo
