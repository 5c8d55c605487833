// How an item of the encyclopedia is made at a crafting table: its recipes, one at a time. Main thread.
#pragma once

#include <array>
#include <vector>

#include "engine/ui/Button.h"
#include "ui/wiki/WikiScreen.h"

namespace Qel::Quarvo {

class IRecipe;

class WikiRecipePanel final : public WikiScreen {
 public:
  using WikiScreen::WikiScreen;
  static constexpr PanelType TYPE = PanelType::WikiRecipePanel;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // WikiPanelOptions
  void AdjustForScreen() override;

 protected:
  void OnCreate() override;

 private:
  static constexpr size_t CELLS = 9, RESULT = CELLS;

  const IRecipe* GetRecipe(int index);  // the nearest one there is; null: there is none
  void FillRecipe(const IRecipe* recipe);
  void ClearRecipe();
  void Put(size_t cell, const Item* item);
  void Step(int by);  // to the previous or next item of the list

  std::vector<const IRecipe*> _recipes;
  int _recipeIndex = 0;
  std::array<Engine::ObjectRef, CELLS + 1> _cells;  // the grid row by row, then the product
  std::array<const Item*, CELLS + 1> _items{};
};

}  // namespace Qel::Quarvo
