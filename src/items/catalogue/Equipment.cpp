/*
 * Lists tools, weapons, armour, potions, tipped arrows and enchanted books. FIRST and MADE are
 * written out and fixed at compile time; the potions, tipped arrows and enchanted books that
 * follow them are spelled out by MakeAll() from the short lists EFFECTS, BASES and BOOKS. The
 * first call of Equipment() joins it all into one vector, and later calls return a span over that
 * same vector. The order in which MakeAll() appends is the order of the list.
 */
#include <vector>

#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// Tool, Weapon and Armor set the stack to 1 and write one number into both the current and the
// greatest value, so 65 means a durability of 65 out of 65. Mind the order of the last two
// arguments: damage then durability for tools and weapons, but durability then defense for armour,
// as in 300, 0 for the Shield. The Splash_Potion row here is pinned to variant 18 and keeps the
// stack of 64, unlike the splash potions made in MakeAll(). Arrow is the plain one, with variant
// 0.
constexpr ItemKind FIRST[] = {
    {.Id = ItemId::Bucket, .MaxStackCount = 16},
    {.Id = ItemId::Water_Bucket, .MaxStackCount = 1},
    {.Id = ItemId::Lava_Bucket, .MaxStackCount = 1, .BurningTime = 20000},
    Tool({.Id = ItemId::Flint_and_Steel}, ToolType::FlintAndSteel, ItemMaterial::None, 1, 65),
    {.Id = ItemId::TNT},
    {.Id = ItemId::Snowball},
    {.Id = ItemId::Splash_Potion, .FirstDecor = 18, .LastDecor = 18, .Potion = {PotionType::Experience}},
    Tool({.Id = ItemId::Hammer}, ToolType::Hammer, ItemMaterial::Hammer, 1, 65),
    {.Id = ItemId::Picker, .MaxStackCount = 1},
    Tool({.Id = ItemId::Trowel}, ToolType::Trowel, ItemMaterial::Trowel, 1, 65),
    Tool({.Id = ItemId::Shears}, ToolType::Shears, ItemMaterial::None, 1, 238),
    Tool({.Id = ItemId::Fishing_Rod, .BurningTime = 300}, ToolType::FishingRod, ItemMaterial::None, 1, 65),
    Weapon({.Id = ItemId::Bow, .BurningTime = 200}, WeaponType::Bow, ItemMaterial::Bow, 1, 385),
    Weapon({.Id = ItemId::Crossbow, .BurningTime = 300}, WeaponType::Crossbow, ItemMaterial::Crossbow, 1, 385),
    {.Id = ItemId::Arrow},
    Weapon({.Id = ItemId::Trident}, WeaponType::Trident, ItemMaterial::Trident, 9, 251),
    Armor({.Id = ItemId::Shield}, ArmorType::Shield, ItemMaterial::Iron, 300, 0),
};

// What a sword and the tools of one material have in common. Damage is missing because it differs
// from tool to tool and is given with each row.
struct Material {
  KitloCore::ItemMaterial Id;
  float Durability;
  int BurningTime;
};
// WOOD alone has a burning time, so just the wooden tools and sword can carry one. Armour does not
// use these, since its durability differs by piece.
constexpr Material WOOD = {ItemMaterial::Wooden, 60, 200}, STONE = {ItemMaterial::Stone, 132, 0},
                   IRON = {ItemMaterial::Iron, 251, 0}, GOLD = {ItemMaterial::Golden, 33, 0},
                   DIAMOND = {ItemMaterial::Dimond, 1562, 0};

// A sword fills the weapon properties and leaves the tool ones at their defaults; the four makers
// below do the reverse, though they take a damage as well. Sword(Iron_Sword, IRON, 7) gives damage
// 7 of 7, durability 251 of 251 and a burning time of 0.
constexpr ItemKind Sword(ItemId id, Material of, float damage) {
  return Weapon({.Id = id, .BurningTime = of.BurningTime, .Container = Group::Swords}, WeaponType::Sword, of.Id, damage,
                of.Durability);
}
constexpr ItemKind Axe(ItemId id, Material of, float damage) {
  return Tool({.Id = id, .BurningTime = of.BurningTime, .Container = Group::Axes}, ToolType::Axe, of.Id, damage,
              of.Durability);
}
constexpr ItemKind Pickaxe(ItemId id, Material of, float damage) {
  return Tool({.Id = id, .BurningTime = of.BurningTime, .Container = Group::Pickaxes}, ToolType::Pickaxe, of.Id, damage,
              of.Durability);
}
constexpr ItemKind Shovel(ItemId id, Material of, float damage) {
  return Tool({.Id = id, .BurningTime = of.BurningTime, .Container = Group::Shovels}, ToolType::Shovel, of.Id, damage,
              of.Durability);
}
constexpr ItemKind Hoe(ItemId id, Material of, float damage) {
  return Tool({.Id = id, .BurningTime = of.BurningTime, .Container = Group::Hoes}, ToolType::Hoe, of.Id, damage,
              of.Durability);
}
constexpr ItemKind Piece(ItemId id, ArmorType type, ItemMaterial material, float durability, int defense) {
  // Looked up by the number of the armour type, so the entries must follow the order of ArmorType.
  // An index past the end stops the compiler, because MADE is evaluated at compile time. A shield
  // does not pass through here; its row calls Armor directly and has no group.
  constexpr Group GROUPS[] = {Group::None, Group::Helmets, Group::Chestplates, Group::Leggings, Group::Boots};
  return Armor({.Id = id, .Container = GROUPS[int(type)]}, type, material, durability, defense);
}

// Swords come first for the five materials, then the tools material by material. Within a material
// the damage falls by one from axe to pickaxe to shovel to hoe, as in 7, 6, 5, 4 for diamond.
constexpr ItemKind MADE[] = {
    Sword(ItemId::Wooden_Sword, WOOD, 5),
    Sword(ItemId::Stone_Sword, STONE, 6),
    Sword(ItemId::Iron_Sword, IRON, 7),
    Sword(ItemId::Golden_Sword, GOLD, 5),
    Sword(ItemId::Diamond_Sword, DIAMOND, 8),
    Axe(ItemId::Wooden_Axe, WOOD, 4),
    Pickaxe(ItemId::Wooden_Pickaxe, WOOD, 3),
    Shovel(ItemId::Wooden_Shovel, WOOD, 2),
    Hoe(ItemId::Wooden_Hoe, WOOD, 1),
    Axe(ItemId::Stone_Axe, STONE, 5),
    Pickaxe(ItemId::Stone_Pickaxe, STONE, 4),
    Shovel(ItemId::Stone_Shovel, STONE, 3),
    Hoe(ItemId::Stone_Hoe, STONE, 2),
    Axe(ItemId::Iron_Axe, IRON, 6),
    Pickaxe(ItemId::Iron_Pickaxe, IRON, 5),
    Shovel(ItemId::Iron_Shovel, IRON, 4),
    Hoe(ItemId::Iron_Hoe, IRON, 3),
    Axe(ItemId::Golden_Axe, GOLD, 4),
    Pickaxe(ItemId::Golden_Pickaxe, GOLD, 3),
    Shovel(ItemId::Golden_Shovel, GOLD, 2),
    Hoe(ItemId::Golden_Hoe, GOLD, 1),
    Axe(ItemId::Diamon_Axe, DIAMOND, 7),
    Pickaxe(ItemId::Diamon_Pickaxe, DIAMOND, 6),
    Shovel(ItemId::Diamond_Shovel, DIAMOND, 5),
    Hoe(ItemId::Diamond_Hoe, DIAMOND, 4),
    Piece(ItemId::Leather_Cap, ArmorType::Helmet, ItemMaterial::Leather, 56, 1),
    Piece(ItemId::Leather_Tunic, ArmorType::Chestplate, ItemMaterial::Leather, 81, 3),
    Piece(ItemId::Leather_Pants, ArmorType::Leggings, ItemMaterial::Leather, 76, 2),
    Piece(ItemId::Leather_Boots, ArmorType::Boots, ItemMaterial::Leather, 66, 1),
    Piece(ItemId::Iron_Helmet, ArmorType::Helmet, ItemMaterial::Iron, 166, 2),
    Piece(ItemId::Iron_Chestplate, ArmorType::Chestplate, ItemMaterial::Iron, 241, 6),
    Piece(ItemId::Iron_Leggings, ArmorType::Leggings, ItemMaterial::Iron, 226, 5),
    Piece(ItemId::Iron_Boots, ArmorType::Boots, ItemMaterial::Iron, 196, 2),
    Piece(ItemId::Golden_Helmet, ArmorType::Helmet, ItemMaterial::Golden, 78, 2),
    Piece(ItemId::Golden_Chestplate, ArmorType::Chestplate, ItemMaterial::Golden, 113, 5),
    Piece(ItemId::Golden_Leggings, ArmorType::Leggings, ItemMaterial::Golden, 106, 3),
    Piece(ItemId::Golden_Boots, ArmorType::Boots, ItemMaterial::Golden, 92, 1),
    Piece(ItemId::Diamond_Helmet, ArmorType::Helmet, ItemMaterial::Dimond, 364, 3),
    Piece(ItemId::Diamond_Chestplate, ArmorType::Chestplate, ItemMaterial::Dimond, 529, 8),
    Piece(ItemId::Diamond_Leggings, ArmorType::Leggings, ItemMaterial::Dimond, 496, 6),
    Piece(ItemId::Diamond_Boots, ArmorType::Boots, ItemMaterial::Dimond, 430, 3),
    {.Id = ItemId::HorseArmorLeather, .MaxStackCount = 1, .Container = Group::HorseArmor},
    {.Id = ItemId::HorseArmorIron, .MaxStackCount = 1, .Container = Group::HorseArmor},
    {.Id = ItemId::HorseArmorGolden, .MaxStackCount = 1, .Container = Group::HorseArmor},
    {.Id = ItemId::HorseArmorDiamond, .MaxStackCount = 1, .Container = Group::HorseArmor},
    {.Id = ItemId::Glass_Bottle, .Container = Group::Potions},
};

// The levels in which a potion exists: plain, longer and stronger. Its variant is its type.
struct Effect {
  KitloCore::PotionType Type;
  // With the defaults an effect has a plain and a longer potion. Healing and Harming turn the
  // longer one off and the stronger one on, which leaves them levels 0 and 2 with a gap at 1.
  bool HasLonger = true, HasStronger = false;
};
// These exist at the plain level alone, as drinkable and splash potions, and have no tipped arrow.
constexpr PotionType BASES[] = {PotionType::WaterBottle, PotionType::Akward, PotionType::Thick, PotionType::Mundane};
constexpr Effect EFFECTS[] = {
    {PotionType::Regeneration, true, true},
    {PotionType::Swiftness, true, true},
    {PotionType::FireResistance},
    {PotionType::Poison, true, true},
    {PotionType::Healing, false, true},
    {PotionType::NightVision},
    {PotionType::Weakness},
    {PotionType::Strength, true, true},
    {PotionType::Slowness},
    {PotionType::Leaping, true, true},
    {PotionType::Harming, false, true},
    {PotionType::WaterBreathing},
    {PotionType::Invisibility},
};

struct Book {
  KitloCore::EnchantmentType Type;
  // Levels count from 1, so this is also the number of rows the book gets.
  int MaxLevel;
};
constexpr Book BOOKS[] = {
    {EnchantmentType::AquaAffinity, 1},
    {EnchantmentType::BaneOfArthropods, 5},
    {EnchantmentType::BlastProtection, 4},
    {EnchantmentType::BindingCurse, 1},
    {EnchantmentType::VanishingCurse, 1},
    {EnchantmentType::DepthStrider, 3},
    {EnchantmentType::Efficiency, 5},
    {EnchantmentType::FireAspect, 2},
    {EnchantmentType::FireProtection, 4},
    {EnchantmentType::Flame, 1},
    {EnchantmentType::Fortune, 3},
    {EnchantmentType::FrostWalker, 2},
    {EnchantmentType::Infinity, 1},
    {EnchantmentType::Knockback, 2},
    {EnchantmentType::Looting, 3},
    {EnchantmentType::LuckOfTheSea, 3},
    {EnchantmentType::Lure, 3},
    {EnchantmentType::Mending, 1},
    {EnchantmentType::Power, 5},
    {EnchantmentType::ProjectileProtection, 4},
    {EnchantmentType::Protection, 4},
    {EnchantmentType::Punch, 2},
    {EnchantmentType::Respiration, 3},
    {EnchantmentType::Sharpness, 5},
    {EnchantmentType::SilkTouch, 1},
    {EnchantmentType::Smite, 5},
    {EnchantmentType::Thorns, 3},
    {EnchantmentType::Unbreaking, 3},
    {EnchantmentType::FeatherFalling, 4},
    {EnchantmentType::QuickCharge, 3},
    {EnchantmentType::Multishot, 1},
    {EnchantmentType::Piercing, 4},
    {EnchantmentType::Loyalty, 1},
    {EnchantmentType::Impaler, 1},
    {EnchantmentType::Riptide, 1},
    {EnchantmentType::Channeling, 1},
};

// Appends in the order of the list: the two tables, drinkable potions, splash potions, tipped
// arrows, then books.
std::vector<ItemKind> MakeAll() {
  std::vector<ItemKind> kinds(std::begin(FIRST), std::end(FIRST));
  kinds.insert(kinds.end(), std::begin(MADE), std::end(MADE));
  // Takes the row by value, so the template passed in stays as it was for the next potion.
  auto addPotion = [&](ItemKind kind, PotionType type, int level) {
    // First and last are the same, so the row yields a single variant. The type has to fit a byte,
    // as the cast would cut off the rest.
    kind.FirstDecor = kind.LastDecor = uint8_t(type);
    kind.Potion = {type, level};
    kinds.push_back(kind);
  };
  // Regeneration gives three rows, with levels 0, 1 and 2. They share id and variant and differ in
  // the potion level alone, so a lookup needs the level too.
  auto addEffects = [&](const ItemKind& kind) {
    for (const Effect& effect : EFFECTS) {
      addPotion(kind, effect.Type, 0);
      if (effect.HasLonger) addPotion(kind, effect.Type, 1);
      if (effect.HasStronger) addPotion(kind, effect.Type, 2);
    }
  };
  constexpr ItemKind POTION = {.Id = ItemId::Potion, .MaxStackCount = 1, .Container = Group::Potions};
  constexpr ItemKind SPLASH = {.Id = ItemId::Splash_Potion, .MaxStackCount = 1, .Container = Group::SplashPotions};
  for (PotionType base : BASES) addPotion(POTION, base, 0);
  addEffects(POTION);
  for (PotionType base : BASES) addPotion(SPLASH, base, 0);
  addEffects(SPLASH);
  // Same id as the plain arrow in FIRST, told apart by the variant and the potion. The stack stays
  // at 64, while both potion templates set it to 1.
  addEffects({.Id = ItemId::Arrow, .Container = Group::TippedArrows});
  for (const Book& book : BOOKS) {
    // Efficiency with a greatest level of 5 gives five rows, 1 to 5. Their id and variant are the
    // same, so the enchantment is what separates them.
    for (int level = 1; level <= book.MaxLevel; ++level) {
      kinds.push_back({.Id = ItemId::Enchanted_Book,
                       .MaxStackCount = 1,
                       .Container = Group::EnchantedBooks,
                       .Enchantment = {level, book.Type}});
    }
  }
  return kinds;
}

}  // namespace

std::span<const ItemKind> ItemKinds::Equipment() {
  // Built once, on the first call; the language makes other threads wait until it is done. The
  // vector is const and does not grow afterwards, so spans handed out earlier keep pointing at
  // live rows.
  static const std::vector<ItemKind> EQUIPMENT = MakeAll();
  return EQUIPMENT;
}

}  // namespace Qel::Quarvo
