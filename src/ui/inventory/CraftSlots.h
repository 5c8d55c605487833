// The crafting page's grid with the ingredients of one recipe, what it makes, and the little show after making it.
#pragma once

#include <vector>

#include "engine/anim/Tween.h"
#include "mechanics/recipes/CraftManager.h"
#include "ui/items/BaseItemViewer.h"
#include "ui/widgets/FlyingSprites.h"

namespace Qel::Quarvo {

// A cell of the crafting grid. It shows neither count nor wear.
class CraftSlot : public BaseItemViewer {
 protected:
  void OnCreate() override;

  Engine::ObjectRef _ingredientNotAvailableMark;
};

class RecipeIngredientSlot final : public CraftSlot {
 public:
  void SetAvailability(bool isAvailable);  // else it is pale and marked
};

// The product, its name, and how many of it are made at once.
class CraftOutputPreview final : public BaseItemViewer {
 public:
  Engine::Ref<Engine::Label> ItemName;
  void Show(const Quarvo::Item* product);  // null: nothing
  Engine::ObjectRef GetIconTransform();

 protected:
  void Refresh() override;
};

class CraftSlotsPanel {
 public:
  CraftSlotsPanel(Engine::ObjectRef root, CraftMode mode);  // whose children are "Slot0", "Slot1" and so on

  CraftMode Mode() const { return _mode; }
  int GetSize() const { return int(_slots.size()); }
  void SetShown(bool on) { _root->SetActive(on); }
  void ClearSlots();
  // Shows the ingredients of a recipe, and marks those that the backpack lacks. Null: an empty grid.
  void UpdateSlots(const ShapedRecipes* recipe, const CraftManager::Backpack& backpack);
  std::vector<Engine::ObjectRef> Filled() const;  // the icons of the slots that hold something

 private:
  using AvailableItems = std::vector<std::pair<ItemPtr, int>>;  // stacks, and how much of each is left for the grid
  static AvailableItems GetAvailableItemsList(const CraftManager::Backpack& backpack);
  void FillSlots(const ShapedRecipes& recipe, AvailableItems list);
  void Show(int slot, BaseItemViewer::Shown item, bool isMissing);

  Engine::ObjectRef _root;
  CraftMode _mode;
  std::vector<Engine::Ref<RecipeIngredientSlot>> _slots;
  BaseItemViewer::Params _params;
};

// The ingredients fly into what has been made of them, and that jumps.
class CraftAnimation {
 public:
  void Play(const CraftSlotsPanel& slots, const Engine::ObjectRef& sky, const Engine::ObjectRef& outputIcon);
  void Finish() { _flyingSpriteController.FinishFly(); }

 private:
  void PlayResizeResultAnimation(const Engine::ObjectRef& outputIcon);

  FlyingSpriteController _flyingSpriteController;
  Engine::Subscription _arrival;
  Engine::Tween _resizing;
};

}  // namespace Qel::Quarvo
