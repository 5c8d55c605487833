/*
 * Keeps the recipe catalogue and carries out crafting from a backpack. RegisterRecipes fills the
 * one shared manager book by book; the Add methods append recipes and build the smaller lookups
 * beside them, which later questions only read. A crafting recipe's id is its position in the
 * deque, so recipes must not be removed or reordered once they are in. Counting, checking and
 * spending ingredients all go through SortedItem::Fits, so what is counted as available is also
 * what may be taken. Craft reports both success and refusal through OnCraft.
 */
#include "mechanics/recipes/CraftManager.h"

#include <algorithm>
#include <climits>

#include "core/DebugQel.h"
#include "entities/drops/ItemHelper.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/RecipeBooks.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

namespace {

int CountOf(const CraftManager::Backpack& items, const SortedItem& ingredient) {
  return items.GetItemsCount([&](const Item& item) { return ingredient.Fits(item); });
}

// Ingredients are taken from the biggest stack. Items with enchantments or a name are spent only when there is nothing
// else.
ItemPtr ChooseStack(const CraftManager::Backpack& items, const SortedItem& ingredient) {
  // Pairs compare their first half first: a single plain item, (true, 1), beats an enchanted stack
  // of 64, (false, 64). The count decides only between equals.
  const auto worth = [](const Item& item) {
    const bool isPlain = item.ItemName.empty() && item.ItemProperties.Enchantment.Enchantments.empty();
    return std::pair(isPlain, item.StackCount());
  };
  ItemPtr best;
  for (ItemPtr item : items.Items())
    if (ingredient.Fits(*item) && (!best || worth(*item) > worth(*best))) best = item;
  return best;
}

}  // namespace

// A part that ignores variants accepts any item of the kind. Otherwise the potion level must match
// too, since DecorId alone does not tell a stronger potion from a plain one.
bool SortedItem::Fits(const Item& item) const {
  if (item.ItemId != ItemId) return false;
  return !ConsiderDecor || (item.DecorId == DecorId && item.ItemProperties.Potion.Lvl == PotionLevel);
}

ShapedRecipes::ShapedRecipes(int width, int height, std::vector<const Item*> items, const Item* output,
                             std::vector<SortedItem> ingredients)
    : IRecipe(width * height, std::move(items), output),
      _width(width),
      _height(height),
      _ingredients(std::move(ingredients)) {}

CraftManager& CraftManager::Instance() {
  static CraftManager instance;
  return instance;
}

void CraftManager::AddRecipe(KitloCore::ItemId result, int decorId, int count, const CraftIngredient& ingredient) {
  const Item* output = ItemSet::GetItem(result, decorId);
  // The catalogue's item is shared, so another count needs a clone; _results keeps it alive for
  // the raw pointer in the recipe.
  if (output && count != output->StackCount())
    output = _results.emplace_back(ItemSet::GetItemClone(result, decorId, count)).get();
  // Leaving before an id is taken keeps the ids without gaps.
  if (!output) return Core::DebugQel::LogError("A recipe for " + ToString(result) + ", which is no item");

  std::vector<const Item*> cells;
  std::vector<SortedItem> sums;
  int height = 1;
  for (char key : ingredient.RecipeGrid) {
    if (key == '/') {
      ++height;
      continue;
    }
    auto part = std::ranges::find(ingredient.IngredientItems, key, &CraftIngredient::IngredientItem::RecipeKey);
    // A key that no part has is an empty cell, be it a space or a dot. It still counts towards the
    // width.
    if (part == ingredient.IngredientItems.end()) {
      cells.push_back(nullptr);
      continue;
    }
    cells.push_back(ItemSet::GetItem(part->ItemId, part->DecorId));
    // Cells of one kind and variant become a single sum: "   /#x#/#x#" ends as four of # and two
    // of x, which is what the backpack is checked against.
    auto sum = std::ranges::find_if(sums, [&](const SortedItem& known) {
      return known.ItemId == part->ItemId && (!part->ConsiderDecor || known.DecorId == part->DecorId);
    });
    if (sum != sums.end())
      ++sum->StackCount;
    else
      sums.push_back(
          {.StackCount = 1, .ItemId = part->ItemId, .DecorId = part->DecorId, .ConsiderDecor = part->ConsiderDecor});
  }
  // Rows must be equally long: "# /  " has 4 cells in 2 rows, which makes the width 2.
  const int width = int(cells.size()) / height;
  const int id = int(_craftRecipes.size());
  _craftRecipes.emplace_back(width, height, std::move(cells), output, std::move(sums)).Id = id;
}

void CraftManager::AddFurnaceRecipe(const Item* input, const Item* output) {
  _furnaceRecipes.emplace_back(input, output);
  _cookedItems.try_emplace(input->ItemId, output);
}

void CraftManager::AddPotionRecipe(const Item* bottle, const Item* ingredient, const Item* output) {
  _potionRecipes.emplace_back(bottle, ingredient, output);
  const auto addOnce = [](std::vector<const Item*>& list, const Item* item) {
    if (std::ranges::find(list, item) == list.end()) list.push_back(item);
  };
  addOnce(_potionIngredients, ingredient);
  addOnce(_potions, bottle);
}

void CraftManager::AddCampfireRecipe(KitloCore::ItemId input, KitloCore::ItemId output) {
  _campfireRecipes.push_back({input, output});
}

const ShapedRecipes* CraftManager::GetRecipe(int recipeId) const {
  return recipeId >= 0 && size_t(recipeId) < _craftRecipes.size() ? &_craftRecipes[size_t(recipeId)] : nullptr;
}

const Item* CraftManager::GetCookedItem(const Item& input) const {
  auto found = _cookedItems.find(input.ItemId);
  return found == _cookedItems.end() ? nullptr : found->second;
}

KitloCore::ItemId CraftManager::CampfireProduct(KitloCore::ItemId input) const {
  auto found = std::ranges::find(_campfireRecipes, input, &CampfireRecipe::Input);
  return found == _campfireRecipes.end() ? ItemId::Air : found->Output;
}

ItemPtr CraftManager::GetCampfireProduct(KitloCore::ItemId input) const {
  const KitloCore::ItemId product = CampfireProduct(input);
  return product == ItemId::Air ? nullptr : ItemSet::GetItemClone(product, 0);
}

bool CraftManager::ContainsAllRecipeIngredients(const Backpack& items, const std::vector<SortedItem>& ingredients) {
  return std::ranges::all_of(ingredients,
                             [&](const SortedItem& part) { return CountOf(items, part) >= part.StackCount; });
}

bool CraftManager::IsAnyRecipeIngredientAvailable(const Backpack& items, const std::vector<SortedItem>& ingredients) {
  return std::ranges::any_of(ingredients, [&](const SortedItem& part) { return CountOf(items, part) > 0; });
}

int CraftManager::GetRecipeAvailableOutput(const Backpack& items, const IRecipe& recipe,
                                           const std::vector<SortedItem>& ingredients) {
  // Without ingredients the loop would leave INT_MAX, so the start is 0. For a Sign_item, 13
  // planks and 5 sticks give min(13 / 6, 5 / 1) = 2 crafts, and with 3 pieces each the answer is
  // 6.
  int crafts = ingredients.empty() ? 0 : INT_MAX;
  for (const SortedItem& part : ingredients) crafts = std::min(crafts, CountOf(items, part) / part.StackCount);
  return crafts * recipe.GetOutputItem()->StackCount();
}

bool CraftManager::Craft(IPlayerController& player, const ShapedRecipes& recipe, IServiceLocator& container,
                         bool* isThrown) {
  Backpack* backpack = player.Backpack();
  // Checked in full before anything is taken, so a refused craft leaves the backpack as it was.
  if (!backpack || !ContainsAllRecipeIngredients(*backpack, recipe.Ingredients())) {
    OnCraft.Raise(recipe.Id, false);
    return false;
  }
  // One piece at a time, choosing anew, because a stack can run out or stop being the biggest.
  for (const SortedItem& part : recipe.Ingredients())
    for (int i = 0; i < part.StackCount; ++i)
      if (ItemPtr stack = ChooseStack(*backpack, part)) backpack->RemoveAny(stack, 1, true);

  const ItemPtr result = recipe.GetOutputItem()->Clone();
  // Asked after the ingredients are gone, so the room they free counts.
  const bool hasRoom = backpack->CanHoldCount(*result) >= result->StackCount();
  if (hasRoom)
    backpack->Add(result, result->StackCount(), true);
  else
    Helper::ThrowItem(player, *result, container);
  if (isThrown) *isThrown = !hasRoom;
  OnCraft.Raise(recipe.Id, true);
  return true;
}

void RegisterRecipes() {
  if (!CraftManager::Instance().GetCraftRecipes().empty()) return;  // another game was started before in this program
  AddCraftingRecipes();
  AddEquipmentRecipes();
  AddFurnaceRecipes();
  AddBrewingRecipes();
  AddCampfireRecipes();
}

}  // namespace Qel::Quarvo
