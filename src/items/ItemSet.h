// The catalogue: one prototype for every kind, variant, potion level and enchantment of the game's items, and the lists
// in which the creative inventory shows them. Stacks of the game are clones.
//
// Init() belongs to the start of the program, before the workers; then any thread may look things up. A prototype lives
// as long as the program and is never changed.
#pragma once

#include <functional>
#include <span>

#include "items/Item.h"

namespace Qel::Quarvo::ItemSet {

constexpr int MINIMAL_POTION_DECOR_FOR_USE = 5;        // potions below have no effect
constexpr int RocketCount = 51, StoneStairsCount = 7;  // variants

// Makes all prototypes, then calls `registerRecipes`, which looks them up.
void Init(const std::function<void()>& registerRecipes = {});

// The prototype; null where the game has no such item. A variant or potion level beyond those of the kind:
// std::out_of_range. Blocks that are no items give the item that places them: lit lamps, growing plants, signs on a
// wall.
const Item* GetItem(ItemId itemId, int decorId, int potionLvl = 0,
                    EnchantmentType enchantmentType = EnchantmentType::None, int enchantmentLvl = 0);

bool HasItem(ItemId itemId, int decorId, int potionLvl = 0);  // whether GetItem finds one; logs no error
inline const Item* GetItem(ItemId itemId, PotionType potionType) { return GetItem(itemId, uint8_t(potionType)); }

// A new stack, or null; never throws. `count` is clamped to what fits into one stack; -1: one item.
ItemPtr GetItemClone(ItemId itemId, int decorId, int count = -1, int potionLvl = 0,
                     EnchantmentType enchantmentType = EnchantmentType::None, int enchantmentLvl = 0,
                     int maxStackCount = -1);
ItemPtr GetXpOrbItem(int experience);
int GetVariantCount(ItemId itemId);  // 0: no such item; potions and books count by type instead

std::span<const Item* const> GetFoodItems();
std::span<const Item* const> GetEquipmentItems();
std::span<const Item* const> GetDecorationItems();
std::span<const Item* const> GetBlocksItems();
std::span<const Item* const> GetOtherItems();
std::span<const Item* const> GetMechanismsItems();

// Lists that the creative inventory does not show and that hold no items. Those of tools and buildings have empty slots.
std::span<const Item* const> GetNormalItems();
std::span<const Item* const> GetToolItems();
std::span<const Item* const> GetDecorativeItems();
std::span<const Item* const> GetBuildingItems();

// The models that players made, while a world is loaded; the furniture manager owns the list. Main thread.
std::span<const ItemPtr> GetFurnitureItems();
void SetFurnitureItems(const std::vector<ItemPtr>* items);

// What an item can do that is one of these and nothing else.
ItemProperties GetFood(int foodPoints, float saturationPoints, bool ignoreHungerLevel);
ItemProperties GetTool(ToolType type, ItemMaterial material, float damage, float maxDamage, int durability,
                       int maxDurability);
ItemProperties GetArmor(ArmorType type, ItemMaterial material, int durability, int maxDurability, int defense);
ItemProperties GetWeapon(WeaponType type, ItemMaterial material, float damage, float maxDamage, int durability,
                         int maxDurability);

}  // namespace Qel::Quarvo::ItemSet
