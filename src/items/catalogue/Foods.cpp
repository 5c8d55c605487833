/*
 * Lists what can be eaten or drunk, along with some ingredients, as constant rows behind one span.
 * No row sets a variant, so each stands for variant 0 of its item.
 */
#include "items/catalogue/ItemKind.h"

namespace Qel::Quarvo {

namespace {

// The numbers in .Food fill FoodProperties by position, so a field added in front or swapped there
// would shift them silently wherever the types still fit. Golden_Apple alone sets the third one.
// Milk_Bucket, Cake_Block, Sugar, Fermented_Spider_Eye and Glistering_Melon leave .Food out and
// keep its defaults, so being in this table does not by itself give an item food values. In the
// meat and fish groups a raw item stands right before its cooked form, and Steak is the one after
// Raw_Beef.
constexpr ItemKind FOODS[] = {
    {.Id = ItemId::Milk_Bucket, .MaxStackCount = 1},
    {.Id = ItemId::Bread, .Food = {5, 6}},
    {.Id = ItemId::Pumpkin_Pie, .Food = {8, 4.8}},
    {.Id = ItemId::Cake_Block},
    {.Id = ItemId::Cookie, .Food = {2, 0.4}},
    {.Id = ItemId::Mushroom_Stew, .Food = {6, 7.2}},
    {.Id = ItemId::Rabbit_Stew, .Food = {10, 12}},
    {.Id = ItemId::Beetroot_Soup, .Food = {6, 7.2}},
    {.Id = ItemId::Sugar},
    {.Id = ItemId::Rotten_Flesh, .Food = {4, 0.8}},
    {.Id = ItemId::Spider_Eye, .Food = {2, 3.2}},
    {.Id = ItemId::Fermented_Spider_Eye},
    {.Id = ItemId::Apple, .Food = {4, 2.4}},
    {.Id = ItemId::Golden_Apple, .Food = {4, 9.6, true}},
    {.Id = ItemId::Melon, .Food = {2, 1.2}},
    {.Id = ItemId::Glistering_Melon},
    {.Id = ItemId::Carrot_Item, .Food = {3, 3.6}},
    {.Id = ItemId::Golden_Carrot, .Food = {6, 14.4}},
    {.Id = ItemId::Beetroot_item, .Food = {1, 1.2}},
    {.Id = ItemId::Potato_Item, .Container = Group::Vegetables, .Food = {1, 0.6}},
    {.Id = ItemId::Baked_Potato, .Container = Group::Vegetables, .Food = {5, 6}},
    {.Id = ItemId::Poisonous_Potato, .Container = Group::Vegetables, .Food = {2, 1.2}},
    {.Id = ItemId::Raw_Porkchop, .Container = Group::Meat, .Food = {3, 1.8}},
    {.Id = ItemId::Cooked_Porkchop, .Container = Group::Meat, .Food = {8, 12.8}},
    {.Id = ItemId::Raw_Beef, .Container = Group::Meat, .Food = {3, 1.8}},
    {.Id = ItemId::Steak, .Container = Group::Meat, .Food = {8, 12.8}},
    {.Id = ItemId::Raw_Chicken, .Container = Group::Meat, .Food = {2, 1.2}},
    {.Id = ItemId::Cooked_Chicken, .Container = Group::Meat, .Food = {6, 7.2}},
    {.Id = ItemId::Raw_Bear, .Container = Group::Meat, .Food = {2, 1.2}},
    {.Id = ItemId::Cooked_Bear, .Container = Group::Meat, .Food = {8, 12.8}},
    {.Id = ItemId::Raw_Lion, .Container = Group::Meat, .Food = {3, 1.8}},
    {.Id = ItemId::Cooked_Lion, .Container = Group::Meat, .Food = {6, 7.2}},
    {.Id = ItemId::Raw_Rabbit, .Container = Group::Meat, .Food = {3, 1.8}},
    {.Id = ItemId::Cooked_Rabbit, .Container = Group::Meat, .Food = {5, 6}},
    {.Id = ItemId::Raw_Fish, .Container = Group::Fish, .Food = {2, 0.4}},
    {.Id = ItemId::Cooked_Fish, .Container = Group::Fish, .Food = {5, 6}},
    {.Id = ItemId::Raw_Salmon, .Container = Group::Fish, .Food = {2, 0.4}},
    {.Id = ItemId::Cooked_Salmon, .Container = Group::Fish, .Food = {6, 9.6}},
    {.Id = ItemId::Clownfish, .Container = Group::Fish, .Food = {1, 0.2}},
    {.Id = ItemId::Pufferfish, .Container = Group::Fish, .Food = {1, 0.2}},
};

}  // namespace

// Points straight at the constant table; callers may keep the span as long as they like.
std::span<const ItemKind> ItemKinds::Foods() { return FOODS; }

}  // namespace Qel::Quarvo
