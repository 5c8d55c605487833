// What recipes are made of. They name the catalogue's own items, which nobody changes, and live as long as the program.
#pragma once

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "items/Item.h"

namespace Qel::Quarvo {

QEL_ENUM(CraftMode, int32_t, Default = 0, CraftTable = 1)  // in the hands' 2 x 2 grid, or at a table

class IRecipe {
 public:
  virtual ~IRecipe() = default;

  int Id = 0;                                                            // only shaped recipes have one
  int GetRecipeSize() const { return _recipeSize; }                      // cells of its grid
  std::span<const Item* const> GetInputItems() const { return _items; }  // row by row from the top; null: an empty cell
  const Item* GetOutputItem() const { return _output; }                  // with the number that one craft gives

 protected:
  IRecipe(int recipeSize, std::vector<const Item*> items, const Item* output)
      : _recipeSize(recipeSize), _items(std::move(items)), _output(output) {}

 private:
  int _recipeSize;
  std::vector<const Item*> _items;
  const Item* _output;
};

// What the letters in a grid stand for.
struct CraftIngredient {
  struct IngredientItem {
    char RecipeKey = 0;
    KitloCore::ItemId ItemId = ItemId::Air;
    uint8_t DecorId = 0;
    bool ConsiderDecor = false;  // exactly this variant
  };
  std::string_view RecipeGrid;  // rows from the top, a slash after each but the last
  std::vector<IngredientItem> IngredientItems;
};

// One ingredient of a recipe with all its cells summed up.
struct SortedItem {
  int StackCount = 0;
  KitloCore::ItemId ItemId = ItemId::Air;
  uint8_t DecorId = 0;
  int PotionLevel = 0;
  bool ConsiderDecor = false;

  bool Fits(const Item& item) const;
  bool operator==(const SortedItem&) const = default;
};

class ShapedRecipes final : public IRecipe {
 public:
  ShapedRecipes(int width, int height, std::vector<const Item*> items, const Item* output,
                std::vector<SortedItem> ingredients);

  int Width() const { return _width; }
  int Height() const { return _height; }
  const std::vector<SortedItem>& Ingredients() const { return _ingredients; }

 private:
  int _width, _height;
  std::vector<SortedItem> _ingredients;
};

class FurnaceRecipes final : public IRecipe {
 public:
  FurnaceRecipes(const Item* input, const Item* output) : IRecipe(1, {input}, output) {}
};

class PotionRecipes final : public IRecipe {
 public:
  PotionRecipes(const Item* bottle, const Item* ingredient, const Item* output)
      : IRecipe(1, {bottle, ingredient}, output) {}

  const Item* Bottle() const { return GetInputItems()[0]; }
  const Item* Ingridient() const { return GetInputItems()[1]; }
};

struct CampfireRecipe {
  ItemId Input = ItemId::Air, Output = ItemId::Air;
};

}  // namespace Qel::Quarvo
