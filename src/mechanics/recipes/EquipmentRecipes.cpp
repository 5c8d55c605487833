// Tools, swords and armour: one grid for each kind, with whatever it is made of.

#include "mechanics/recipes/CraftManager.h"
#include "mechanics/recipes/RecipeBooks.h"

namespace Qel::Quarvo {

namespace {

using enum ItemId;

// One row is a material with up to four things made of it. Entries that a row leaves out are
// value-initialised, so their Grid is null, and AddEquipmentRecipes skips them by that.
struct Equipment {  // X: the material, #: a stick
  KitloCore::ItemId Material;
  struct Kind {
    KitloCore::ItemId Result;
    const char* Grid;
  } Kinds[4] = {};
};

// Each grid is spelled out as three rows of three cells, with a blank for an empty cell. The
// blanks hold the columns in place: the middle row of AXE is X, stick, blank, and BOOTS starts
// with a row of three blanks.
constexpr const char *PICKAXE = "XXX/ # / # ", *SHOVEL = " X / # / # ", *AXE = "XX /X# / # ", *HOE = "XX / # / # ",
                     *SWORD = " X / X / # ", *HELMET = "   /XXX/X X", *CHESTPLATE = "X X/XXX/XXX",
                     *LEGGINGS = "XXX/X X/X X", *BOOTS = "   /X X/X X";

// Kinds has room for four, so a material may have several rows: Iron_Ingot has one for tools, one
// for the sword and one for armour.
constexpr Equipment EQUIPMENT[] = {
    {Wooden_Planks, {{Wooden_Pickaxe, PICKAXE}, {Wooden_Shovel, SHOVEL}, {Wooden_Axe, AXE}, {Wooden_Hoe, HOE}}},
    {Cobblestone, {{Stone_Pickaxe, PICKAXE}, {Stone_Shovel, SHOVEL}, {Stone_Axe, AXE}, {Stone_Hoe, HOE}}},
    {Iron_Ingot, {{Iron_Pickaxe, PICKAXE}, {Iron_Shovel, SHOVEL}, {Iron_Axe, AXE}, {Iron_Hoe, HOE}}},
    {Gold_Ingot, {{Golden_Pickaxe, PICKAXE}, {Golden_Shovel, SHOVEL}, {Golden_Axe, AXE}, {Golden_Hoe, HOE}}},
    {Diamond, {{Diamon_Pickaxe, PICKAXE}, {Diamond_Shovel, SHOVEL}, {Diamon_Axe, AXE}, {Diamond_Hoe, HOE}}},

    {Wooden_Planks, {{Wooden_Sword, SWORD}}},
    {Gold_Ingot, {{Golden_Sword, SWORD}}},
    {Cobblestone, {{Stone_Sword, SWORD}}},
    {Iron_Ingot, {{Iron_Sword, SWORD}}},
    {Diamond, {{Diamond_Sword, SWORD}}},

    {Leather, {{Leather_Cap, HELMET}, {Leather_Tunic, CHESTPLATE}, {Leather_Pants, LEGGINGS}, {Leather_Boots, BOOTS}}},
    {Gold_Ingot,
     {{Golden_Helmet, HELMET}, {Golden_Chestplate, CHESTPLATE}, {Golden_Leggings, LEGGINGS}, {Golden_Boots, BOOTS}}},
    {Iron_Ingot,
     {{Iron_Helmet, HELMET}, {Iron_Chestplate, CHESTPLATE}, {Iron_Leggings, LEGGINGS}, {Iron_Boots, BOOTS}}},
    {Diamond,
     {{Diamond_Helmet, HELMET},
      {Diamond_Chestplate, CHESTPLATE},
      {Diamond_Leggings, LEGGINGS},
      {Diamond_Boots, BOOTS}}},
};

}  // namespace

void AddEquipmentRecipes() {
  // The stick is passed for armour too, whose grids hold no #. ConsiderDecor stays false, so no
  // row asks for one exact variant of its material.
  for (const Equipment& row : EQUIPMENT)
    for (const Equipment::Kind& kind : row.Kinds)
      if (kind.Grid)
        CraftManager::Instance().AddRecipe(
            kind.Result, 0, 1,
            {kind.Grid, {{.RecipeKey = 'X', .ItemId = row.Material}, {.RecipeKey = '#', .ItemId = Stick}}});
}

}  // namespace Qel::Quarvo
