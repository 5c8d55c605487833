/*
 * Holds the table of enchantments and decides from it which ones an item can carry, which it is
 * offered at random and how two sets merge. Two filters work side by side: ItemType picks the
 * entries that a random draw considers, while Applies and the exclusion rows decide whether the
 * item can take one. SetEnchants runs the whole path: GetPosibleEnchants makes the offers, Roll
 * draws one, EnchantItem writes it through AddEnchant, and the next round starts with half the
 * power. The results live in the item's own ItemProperties, and nothing here is kept between
 * calls.
 */
#include "items/EnchantSet.h"

#include <algorithm>
#include <array>

#include "core/RandomManager.h"
#include "items/ItemSet.h"

namespace Qel::Quarvo::EnchantSet {

namespace {

using Id = ItemId;

// Joins two lists at compile time, so that the table below can build larger lists from smaller
// ones. Repeated ids are not removed.
template <size_t A, size_t B>
constexpr std::array<ItemId, A + B> operator+(const std::array<ItemId, A>& a, const std::array<ItemId, B>& b) {
  std::array<ItemId, A + B> all{};
  // The inner copy returns the position just after the last element of a, which is where b begins:
  // with 4 boots and 4 helmets, the helmets start at index 4.
  std::copy(b.begin(), b.end(), std::copy(a.begin(), a.end(), all.begin()));
  return all;
}
// Counts its arguments, so a list can grow without a size to correct.
template <class... Ids>
constexpr std::array<ItemId, sizeof...(Ids)> List(Ids... ids) {
  return {ids...};
}

// Joined to the lists of what books can take too. TRIDENT and CROSSBOW go without it, so
// IsCompatible refuses their enchantments on a book, even though GetEnchantmentWeight lets a plain
// book past the type filter.
constexpr auto BOOKS = List(Id::Enchanted_Book, Id::Book);
constexpr auto BOOTS_ALONE = List(Id::Leather_Boots, Id::Golden_Boots, Id::Iron_Boots, Id::Diamond_Boots);
constexpr auto HELMETS_ALONE = List(Id::Leather_Cap, Id::Golden_Helmet, Id::Iron_Helmet, Id::Diamond_Helmet);
constexpr auto ARMOUR_ALONE =
    BOOTS_ALONE + HELMETS_ALONE +
    List(Id::Leather_Tunic, Id::Leather_Pants, Id::Golden_Chestplate, Id::Golden_Leggings, Id::Iron_Chestplate,
         Id::Iron_Leggings, Id::Diamond_Chestplate, Id::Diamond_Leggings);
constexpr auto SWORDS_ALONE =
    List(Id::Wooden_Sword, Id::Stone_Sword, Id::Iron_Sword, Id::Golden_Sword, Id::Diamond_Sword);
constexpr auto AXES_ALONE = List(Id::Wooden_Axe, Id::Stone_Axe, Id::Iron_Axe, Id::Golden_Axe, Id::Diamon_Axe);
constexpr auto DIGGING_ALONE =
    AXES_ALONE + List(Id::Wooden_Pickaxe, Id::Wooden_Shovel, Id::Stone_Pickaxe, Id::Stone_Shovel, Id::Iron_Pickaxe,
                      Id::Iron_Shovel, Id::Golden_Pickaxe, Id::Golden_Shovel, Id::Diamon_Pickaxe, Id::Diamond_Shovel);
// Hoes enter only the two DURABLE lists, so the only enchantments they can carry are Unbreaking,
// Mending and VanishingCurse.
constexpr auto HOES_ALONE = List(Id::Wooden_Hoe, Id::Stone_Hoe, Id::Iron_Hoe, Id::Golden_Hoe, Id::Diamond_Hoe);

// The lists with books are the ones that the table refers to. Those ending in _ALONE exist so that
// a joined list does not get the books twice.
constexpr auto ARMOUR = ARMOUR_ALONE + BOOKS;
constexpr auto BOOTS = BOOTS_ALONE + BOOKS;
constexpr auto HELMETS = HELMETS_ALONE + BOOKS;
constexpr auto SWORDS = SWORDS_ALONE + BOOKS;
// Lets axes carry Sharpness, Smite and BaneOfArthropods. Those entries have ItemType::Sword, so an
// axe without a WeaponType is not offered them in a draw, but can still get them through
// EnchantItem.
constexpr auto SWORDS_AND_AXES = SWORDS_ALONE + AXES_ALONE + BOOKS;
constexpr auto DIGGING = DIGGING_ALONE + BOOKS;
// Efficiency and SilkTouch take shears; Fortune uses plain DIGGING and does not.
constexpr auto DIGGING_AND_SHEARS = DIGGING + List(Id::Shears);
constexpr auto BOW = List(Id::Bow) + BOOKS;
constexpr auto FISHING_ROD = List(Id::Fishing_Rod) + BOOKS;
// Used by VanishingCurse alone; Unbreaking and Mending take DURABLE, which adds the shield.
constexpr auto DURABLE_BUT_SHIELD = SWORDS_ALONE + HOES_ALONE + DIGGING_ALONE + ARMOUR_ALONE +
                                    List(Id::Bow, Id::Shears, Id::Flint_and_Steel, Id::Fishing_Rod, Id::Trident) +
                                    BOOKS;
constexpr auto DURABLE = DURABLE_BUT_SHIELD + List(Id::Shield);
constexpr auto TRIDENT = List(Id::Trident);
constexpr auto CROSSBOW = List(Id::Crossbow);

// One entry for each type, since GetEnchantData returns the first match. EnchantingLevels holds
// the power range of level n at index n - 1. Neighbouring ranges may overlap, in which case the
// higher level wins: Protection at power 15 fits 1 to 21 and 12 to 32, and is offered at level 2.
// Applies only refers to the lists above, so they must have static lifetime. The initialisers have
// to stay in the order in which Enchant declares its fields.
constexpr Enchant ENCHANTS[] = {
    {.EnchantmentType = EnchantmentType::Protection,
     .MaxLevel = 4,
     .Applies = ARMOUR,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Armor,
     .Weight = 10,
     .EnchantingLevels = {{1, 21}, {12, 32}, {23, 43}, {34, 54}}},
    {.EnchantmentType = EnchantmentType::FireProtection,
     .MaxLevel = 4,
     .Applies = ARMOUR,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Armor,
     .Weight = 5,
     .EnchantingLevels = {{10, 22}, {18, 30}, {26, 38}, {34, 46}}},
    {.EnchantmentType = EnchantmentType::FeatherFalling,
     .MaxLevel = 4,
     .Applies = BOOTS,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Armor,
     .Weight = 5,
     .EnchantingLevels = {{5, 15}, {11, 21}, {17, 27}, {23, 33}}},
    {.EnchantmentType = EnchantmentType::BlastProtection,
     .MaxLevel = 4,
     .Applies = ARMOUR,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Armor,
     .Weight = 2,
     .EnchantingLevels = {{5, 17}, {13, 25}, {21, 33}, {29, 41}}},
    {.EnchantmentType = EnchantmentType::ProjectileProtection,
     .MaxLevel = 4,
     .Applies = ARMOUR,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Armor,
     .Weight = 5,
     .EnchantingLevels = {{3, 18}, {9, 24}, {15, 30}, {21, 36}}},
    {.EnchantmentType = EnchantmentType::Respiration,
     .MaxLevel = 3,
     .Applies = HELMETS,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Armor,
     .Weight = 2,
     .EnchantingLevels = {{10, 40}, {20, 50}, {30, 60}}},
    {.EnchantmentType = EnchantmentType::AquaAffinity,
     .MaxLevel = 1,
     .Applies = HELMETS,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Armor,
     .Weight = 2,
     .EnchantingLevels = {{1, 41}}},
    {.EnchantmentType = EnchantmentType::Thorns,
     .MaxLevel = 3,
     .Applies = ARMOUR,
     .MultiplyerItem = 8,
     .MultiplayerBook = 4,
     .ItemType = ItemType::Armor,
     .Weight = 1,
     .EnchantingLevels = {{10, 60}, {30, 80}, {50, 100}}},
    {.EnchantmentType = EnchantmentType::DepthStrider,
     .MaxLevel = 3,
     .Applies = BOOTS,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Armor,
     .Weight = 2,
     .EnchantingLevels = {{10, 25}, {20, 35}, {30, 45}}},
    {.EnchantmentType = EnchantmentType::FrostWalker,
     .MaxLevel = 2,
     .Applies = BOOTS,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Armor,
     .Weight = 2,
     .Treasure = true,
     .EnchantingLevels = {{10, 25}, {20, 35}}},
    {.EnchantmentType = EnchantmentType::BindingCurse,
     .MaxLevel = 1,
     .Applies = ARMOUR,
     .MultiplyerItem = 8,
     .MultiplayerBook = 4,
     .ItemType = ItemType::Armor,
     .Weight = 1,
     .Treasure = true,
     .EnchantingLevels = {{25, 50}}},
    {.EnchantmentType = EnchantmentType::Sharpness,
     .MaxLevel = 5,
     .Applies = SWORDS_AND_AXES,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Sword,
     .Weight = 10,
     .EnchantingLevels = {{1, 21}, {12, 32}, {23, 43}, {34, 54}, {45, 65}}},
    {.EnchantmentType = EnchantmentType::Smite,
     .MaxLevel = 5,
     .Applies = SWORDS_AND_AXES,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Sword,
     .Weight = 5,
     .EnchantingLevels = {{5, 25}, {13, 33}, {21, 41}, {29, 49}, {37, 57}}},
    {.EnchantmentType = EnchantmentType::BaneOfArthropods,
     .MaxLevel = 5,
     .Applies = SWORDS_AND_AXES,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Sword,
     .Weight = 5,
     .EnchantingLevels = {{5, 25}, {13, 33}, {21, 41}, {29, 49}, {37, 57}}},
    {.EnchantmentType = EnchantmentType::Knockback,
     .MaxLevel = 2,
     .Applies = SWORDS,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Sword,
     .Weight = 5,
     .EnchantingLevels = {{5, 55}, {25, 75}}},
    {.EnchantmentType = EnchantmentType::FireAspect,
     .MaxLevel = 2,
     .Applies = SWORDS,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Sword,
     .Weight = 2,
     .EnchantingLevels = {{10, 60}, {30, 80}}},
    {.EnchantmentType = EnchantmentType::Looting,
     .MaxLevel = 3,
     .Applies = SWORDS,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Sword,
     .Weight = 2,
     .EnchantingLevels = {{15, 65}, {24, 74}, {33, 83}}},
    {.EnchantmentType = EnchantmentType::Power,
     .MaxLevel = 5,
     .Applies = BOW,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Bow,
     .Weight = 10,
     .EnchantingLevels = {{1, 16}, {11, 26}, {21, 36}, {31, 46}, {41, 56}}},
    {.EnchantmentType = EnchantmentType::Punch,
     .MaxLevel = 2,
     .Applies = BOW,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Bow,
     .Weight = 2,
     .EnchantingLevels = {{12, 37}, {32, 57}}},
    {.EnchantmentType = EnchantmentType::Flame,
     .MaxLevel = 1,
     .Applies = BOW,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Bow,
     .Weight = 5,
     .EnchantingLevels = {{20, 50}}},
    {.EnchantmentType = EnchantmentType::Infinity,
     .MaxLevel = 1,
     .Applies = BOW,
     .MultiplyerItem = 8,
     .MultiplayerBook = 4,
     .ItemType = ItemType::Bow,
     .Weight = 1,
     .EnchantingLevels = {{20, 50}}},
    {.EnchantmentType = EnchantmentType::QuickCharge,
     .MaxLevel = 3,
     .Applies = CROSSBOW,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Crossbow,
     .Weight = 10,
     .EnchantingLevels = {{1, 100}, {1, 100}, {1, 100}}},
    {.EnchantmentType = EnchantmentType::Multishot,
     .MaxLevel = 1,
     .Applies = CROSSBOW,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Crossbow,
     .Weight = 3,
     .EnchantingLevels = {{1, 100}}},
    {.EnchantmentType = EnchantmentType::Piercing,
     .MaxLevel = 4,
     .Applies = CROSSBOW,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Crossbow,
     .Weight = 30,
     .EnchantingLevels = {{1, 100}, {1, 100}, {1, 100}, {1, 100}}},
    {.EnchantmentType = EnchantmentType::Efficiency,
     .MaxLevel = 5,
     .Applies = DIGGING_AND_SHEARS,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Tool,
     .Weight = 10,
     .EnchantingLevels = {{1, 51}, {11, 61}, {21, 71}, {31, 81}, {41, 91}}},
    {.EnchantmentType = EnchantmentType::SilkTouch,
     .MaxLevel = 1,
     .Applies = DIGGING_AND_SHEARS,
     .MultiplyerItem = 8,
     .MultiplayerBook = 4,
     .ItemType = ItemType::Tool,
     .Weight = 1,
     .EnchantingLevels = {{15, 65}}},
    {.EnchantmentType = EnchantmentType::Fortune,
     .MaxLevel = 3,
     .Applies = DIGGING,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Tool,
     .Weight = 2,
     .EnchantingLevels = {{15, 65}, {24, 74}, {33, 83}}},
    {.EnchantmentType = EnchantmentType::LuckOfTheSea,
     .MaxLevel = 3,
     .Applies = FISHING_ROD,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::FishingRod,
     .Weight = 2,
     .EnchantingLevels = {{15, 65}, {24, 74}, {33, 83}}},
    {.EnchantmentType = EnchantmentType::Lure,
     .MaxLevel = 3,
     .Applies = FISHING_ROD,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::FishingRod,
     .Weight = 2,
     .EnchantingLevels = {{15, 65}, {24, 74}, {33, 83}}},
    {.EnchantmentType = EnchantmentType::Unbreaking,
     .MaxLevel = 3,
     .Applies = DURABLE,
     .MultiplyerItem = 2,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Anything,
     .Weight = 5,
     .EnchantingLevels = {{5, 55}, {13, 63}, {21, 71}}},
    {.EnchantmentType = EnchantmentType::Mending,
     .MaxLevel = 1,
     .Applies = DURABLE,
     .MultiplyerItem = 4,
     .MultiplayerBook = 2,
     .ItemType = ItemType::Anything,
     .Weight = 2,
     .Treasure = true,
     .EnchantingLevels = {{25, 75}}},
    {.EnchantmentType = EnchantmentType::VanishingCurse,
     .MaxLevel = 1,
     .Applies = DURABLE_BUT_SHIELD,
     .MultiplyerItem = 8,
     .MultiplayerBook = 4,
     .ItemType = ItemType::Anything,
     .Weight = 1,
     .Treasure = true,
     .EnchantingLevels = {{25, 80}}},
    {.EnchantmentType = EnchantmentType::Loyalty,
     .MaxLevel = 3,
     .Applies = TRIDENT,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Trident,
     .Weight = 5,
     .EnchantingLevels = {{1, 100}, {1, 100}, {1, 100}}},
    {.EnchantmentType = EnchantmentType::Impaler,
     .MaxLevel = 3,
     .Applies = TRIDENT,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Trident,
     .Weight = 2,
     .EnchantingLevels = {{1, 100}, {1, 100}, {1, 100}, {1, 100}, {1, 100}}},
    {.EnchantmentType = EnchantmentType::Riptide,
     .MaxLevel = 3,
     .Applies = TRIDENT,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Trident,
     .Weight = 2,
     .EnchantingLevels = {{1, 100}, {1, 100}, {1, 100}}},
    {.EnchantmentType = EnchantmentType::Channeling,
     .MaxLevel = 3,
     .Applies = TRIDENT,
     .MultiplyerItem = 1,
     .MultiplayerBook = 1,
     .ItemType = ItemType::Trident,
     .Weight = 1,
     .EnchantingLevels = {{1, 100}}},
};

// Enchantments that exclude each other: an item carries only one of each list.
constexpr EnchantmentType INCOMPATIBLE[][4] = {
    {EnchantmentType::Sharpness, EnchantmentType::Smite, EnchantmentType::BaneOfArthropods},
    {EnchantmentType::Fortune, EnchantmentType::SilkTouch},
    {EnchantmentType::Protection, EnchantmentType::FireProtection, EnchantmentType::ProjectileProtection,
     EnchantmentType::BlastProtection},
    {EnchantmentType::DepthStrider, EnchantmentType::FrostWalker},
    {EnchantmentType::Riptide, EnchantmentType::Loyalty},
    {EnchantmentType::Riptide, EnchantmentType::Channeling},
    {EnchantmentType::Multishot, EnchantmentType::Piercing},
};

// Two types exclude each other when one row holds both. Riptide has separate rows with Loyalty and
// with Channeling, because a single row of the three would also keep Loyalty and Channeling apart.
bool AreExclusive(EnchantmentType a, EnchantmentType b) {
  // A type does not exclude itself. Otherwise an enchantment that the item already has would count
  // as incompatible and could not be offered again for merging.
  return a != b && std::ranges::any_of(INCOMPATIBLE, [&](const auto& set) {
           return std::ranges::find(set, a) != std::end(set) && std::ranges::find(set, b) != std::end(set);
         });
}

}  // namespace

// Returns a reference in every case, so callers need no null check. For a type that the table
// lacks it is a default entry, which has static lifetime and so stays valid after the return.
const Enchant& GetEnchantData(EnchantmentType type) {
  static constexpr Enchant NONE;
  auto found = std::ranges::find(ENCHANTS, type, &Enchant::EnchantmentType);
  return found == std::end(ENCHANTS) ? NONE : *found;
}

// Gives the class by which GetEnchantmentWeight filters. The ids are tested before the properties,
// because any WeaponType other than None would turn the item into a Sword. Among the properties
// armour comes first, then weapon, then tool, and what has none of them is Anything.
ItemType GetItemType(const Item& item) {
  switch (item.ItemId) {
    case ItemId::Bow:
      return ItemType::Bow;
    case ItemId::Fishing_Rod:
      return ItemType::FishingRod;
    case ItemId::Trident:
      return ItemType::Trident;
    case ItemId::Crossbow:
      return ItemType::Crossbow;
    default:
      break;
  }
  const ItemProperties& p = item.ItemProperties;
  if (p.Armor.ArmorType != ArmorType::None) return ItemType::Armor;
  if (p.Weapon.WeaponType != WeaponType::None) return ItemType::Sword;
  return p.Tool.ToolType != ToolType::None ? ItemType::Tool : ItemType::Anything;
}

// The higher the result, the larger the random bonus in SetEnchants can be. A result of -1 means
// that the item cannot be enchanted there, and SetEnchants then leaves it as it is.
int GetEnchantability(const Item& item) {
  switch (item.ItemId) {
    case ItemId::Bow:
    case ItemId::Fishing_Rod:
    case ItemId::Trident:
    case ItemId::Crossbow:
      return 15;
    case ItemId::Book:
      return 1;
    case ItemId::Shield:
      return 10;
    default:
      break;
  }
  struct Material {
    ItemMaterial Id;
    int Armour, Tools;
  };
  // Here -1 marks a material with no value for that kind, and it is returned as it stands. Iron
  // gives 9 for armour and 14 for a sword or tool; leather gives 15 for armour and -1 for the
  // rest.
  constexpr Material MATERIALS[] = {{ItemMaterial::Wooden, -1, 15}, {ItemMaterial::Stone, -1, 5},
                                    {ItemMaterial::Iron, 9, 14},    {ItemMaterial::Dimond, 10, 10},
                                    {ItemMaterial::Golden, 25, 22}, {ItemMaterial::Leather, 15, -1}};
  const ItemProperties& p = item.ItemProperties;
  ToolType tool = p.Tool.ToolType;
  bool isArmour = p.Armor.ArmorType != ArmorType::None;
  bool isSword = p.Weapon.WeaponType == WeaponType::Sword;
  // Just these four kinds use the Tools column. Any other tool that is neither armour nor a sword
  // ends at -1 below.
  bool isTool = tool == ToolType::Axe || tool == ToolType::Hoe || tool == ToolType::Pickaxe || tool == ToolType::Shovel;
  if (!isArmour && !isSword && !isTool) return -1;
  // The same precedence as in the return below: the material must come from the property that
  // chose the column, or an item with several properties would mix the two.
  ItemMaterial id = isArmour ? p.Armor.ItemMaterial : isSword ? p.Weapon.ItemMaterial : p.Tool.ItemMaterial;
  auto material = std::ranges::find(MATERIALS, id, &Material::Id);
  if (material == std::end(MATERIALS)) return -1;
  return isArmour ? material->Armour : material->Tools;
}

// Narrower than GetEnchantability: an item whose only kind is ToolType::Hoe has a value there, but
// is refused here.
bool IsEnchantmentSource(const Item& item) {
  const ItemProperties& p = item.ItemProperties;
  ToolType tool = p.Tool.ToolType;
  return item.ItemId == ItemId::Bow || item.ItemId == ItemId::Book || item.ItemId == ItemId::Fishing_Rod ||
         item.ItemId == ItemId::Crossbow || p.Armor.ArmorType != ArmorType::None ||
         p.Weapon.WeaponType == WeaponType::Sword || p.Weapon.WeaponType == WeaponType::Trident ||
         tool == ToolType::Axe || tool == ToolType::Pickaxe || tool == ToolType::Shovel;
}

bool IsEnchantmentFuel(const Item& item) { return item.ItemId == ItemId::Lapis_Lazuli; }

// The list is passed apart from the item, so a set can be tested that the item does not carry yet.
// The item only supplies its id, which must be in Applies; for an unknown type Applies is that of
// the default entry. An enchantment already in the list does not stand in its own way.
bool IsCompatible(const Item& item, const std::vector<EnchantElement>& data, EnchantmentType sacrifice) {
  auto applies = GetEnchantData(sacrifice).Applies;
  if (std::ranges::find(applies, item.ItemId) == applies.end()) return false;
  return std::ranges::none_of(
      data, [&](const EnchantElement& other) { return AreExclusive(other.EnchantmentType, sacrifice); });
}

bool IsCompatible(const Item& item, EnchantmentType enchantment) {
  return IsCompatible(item, item.ItemProperties.Enchantment.Enchantments, enchantment);
}

// Applies only the filter by class and treasure, so the result can still hold entries that the
// item cannot carry. GetPosibleEnchants sorts those out. The pointers lead into the static table
// and stay valid.
std::vector<const Enchant*> GetEnchantmentWeight(const Item& item, bool includeTreasure) {
  std::vector<const Enchant*> fitting;
  ItemType type = GetItemType(item);
  for (const Enchant& enchant : ENCHANTS) {
    // Entries for Anything suit every item. A plain book passes for all classes, and its real
    // limits come from Applies: Sharpness remains, Riptide falls out.
    bool isOfType = enchant.ItemType == ItemType::Anything || enchant.ItemType == type || item.ItemId == ItemId::Book;
    if (isOfType && (includeTreasure || !enchant.Treasure)) fitting.push_back(&enchant);
  }
  return fitting;
}

// Makes at most one offer for each enchantment, at the highest level whose range contains the
// power, both ends included.
std::vector<EnchantElement> GetPosibleEnchants(const Item& item, int power, bool treasure) {
  std::vector<EnchantElement> offers;
  for (const Enchant* enchant : GetEnchantmentWeight(item, treasure)) {
    if (!IsCompatible(item, enchant->EnchantmentType)) continue;
    // Runs downwards and stops at the first match. Sharpness at power 25 fails level 5 (45 to 65)
    // and level 4 (34 to 54) and is offered at level 3 (23 to 43), although level 2 (12 to 32)
    // would fit as well.
    for (int level = int(std::size(enchant->EnchantingLevels)); level > 0; --level) {
      Enchant::EnchantingLevel range = enchant->EnchantingLevels[level - 1];
      // A maximum of 0 marks a slot that the entry leaves empty; Flame fills only the first.
      // Without this test a power of 0, which SetEnchants can reach by halving, would match the
      // empty range 0 to 0.
      if (range.MelMax == 0 || power < range.MelMin || power > range.MelMax) continue;
      offers.push_back({level, enchant->EnchantmentType});
      break;
    }
  }
  return offers;
}

// Draws one candidate with a chance in proportion to its weight. The result points into the given
// vector, so it must be used while that vector lives and is unchanged. An empty vector gives null.
const EnchantElement* Roll(const std::vector<EnchantElement>& candidates) {
  auto weight = [](const EnchantElement& candidate) {
    const Enchant& data = GetEnchantData(candidate.EnchantmentType);
    return data.Treasure ? 0 : data.Weight;
  };
  int total = 0;
  for (const EnchantElement& candidate : candidates) total += weight(candidate);
  int place = Core::RandomManager::Next(total);
  for (const EnchantElement& candidate : candidates) {
    // Walks along the weights until the drawn place is used up. With weights 10, 5 and 2 the total
    // is 17; place 12 becomes 2, then -3, so the second is chosen. A weight of 0 cannot take the
    // place below zero, so such a candidate is passed over.
    place -= weight(candidate);
    if (place < 0) return &candidate;
  }
  return nullptr;
}

// Adds a new enchantment only if it is compatible, and otherwise drops it without a sign to the
// caller. One that is already in the list is merged without that test.
void AddEnchant(const Item& target, std::vector<EnchantElement>& data, EnchantmentType sacrifice, int level) {
  auto same = std::ranges::find(data, sacrifice, &EnchantElement::EnchantmentType);
  if (same == data.end()) {
    if (IsCompatible(target, data, sacrifice)) data.push_back({level, sacrifice});
    return;
  }
  // The higher level wins, and two equal ones give one more: Sharpness 2 and 3 make 3, 3 and 3
  // make 4, and 5 and 5 stay at 5.
  int merged = std::max(same->Level, level);
  // Merging ends at the highest level. Found enchantments may lie above it.
  if (same->Level == level && level < GetEnchantData(sacrifice).MaxLevel) ++merged;
  // The merged level is computed before this, because erasing invalidates the iterator. The merged
  // element moves to the end of the list.
  data.erase(same);
  data.push_back({merged, sacrifice});
}

// Works directly on the target's own list. A new enchantment keeps the given level, even one above
// MaxLevel.
void EnchantItem(Item& target, EnchantmentType enchantment, int level) {
  AddEnchant(target, target.ItemProperties.Enchantment.Enchantments, enchantment, level);
}

void EnchantItem(Item& target, const Item& sacrifice) {
  // A copy, because the sacrifice may be the target itself.
  const std::vector<EnchantElement> added = sacrifice.ItemProperties.Enchantment.Enchantments;
  // Each element is judged against what the target has by then, so the order counts and a part may
  // be dropped: a sword with Sharpness gets Looting from the sacrifice, but not Smite. The
  // sacrifice's own list stays as it was, unless it is the target.
  for (const EnchantElement& element : added) EnchantItem(target, element.EnchantmentType, element.Level);
}

// Enchants at random, with a power made from the given level, the item's enchantability and
// chance. It adds to what the item already carries.
void SetEnchants(Item& item, int enchantmentLevel, bool treasure) {
  using namespace Core::RandomManager;
  int enchantability = GetEnchantability(item);
  if (enchantability < 0) return;
  // Two draws make middling sums likelier than the extremes. Enchantability 10 gives 10 / 4 + 1 =
  // 3, so each draw is 0 to 2 and the bonus 0 to 4. For a book, 1 / 4 is 0 and there is no bonus.
  int bonus = Next(enchantability / 4 + 1) + Next(enchantability / 4 + 1);
  float spread = 1 + (NextFloat() + NextFloat() - 1) * 0.15f;
  // The spread is about 0.85 to 1.15. Level 30 with bonus 2 makes 33, and a spread of 1.1 turns
  // that into 36. The lower bound of 1 keeps the first round within reach of the ranges that begin
  // at 1.
  int power = std::max(Engine::RoundToInt(spread * float(enchantmentLevel + bonus + 1)), 1);
  do {
    // Made anew in each round, because both the halved power and the enchantment just added change
    // what fits. After Sharpness, Smite is no longer offered.
    std::vector<EnchantElement> candidates = GetPosibleEnchants(item, power, treasure);
    const EnchantElement* chosen = Roll(candidates);
    if (!chosen) return;
    EnchantItem(item, chosen->EnchantmentType, chosen->Level);
    // A book stops after one enchantment. Other items go on with a chance of (power + 1) / 50: at
    // power 33 that is 34 / 50, or 68 percent, and at the halved 16 it is 34 percent.
    if (item.ItemId == ItemId::Book || NextFloat() > float(power + 1) / 50) return;
    // Ensures an end: at power 0 no range in the table fits, the candidates are empty and Roll
    // returns null.
    power /= 2;
  } while (true);
}

// Picks among the enchantments whose ranges contain power 1, each with the same chance, as weights
// are not used here. For an unenchanted sword that leaves Sharpness alone. An item without
// candidates stays unchanged.
void SetRandomEnchant(Item& item) {
  std::vector<EnchantElement> candidates = GetPosibleEnchants(item, 1, false);
  if (candidates.empty()) return;
  EnchantmentType type = candidates[size_t(Core::RandomManager::Next(int(candidates.size())))].EnchantmentType;
  // Only the type is taken from the candidate; the level is drawn separately.
  EnchantItem(item, type, Core::RandomManager::Next(1, GetEnchantData(type).MaxLevel));
}

// Turns a book into an enchanted one as a new stack that takes over the name and the enchantments,
// leaving the given book unchanged. The clone is used without a null check, so the catalogue must
// contain Enchanted_Book.
ItemPtr BindBook(const Item& book) {
  ItemPtr bound = ItemSet::GetItemClone(ItemId::Enchanted_Book, 0);
  bound->ItemName = book.ItemName;
  bound->ItemProperties.Enchantment = book.ItemProperties.Enchantment;
  return bound;
}

}  // namespace Qel::Quarvo::EnchantSet
