/*
 * Shows the recipes of the chosen item one at a time, as nine ingredient cells and a product. Open
 * collects the matching recipes; GetRecipe then picks one and updates the arrows, and FillRecipe
 * puts its items into the cells. _items remembers what each cell holds, so that a click can show
 * the item's name.
 */
#include "ui/wiki/WikiRecipePanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/gfx/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "entities/drops/ItemHelper.h"
#include "items/ItemDescription.h"
#include "mechanics/recipes/CraftManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/AspectRatioHelper.h"

namespace Qel::Quarvo {

void WikiRecipePanel::OnCreate() {
  for (size_t i = 0; i < _cells.size(); ++i) {
    const std::string name = i == RESULT ? "Result" : "Cell" + std::to_string(i);
    Bind(name, _cells[i]);
    // Looks up the item at the time of the click, since the cells change with each recipe; an
    // empty cell does nothing.
    OnClick(name, [this, i] {
      if (_items[i])
        UIManager::Instance().Show(PanelType::AlertPanel,
                                   ItemNameOptions(GetDescription(*_items[i], *_container.LocalizationController())));
    });
  }
  OnClick("Previous", [this] { Step(-1); });
  OnClick("Next", [this] { Step(1); });
  OnClick("PreviousRecipe", [this] { FillRecipe(GetRecipe(_recipeIndex - 1)); });
  OnClick("NextRecipe", [this] { FillRecipe(GetRecipe(_recipeIndex + 1)); });
}

void WikiRecipePanel::Open(PanelParams options) {
  _options = std::dynamic_pointer_cast<WikiPanelOptions>(options);
  if (!_options || !_options->SelectedItem) throw std::invalid_argument("There is no item whose recipes to show");
  Panel::Open(std::move(options));
  _recipes.clear();
  // Keeps pointers to the manager's own recipes, so these must stay in place while the page uses
  // them.
  for (const ShapedRecipes& recipe : CraftManager::Instance().GetCraftRecipes())
    if (recipe.GetOutputItem()->IsSameItem(*_options->SelectedItem)) _recipes.push_back(&recipe);
  ClearRecipe();
  FillRecipe(GetRecipe(0));
}

void WikiRecipePanel::AdjustForScreen() {
  WikiScreen::AdjustForScreen();
  Engine::Ref<Engine::GridLayout> grid;
  Bind("Ingredients", grid);
  GridCellSizeResolver::AdjustGridSize(*grid, GridCellSizeResolver::TallAndWide(Engine::Vec2(176), Engine::Vec2(152)));
  // The product's cell copies the size that the grid has just been given, so this must come after
  // the adjustment.
  Engine::RectNode::Of(*_cells[RESULT]).SetSize(grid->CellSize);
}

const IRecipe* WikiRecipePanel::GetRecipe(int index) {
  const int count = int(_recipes.size());
  // The inner max keeps the bounds valid for an empty list, where both arrows are hidden and null
  // is returned. With three recipes, index 5 becomes 2 and NextRecipe disappears.
  _recipeIndex = std::clamp(index, 0, std::max(count - 1, 0));
  SetShown("PreviousRecipe", _recipeIndex > 0);
  SetShown("NextRecipe", _recipeIndex < count - 1);
  return count > 0 ? _recipes[size_t(_recipeIndex)] : nullptr;
}

void WikiRecipePanel::FillRecipe(const IRecipe* recipe) {
  if (!recipe) return;
  const Item& result = *recipe->GetOutputItem();
  SetText("Title", _container.LocalizationController()->GetDescription(result.ItemId, result.DecorId));
  // A recipe with fewer ingredients would otherwise leave some of the previous one's in the grid.
  ClearRecipe();
  const auto inputs = recipe->GetInputItems();
  for (size_t i = 0; i < inputs.size(); ++i) {
    const int cell = Helper::GetSlotForIngredientIndex(int(i), int(inputs.size()), CraftMode::CraftTable);
    // Skips ingredients without a place in the grid; a cell of 9 would land on the product.
    if (cell >= 0 && cell < int(CELLS)) Put(size_t(cell), inputs[i]);
  }
  Put(RESULT, &result);
}

void WikiRecipePanel::ClearRecipe() {
  for (size_t i = 0; i < CELLS; ++i) Put(i, nullptr);
}

void WikiRecipePanel::Put(size_t cell, const Item* item) {
  _items[cell] = item;
  Engine::Ref<Engine::Image> icon;
  Engine::Bind(_cells[cell], "Icon", icon);
  icon->Object().SetActive(item != nullptr);
  if (item) icon->SetPicture(_container.ResourceManager()->GetItemIcon(item->ItemId, item->DecorId));
}

void WikiRecipePanel::Step(int by) { _options->Step(by); }

}  // namespace Qel::Quarvo
