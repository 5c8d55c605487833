/*
 * Builds the prototypes once and answers lookups with pointers to them. The Catalogue constructor
 * turns tables of kinds into prototypes, collects them in lists for display and files each by id
 * and variant, by potion type and level, or by enchantment and level. GetItem() searches these
 * indexes, or the furniture of the players, and GetItemClone() makes stacks from what it finds.
 * For variants and potions a null entry is a gap, while a place past the end throws
 * std::out_of_range, which HasItem() and GetItemClone() turn into false and null.
 */
#include "items/ItemSet.h"

#include <algorithm>
#include <array>
#include <deque>
#include <stdexcept>

#include "core/DebugQel.h"
#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// Rows of the index by id. Find() checks ids against it, but Index() does not, so an id in the
// tables of kinds must be below this number.
constexpr size_t ID_COUNT = 1008;
using List = std::vector<const Item*>;

// Adds no fields to Item; it exists to fill one from a row of the tables, including the protected
// stack counts.
struct Prototype : Item {
  Prototype(const ItemKind& kind, int decorId) {
    ItemId = kind.Id;
    DecorId = uint8_t(decorId);
    // Without a value of its own, a kind is a block if its id is below 256: 255 is one, 256 is
    // not.
    IsBlock = kind.IsBlock.value_or(int(kind.Id) < 256);
    Height = kind.Height;
    Width = kind.Width;
    BurningTime = kind.BurningTime;
    ExperienceCount = kind.Experience;
    ContainerType = kind.Container;
    ItemProperties.Tool = kind.Tool;
    ItemProperties.Weapon = kind.Weapon;
    ItemProperties.Armor = kind.Armor;
    ItemProperties.Food = kind.Food;
    ItemProperties.Potion = kind.Potion;
    // An entry of type None must not get into the list: IsActive() only asks whether the list is
    // empty, and Index() would then file the item among the books.
    if (kind.Enchantment.EnchantmentType != EnchantmentType::None) {
      ItemProperties.Enchantment.Enchantments.push_back(kind.Enchantment);
    }
    _stackCount = 1;
    _maxStackCount = kind.MaxStackCount;
  }
};

// Blocks that are no items of their own, and the item that places them.
constexpr std::pair<ItemId, ItemId> PLACED_BY[] = {
    {ItemId::Flowing_Lava, ItemId::Lava_Bucket},
    {ItemId::Farmland, ItemId::Dirt},
    {ItemId::Crops, ItemId::Seeds},
    {ItemId::Standing_Sign, ItemId::Sign_item},
    {ItemId::Wall_Sign, ItemId::Sign_item},
    {ItemId::Redstone_Torch_inactive, ItemId::Redstone_Torch_active},
    {ItemId::Redstone_Repeater_active, ItemId::Redstone_Repeater_inactive},
    {ItemId::Active_Redstone_Lamp, ItemId::Inactive_Redstone_Lamp},
    {ItemId::Pumpkin_Stem, ItemId::Pumpkin_Seeds},
    {ItemId::Melon_Stem, ItemId::Melon_Seeds},
    {ItemId::Carrot_Block, ItemId::Carrot_Item},
    {ItemId::Potato_Block, ItemId::Potato_Item},
    {ItemId::Beetroot_Block, ItemId::Beetroot_Seeds},
};

// Items that are asked for now and then, though the game has none.
constexpr ItemId KNOWN_GAPS[] = {ItemId::Void,           ItemId::Chain_Helmet, ItemId::Chain_Chestplate,
                                 ItemId::Chain_Leggings, ItemId::Chain_Boots,  ItemId::Prismarine_Crystals,
                                 ItemId::Blaze_Rod};

// Decides only whether GetItem() logs a failed lookup; the result is null either way. For potions
// and arrows `decorId` is the potion type, and the level is not looked at.
bool IsKnownGap(ItemId id, int decorId) {
  if (id == ItemId::Potion || id == ItemId::Splash_Potion || id == ItemId::Arrow) {  // these two have no level 1
    const auto type = KitloCore::PotionType(decorId);
    return type == KitloCore::PotionType::Healing || type == KitloCore::PotionType::Harming;
  }
  return std::ranges::find(KNOWN_GAPS, id) != std::end(KNOWN_GAPS);
}

// Owns the prototypes and the indexes over them. Everything is filled in the constructor and only
// read afterwards, which is why lookups need no lock.
class Catalogue {
 public:
  Catalogue() {
    Foods = Add(ItemKinds::Foods());
    Equipment = Add(ItemKinds::Equipment());
    Decorations = Add(ItemKinds::Decorations());
    Blocks = Add(ItemKinds::Blocks());
    Others = Add(ItemKinds::Others());
    Mechanisms = Add(ItemKinds::Mechanisms());
    // The returned list is dropped: these items can be looked up but appear in no display list.
    Add(ItemKinds::Unlisted());
    // The aliases copy finished rows, so they must come after the last Add(); earlier they would
    // copy empty ones. A copied row points to the same prototypes, so the item found bears the id
    // of the item that places the block.
    for (auto [block, item] : PLACED_BY) _variants[size_t(block)] = _variants[size_t(item)];
    _variants[size_t(ItemId::Shrub)].at(0) = _variants[size_t(ItemId::Dead_Bush)].at(0);
    // Place 0 is the plain piston and place 1 the sticky one. Find() reduces any other variant of
    // these two blocks to 0, since a place beyond 1 would throw.
    _variants[size_t(ItemId::Piston_Head)] = {_variants[size_t(ItemId::Piston)].at(0),
                                              _variants[size_t(ItemId::Sticky_Piston)].at(0)};
    _variants[size_t(ItemId::Piston_Extension)] = _variants[size_t(ItemId::Piston_Head)];
  }

  List Foods, Equipment, Decorations, Blocks, Others, Mechanisms;

  const Item* Find(ItemId id, int decorId, int potionLvl, EnchantmentType enchantment, int enchantmentLvl) const {
    switch (id) {
      case ItemId::Potion:
        return FindPotion(_potions, decorId, potionLvl);
      case ItemId::Splash_Potion:
        return FindPotion(_splashPotions, decorId, potionLvl);
      case ItemId::Arrow:
        return FindPotion(_arrows, decorId, potionLvl);
      case ItemId::Enchanted_Book:
        return FindBook(enchantment, enchantmentLvl);
      case ItemId::Piston_Head:
      case ItemId::Piston_Extension:
        decorId = decorId == 1 ? 1 : 0;
        break;
      case ItemId::Block_of_Quartz:
        // The cast covers negative numbers as well: -1 becomes a huge value and gives null.
        if (unsigned(decorId) > 2) return nullptr;
        break;
      default:
        break;
    }
    // A negative id turns into a large row, -1 into 65535, and fails the range check instead of
    // indexing before the array.
    auto row = size_t(uint16_t(id));
    if (row >= ID_COUNT || _variants[row].empty()) return nullptr;
    return Choose(_variants[row], decorId);
  }

  // Counts places, not prototypes: a row filled only at variant 3 has the size 4.
  int VariantCount(ItemId id) const {
    auto row = size_t(uint16_t(id));
    return row < ID_COUNT ? int(_variants[row].size()) : 0;
  }

 private:
  using Potions = std::array<List, 19>;  // levels by type

  // Makes one prototype for each variant from FirstDecor to LastDecor, both included, and returns
  // them in the order of the table. A range of 0 to 15 gives 16 prototypes.
  List Add(std::span<const ItemKind> kinds) {
    List list;
    for (const ItemKind& kind : kinds) {
      for (int decorId = kind.FirstDecor; decorId <= kind.LastDecor; ++decorId) {
        const Item& item = _prototypes.emplace_back(kind, decorId);
        list.push_back(&item);
        Index(item);
      }
    }
    return list;
  }

  // Chooses the index for a prototype. An enchantment goes before the id, and only the first one
  // counts; its level must be at least 1, as level 1 goes to place 0. Potions and arrows are filed
  // by DecorId as the type, which has to be below 19, with the level unshifted.
  void Index(const Item& item) {
    const PotionProperties& potion = item.ItemProperties.Potion;
    const EnchantProperties& enchantment = item.ItemProperties.Enchantment;
    if (enchantment.IsActive()) {
      const EnchantElement& book = enchantment.Enchantments[0];
      Put(_books[size_t(book.EnchantmentType)], book.Level - 1, item);
    } else if (item.ItemId == ItemId::Potion) {
      Put(_potions[item.DecorId], potion.Lvl, item);
    } else if (item.ItemId == ItemId::Splash_Potion) {
      Put(_splashPotions[item.DecorId], potion.Lvl, item);
    } else if (item.ItemId == ItemId::Arrow) {
      Put(_arrows[item.DecorId], potion.Lvl, item);
    } else {
      Put(_variants[size_t(item.ItemId)], item.DecorId, item);
    }
  }

  // Fills the places before a new one with null: place 4 in an empty list makes five entries, four
  // of them null. A second item for the same place throws, which stops the construction of the
  // catalogue.
  static void Put(List& list, int place, const Item& item) {
    list.resize(std::max(list.size(), size_t(place) + 1));
    if (list[size_t(place)]) throw std::logic_error("twice in the catalogue: " + item.ToString());
    list[size_t(place)] = &item;
  }

  // A single prototype serves all variants; of several each variant has its own.
  static const Item* Choose(const List& items, int place) {
    // With one entry, place 7 still gives items[0]; with four entries it throws std::out_of_range.
    // A list whose only item sits at a later place has null entries before it and so does not
    // count as single.
    return items.size() == 1 ? items[0] : items.at(size_t(place));
  }

  // Null for an unknown type or a gap between levels; a level past the last one throws unless the
  // type has a single entry.
  static const Item* FindPotion(const Potions& potions, int decorId, int level) {
    if (size_t(decorId) >= potions.size() || potions[size_t(decorId)].empty()) return nullptr;
    return Choose(potions[size_t(decorId)], level);
  }

  const Item* FindBook(EnchantmentType type, int level) const {
    if (type == EnchantmentType::None) return _variants[size_t(ItemId::Enchanted_Book)].at(0);
    if (size_t(type) >= _books.size() || _books[size_t(type)].empty()) return nullptr;
    const List& levels = _books[size_t(type)];
    // Unlike potions, books clamp the level: with five levels, 9 gives the fifth and 0 the first.
    return levels[size_t(std::clamp(level - 1, 0, int(levels.size()) - 1))];
  }

  // Must remain a container that keeps its elements in place while growing: the lists and indexes
  // hold addresses of these prototypes. A vector would move them when it reallocates.
  std::deque<Prototype> _prototypes;
  std::array<List, ID_COUNT> _variants;  // by DecorId
  Potions _potions, _splashPotions, _arrows;
  std::array<List, 37> _books;  // levels by type
};

const Catalogue& Items() {
  // Built by the first call, and the language makes other threads wait until it is complete. If
  // the constructor throws, the next call tries again.
  static const Catalogue catalogue;
  return catalogue;
}

// Borrowed, null while there is no list, and not guarded by a lock.
const std::vector<ItemPtr>* furniture = nullptr;

}  // namespace

void ItemSet::Init(const std::function<void()>& registerRecipes) {
  // Completes the catalogue before the callback runs, so that recipes can look up items at once.
  Items();
  if (registerRecipes) registerRecipes();
}

const Item* ItemSet::GetItem(ItemId itemId, int decorId, int potionLvl, EnchantmentType enchantmentType,
                             int enchantmentLvl) {
  // Furniture is searched one by one for its DecorId, and a miss gives null without a log entry.
  // The pointer leads to a model of the players, not to a prototype, so it lives only as long as
  // something holds that model.
  if (itemId == ItemId::Furniture) {
    auto items = GetFurnitureItems();
    auto found = std::ranges::find(items, decorId, [](const ItemPtr& item) { return int(item->DecorId); });
    return found == items.end() ? nullptr : found->get();
  }
  const Item* item = Items().Find(itemId, decorId, potionLvl, enchantmentType, enchantmentLvl);
  if (!item && Core::DebugQel::CanPrint() && !IsKnownGap(itemId, decorId)) {
    Core::DebugQel::LogError("Cant find item with id - " + ToString(itemId) + " and decorId - " +
                             std::to_string(decorId));
  }
  return item;
}

bool ItemSet::HasItem(ItemId itemId, int decorId, int potionLvl) {
  try {
    // Asks the catalogue directly, because GetItem() would log each miss.
    return Items().Find(itemId, decorId, potionLvl, EnchantmentType::None, 0) != nullptr;
  } catch (const std::out_of_range&) {
    return false;
  }
}

ItemPtr ItemSet::GetItemClone(ItemId itemId, int decorId, int count, int potionLvl, EnchantmentType enchantmentType,
                              int enchantmentLvl, int maxStackCount) {
  try {
    const Item* item = GetItem(itemId, decorId, potionLvl, enchantmentType, enchantmentLvl);
    if (!item) return nullptr;
    ItemPtr clone = item->Clone();
    // The limit has to be set before the count, which is clamped to it: with a limit of 16, a
    // count of 64 becomes 16 and 0 becomes 1. The inner maximum keeps the upper bound from falling
    // below 1, which std::clamp does not allow.
    if (maxStackCount >= 1) clone->SetMaxStackCount(maxStackCount);
    if (count != -1) clone->SetStackCount(std::clamp(count, 1, std::max(clone->MaxStackCount(), 1)));
    // Later changes to the stack go to this copy and leave the prototype as it is.
    return clone;
  } catch (const std::exception& exception) {
    Core::DebugQel::LogException(exception);
    return nullptr;
  }
}

ItemPtr ItemSet::GetXpOrbItem(int experience) {
  ItemPtr orb = GetItemClone(ItemId::XpOrb, 0);
  orb->ExperienceCount = experience;
  return orb;
}

int ItemSet::GetVariantCount(ItemId itemId) { return Items().VariantCount(itemId); }

// These spans look into vectors of the catalogue that are not changed after its construction, so
// callers may keep them.
std::span<const Item* const> ItemSet::GetFoodItems() { return Items().Foods; }
std::span<const Item* const> ItemSet::GetEquipmentItems() { return Items().Equipment; }
std::span<const Item* const> ItemSet::GetDecorationItems() { return Items().Decorations; }
std::span<const Item* const> ItemSet::GetBlocksItems() { return Items().Blocks; }
std::span<const Item* const> ItemSet::GetOtherItems() { return Items().Others; }
std::span<const Item* const> ItemSet::GetMechanismsItems() { return Items().Mechanisms; }

std::span<const Item* const> ItemSet::GetNormalItems() { return {}; }
std::span<const Item* const> ItemSet::GetToolItems() {
  // Static, so that the span outlives the call. The entries are null pointers, and callers must
  // check each before using it.
  static constexpr std::array<const Item*, 1600> SLOTS{};
  return SLOTS;
}
std::span<const Item* const> ItemSet::GetDecorativeItems() { return {}; }
std::span<const Item* const> ItemSet::GetBuildingItems() {
  static constexpr std::array<const Item*, 1200> SLOTS{};
  return SLOTS;
}

// The braces in this and the next three functions fill fields by position, so reordering a
// struct's fields would silently swap values of the same type. Parts not named keep their
// defaults, and with them the type None.
ItemProperties ItemSet::GetFood(int foodPoints, float saturationPoints, bool ignoreHungerLevel) {
  return {.Food = {foodPoints, saturationPoints, ignoreHungerLevel}};
}
ItemProperties ItemSet::GetTool(ToolType type, ItemMaterial material, float damage, float maxDamage, int durability,
                                int maxDurability) {
  // The casts are needed because braces do not allow a narrowing conversion from int to float.
  return {.Tool = {type, material, damage, maxDamage, float(durability), float(maxDurability)}};
}
ItemProperties ItemSet::GetArmor(ArmorType type, ItemMaterial material, int durability, int maxDurability,
                                 int defense) {
  return {.Armor = {type, material, float(durability), float(maxDurability), defense}};
}
ItemProperties ItemSet::GetWeapon(WeaponType type, ItemMaterial material, float damage, float maxDamage, int durability,
                                  int maxDurability) {
  return {.Weapon = {type, material, damage, maxDamage, float(durability), float(maxDurability)}};
}

// Empty while no list is set. The span refers to the owner's vector, so it must not be kept across
// a change in the length of that list.
std::span<const ItemPtr> ItemSet::GetFurnitureItems() {
  return furniture ? std::span<const ItemPtr>(*furniture) : std::span<const ItemPtr>();
}
// Stores only the address; the owner has to pass null before the list goes away.
void ItemSet::SetFurnitureItems(const std::vector<ItemPtr>* items) { furniture = items; }

}  // namespace Qel::Quarvo
