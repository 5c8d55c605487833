// The list of the crafting page: what recipes make, and how many of it the backpack allows. Main thread.
#pragma once

#include <vector>

#include "ui/inventory/RecipePlaces.h"
#include "ui/items/ItemsPanel.h"

namespace Qel::Quarvo {

class RecipeOutputItemViewer final : public BaseItemViewer {
 public:
  static constexpr GameObject KIND = GameObject::RecipeOutputItemViewer;
  static constexpr const char* CONTAINER = "RecipeOutputItemViewersContainer";

  void Initialize(const RecipeOutputInfo& outputInfo, Params params, bool isSelected);
};

class RecipeOutputItemsPanel final : public BaseItemsPanel {
 public:
  void Open(BaseItemViewer::Params params);              // opens an empty list
  void SetRecipes(std::vector<RecipeOutputInfo> infos);  // keeps the scroll position
  void Mark(const ShapedRecipes* selected);
  const std::vector<RecipeOutputInfo>& AllRecipes() const { return _allRecipes; }
  size_t SeenCount() const;   // how many come before the lower end of the view
  size_t WholeCount() const;  // without the row that it cuts

 private:
  void Fill(BaseItemViewer& cell, int index) override;

  std::vector<RecipeOutputInfo> _allRecipes;
  const ShapedRecipes* _selected = nullptr;
};

}  // namespace Qel::Quarvo
