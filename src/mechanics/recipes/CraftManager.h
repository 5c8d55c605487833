// All recipes of the game, and crafting out of a backpack. The catalogue of items fills it when the program starts;
// from then on it never changes, and any thread may look things up. Crafting is for the main thread.
#pragma once

#include <deque>
#include <unordered_map>

#include "engine/base/Event.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/recipes/Recipes.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

class CraftManager {
 public:
  using Backpack = KitloCore::ItemsHolder<Item>;

  static CraftManager& Instance();

  Engine::Event<int, bool> OnCraft;  // the recipe's id, did it succeed

  // --- Filling it; see RegisterRecipes
  void AddRecipe(ItemId result, int decorId, int count, const CraftIngredient& ingredient);
  void AddFurnaceRecipe(const Item* input, const Item* output);
  void AddPotionRecipe(const Item* bottle, const Item* ingredient, const Item* output);
  void AddCampfireRecipe(ItemId input, ItemId output);

  // --- Looking things up. Answers from the catalogue are copied before they are changed.
  const std::deque<ShapedRecipes>& GetCraftRecipes() const { return _craftRecipes; }  // in order of their ids, from 0
  const ShapedRecipes* GetRecipe(int recipeId) const;                                 // null: none
  const std::deque<FurnaceRecipes>& GetFurnaceRecipes() const { return _furnaceRecipes; }
  bool IsFurnaceIngredient(const Item& item) const { return GetCookedItem(item) != nullptr; }
  const Item* GetCookedItem(const Item& input) const;  // null: it can't be smelted; variants do not matter
  const std::deque<PotionRecipes>& GetPotionRecipes() const { return _potionRecipes; }
  const std::vector<const Item*>& PotionIngridients() const { return _potionIngredients; }  // each once
  const std::vector<const Item*>& Potions() const { return _potions; }  // bottles that something can be made of
  const std::vector<CampfireRecipe>& GetCampfireRecipes() const { return _campfireRecipes; }
  bool CanCookOnCampfire(ItemId input) const { return CampfireProduct(input) != ItemId::Air; }
  ItemPtr GetCampfireProduct(ItemId input) const;  // a new item, or null

  // --- What a backpack can make
  static const std::vector<SortedItem>& StackRecipeIngredients(const ShapedRecipes& recipe) {
    return recipe.Ingredients();
  }
  static bool ContainsAllRecipeIngredients(const Backpack& items, const std::vector<SortedItem>& ingredients);
  static bool IsAnyRecipeIngredientAvailable(const Backpack& items, const std::vector<SortedItem>& ingredients);
  static int GetRecipeAvailableOutput(const Backpack& items, const IRecipe& recipe,
                                      const std::vector<SortedItem>& ingredients);  // pieces of the result

  // Crafts once. What does not fit into the backpack is thrown in front of the player, which `isThrown` tells.
  bool Craft(IPlayerController& player, const ShapedRecipes& recipe, IServiceLocator& container,
             bool* isThrown = nullptr);

 private:
  ItemId CampfireProduct(ItemId input) const;

  std::deque<ShapedRecipes> _craftRecipes;
  std::vector<ItemPtr> _results;  // of recipes that give more than one piece
  std::deque<FurnaceRecipes> _furnaceRecipes;
  std::deque<PotionRecipes> _potionRecipes;
  std::vector<CampfireRecipe> _campfireRecipes;
  std::unordered_map<ItemId, const Item*> _cookedItems;
  std::vector<const Item*> _potionIngredients, _potions;
};

// All recipes, in their order. For ItemSet::Init.
void RegisterRecipes();

}  // namespace Qel::Quarvo
