/*
 * Shows a recipe's ingredients in a crafting grid, previews the product, and plays the flight of
 * the ingredients into it. For a recipe, the grid is emptied, the backpack's stacks are listed by
 * size, and cell after cell draws one piece from that list; nothing is taken from the backpack
 * itself. The animation then reads the filled cells back from the grid, so it has to run while
 * they still show the recipe.
 */
#include "ui/inventory/CraftSlots.h"

#include <algorithm>

#include "engine/text/UpperCase.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "entities/drops/ItemHelper.h"

namespace Qel::Quarvo {

// --- Cells

void CraftSlot::OnCreate() {
  // SetAvailability uses this mark without a check, so a cell needs a child called "Missing".
  _ingredientNotAvailableMark = Engine::FindPart(Engine::ObjectRef(&Object()), "Missing");
  BaseItemViewer::OnCreate();
}

void RecipeIngredientSlot::SetAvailability(bool isAvailable) {
  _ingredientNotAvailableMark->SetActive(!isAvailable);
  SetIconAlpha(isAvailable ? 1 : 0.35f);
}

void CraftOutputPreview::Show(const Quarvo::Item* product) {
  Initialize(product ? OfCatalogue(product) : nullptr, std::make_shared<InteractionParams>());
  ItemName->SetPlainText(Engine::ToCapitals(GetItemDescription()));
}

Engine::ObjectRef CraftOutputPreview::GetIconTransform() {
  return Engine::FindPart(Engine::ObjectRef(&Object()), "Icon");
}

void CraftOutputPreview::Refresh() {
  BaseItemViewer::Refresh();
  ShowCount(Item() ? Item()->StackCount() : 0, 1);
}

// --- The grid

CraftSlotsPanel::CraftSlotsPanel(Engine::ObjectRef root, CraftMode mode) : _root(std::move(root)), _mode(mode) {
  // Made before ClearSlots below, since Show hands these shared parameters to the cells.
  _params = std::make_shared<BaseItemViewer::InteractionParams>();  // a tap tells what it is
  for (int i = 0;; ++i) {
    const Engine::ObjectRef slot = Engine::FindPart(_root, "Slot" + std::to_string(i));
    // The first gap in the numbering ends the grid: with Slot0, Slot1 and Slot3 its size is 2.
    if (!slot) break;
    _slots.push_back(slot->Add<RecipeIngredientSlot>());
  }
  ClearSlots();
}

void CraftSlotsPanel::ClearSlots() {
  for (int i = 0; i < GetSize(); ++i) Show(i, nullptr, false);
}

void CraftSlotsPanel::Show(int slot, BaseItemViewer::Shown item, bool isMissing) {
  RecipeIngredientSlot& cell = *_slots[size_t(slot)];
  cell.Initialize(std::move(item), _params);
  // Set on each call, as cells are reused and would else keep the mark of the recipe before.
  cell.SetAvailability(!isMissing);
}

std::vector<Engine::ObjectRef> CraftSlotsPanel::Filled() const {
  std::vector<Engine::ObjectRef> icons;
  for (const auto& slot : _slots)
    if (slot->Item()) icons.push_back(Engine::FindPart(Engine::ObjectRef(&slot->Object()), "Icon"));
  return icons;
}

// --- Ingredients

// The largest stacks come first, as crafting takes from these.
CraftSlotsPanel::AvailableItems CraftSlotsPanel::GetAvailableItemsList(const CraftManager::Backpack& backpack) {
  AvailableItems list;
  for (const ItemPtr& stack : backpack.Items()) list.emplace_back(stack, stack->StackCount());
  // Stable, so stacks of equal size stay in backpack order. The counts are copies, which FillSlots
  // may use up without touching the stacks.
  std::ranges::stable_sort(list, std::greater(), &AvailableItems::value_type::second);
  return list;
}

void CraftSlotsPanel::UpdateSlots(const ShapedRecipes* recipe, const CraftManager::Backpack& backpack) {
  // FillSlots writes only the cells that the recipe uses, so what the last one left must go first.
  ClearSlots();
  if (recipe) FillSlots(*recipe, GetAvailableItemsList(backpack));
}

// Each cell takes a piece from a stack that has some left, so that as many are marked as pieces are missing.
void CraftSlotsPanel::FillSlots(const ShapedRecipes& recipe, AvailableItems list) {
  const auto inputs = recipe.GetInputItems();
  for (int cell = 0; cell < int(inputs.size()); ++cell) {
    const int slot = Helper::GetSlotForIngredientIndex(cell, int(inputs.size()), _mode);
    const Item* wanted = inputs[size_t(cell)];
    if (slot < 0 || slot >= GetSize() || !wanted) continue;
    const auto isFor = [&](const Item& item) {
      // One part of the recipe must accept both the wanted piece and the stack, so a substitute
      // counts as well.
      return std::ranges::any_of(CraftManager::StackRecipeIngredients(recipe),
                                 [&](const SortedItem& part) { return part.Fits(*wanted) && part.Fits(item); });
    };
    // The first fitting stack is used down to 0 before the next. Five equal cells with stacks of 3
    // and 1 take 3, then 1, and the fifth is marked missing.
    const auto stack =
        std::ranges::find_if(list, [&](const auto& each) { return each.second > 0 && isFor(*each.first); });
    const bool isMissing = stack == list.end();
    if (!isMissing) --stack->second;
    Show(slot, isMissing ? BaseItemViewer::OfCatalogue(wanted) : stack->first, isMissing);
  }
}

// --- The animation

void CraftAnimation::Play(const CraftSlotsPanel& slots, const Engine::ObjectRef& sky,
                          const Engine::ObjectRef& outputIcon) {
  FlyingSpritesSettings settings;
  for (const Engine::ObjectRef& icon : slots.Filled()) {
    settings.Sprite = icon->Find<Engine::Image>()->Picture();
    _flyingSpriteController.ReleaseSprites(sky, icon, outputIcon, settings);
  }
  const auto& flying = _flyingSpriteController.FlyingSpriteViews();
  if (flying.empty()) return;
  // Only the first sprite is followed, so the product jumps once and not once per ingredient. The
  // icon is copied for the call, because resetting _arrival there can destroy this lambda with its
  // capture.
  _arrival = flying.front()->MovementCompleted.Subscribe(
      [this, outputIcon](FlyingSpriteView&) { PlayResizeResultAnimation(Engine::ObjectRef(outputIcon)); });
}

void CraftAnimation::PlayResizeResultAnimation(const Engine::ObjectRef& outputIcon) {
  _arrival = {};
  // Ends a jump that is still running, so that two do not scale the same icon at once.
  _resizing.Kill(true);
  if (outputIcon) _resizing = Engine::PunchScale(outputIcon, Engine::Vec3(0.25f), 0.3f, 5, 1);
}

}  // namespace Qel::Quarvo
