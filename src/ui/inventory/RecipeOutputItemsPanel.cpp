/*
 * Keeps recipes and grid cells in step: SetRecipes gives the grid one item for each recipe, in the
 * same order, so Fill can find a cell's recipe by its index. Open comes first, as it empties the
 * list and names the pool that cells come from.
 */
#include "ui/inventory/RecipeOutputItemsPanel.h"

#include <cmath>

#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "mechanics/recipes/CraftManager.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

void RecipeOutputItemViewer::Initialize(const RecipeOutputInfo& outputInfo, Params params, bool isSelected) {
  BaseItemViewer::Initialize(OfCatalogue(outputInfo.Recipe->GetOutputItem()), std::move(params));
  ShowCount(outputInfo.AvailableCount, 0);
  // A recipe that can't be made now stays in the list, but faded.
  SetIconAlpha(outputInfo.AvailableCount > 0 ? 1 : 0.45f);
  Engine::FindPart(Engine::ObjectRef(&Object()), "Selected")->SetActive(isSelected);
}

void RecipeOutputItemsPanel::Open(BaseItemViewer::Params params) {
  _allRecipes.clear();
  BaseItemsPanel::Open(&PooledBanner<RecipeOutputItemViewer>::TakeCell, std::move(params));
  Object().Find<Engine::RecyclingGrid>()->SetCellSize(Engine::Vec2(116));  // five in a row
}

void RecipeOutputItemsPanel::SetRecipes(std::vector<RecipeOutputInfo> infos) {
  // Stored before SetItems, since Fill reads this list whenever a cell is filled.
  _allRecipes = std::move(infos);
  std::vector<Shown> items;
  items.reserve(_allRecipes.size());
  for (const RecipeOutputInfo& info : _allRecipes)
    items.push_back(BaseItemViewer::OfCatalogue(info.Recipe->GetOutputItem()));
  SetItems(std::move(items));
}

size_t RecipeOutputItemsPanel::SeenCount() const { return size_t(Grid()->LastVisible() + 1); }

size_t RecipeOutputItemsPanel::WholeCount() const {
  const auto isWhole = [&grid = *Grid()](int index) {
    return std::abs(grid.PositionOf(index).y - grid.Position().y) < 1e-4f;  // else it would have to scroll
  };
  // Steps back over the cells of a cut row. With five in a row, 23 cells seen and the fifth row
  // cut, it goes from 23 to 20.
  int count = int(SeenCount());
  while (count > 0 && !isWhole(count - 1)) --count;
  return size_t(count);
}

void RecipeOutputItemsPanel::Mark(const ShapedRecipes* selected) {
  _selected = selected;
  Refresh();
}

void RecipeOutputItemsPanel::Fill(BaseItemViewer& cell, int index) {
  const RecipeOutputInfo& info = _allRecipes[size_t(index)];
  dynamic_cast<RecipeOutputItemViewer&>(cell).Initialize(info, Interaction(), info.Recipe == _selected);
}

}  // namespace Qel::Quarvo
