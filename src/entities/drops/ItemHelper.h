// Small rules on stacks that many parts of the game share: giving them to a player, throwing them, and how much of one
// fits elsewhere. Main thread.
//
// CanStackCount and CanSwapCount ignore enchantments, so they promise nothing: whoever moves items takes away what Add
// has answered.
#pragma once

#include "engine/base/Vec.h"
#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/messages/MinigameRecords.h"
#include "mechanics/recipes/Recipes.h"

namespace Qel::Quarvo {

class DropableItem;
class IPlayerController;
class IServiceLocator;
class IWorld;

namespace Helper {

// What does not fit into his backpack lands in front of him. The count of the item falls by what he took.
void TakeItemToBackpack(IPlayerController& player, const ItemPtr& item, IServiceLocator& container);
// Throws a copy of what finds no room in his backpack, from his head along his view, and tells him so; 0: the whole
// stack. With lava near it falls onto the block that carries him instead, so that it does not burn.
void ThrowItem(IPlayerController& player, const Item& item, IServiceLocator& container, int count = 0,
               bool fromBackpack = false);
// Throws what he wants to be rid of, wherever he looks. Null: a server was asked to do it.
std::shared_ptr<DropableItem> ThrowAway(IPlayerController& player, const Item& item, IServiceLocator& container,
                                        int count = 0, bool fromBackpack = false);

// The cell near that place where a dropped thing comes to rest.
Vector3i GetDropPosition(IWorld& world, DimensionType dimension, Vector3i position);
// The last free cell on the way from one point to another, or the ground below its end. Vector3i::Down: it would lie on
// a cactus.
Vector3i GetDropPosition(IWorld& world, DimensionType dimension, Engine::Vec3 start, Engine::Vec3 end);

int CanStackCount(const Item& item, const Item& stack);  // how many of one go onto the other; below 0: it is too full
int CanSwapCount(const Item& item, const KitloCore::ItemsHolder<Item>& receiver);

KitloCore::MinigameItem ToMinigameItem(const Item& item);
ItemPtr ToItem(const KitloCore::MinigameItem& record);        // null for one that the catalogue lacks
ItemPtr CreateItem(KitloCore::MinigameItem data, int count);  // so many of the recorded item, in no slot yet

SortedItem GetSortedItemFromItem(const Item& item, bool considerDecor);
ItemPtr GetItemFromSortedItem(const SortedItem& item);  // a plain one, only to be shown
// The cell of a grid that shows an ingredient of a recipe with so many cells; -1: none.
int GetSlotForIngredientIndex(int ingredientIndex, int inputItemsAmount, CraftMode craftMode);

// The kind of tool that the player holds; None without a player or an item.
ToolType GetToolType(IPlayerController* player);
WeaponType GetWeaponType(IPlayerController* player);
ItemMaterial GetMaterialType(IPlayerController* player);

}  // namespace Helper
}  // namespace Qel::Quarvo
