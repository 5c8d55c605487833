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
  _params = std::make_shared<BaseItemViewer::InteractionParams>();  // a tap tells what it is
  for (int i = 0;; ++i) {
    const Engine::ObjectRef slot = Engine::FindPart(_root, "Slot" + std::to_string(i));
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
  cell.SetAvailability(!isMissing);
}

std::vector<Engine::ObjectRef> CraftSlotsPanel::Filled() const {
  std::vector<Engine::ObjectRef> icons;
  for (const auto& slot : _slots)
    if (slot->Item()) icons.push_back(Engine::FindPart(Engine::ObjectRef(&slot->Object()), "Icon"));
  return icons;
}

// --- Ingredients

CraftSlotsPanel::AvailableItems CraftSlotsPanel::GetAvailableItemsList(const ShapedRecipes& recipe,
                                                                       const CraftManager::Backpack& backpack) {
  AvailableItems list;
  for (const SortedItem& ingredient : CraftManager::StackRecipeIngredients(recipe)) {
    const auto isKnown = [&](const auto& pair) {
      return pair.first.ItemId == ingredient.ItemId && pair.first.DecorId == ingredient.DecorId;
    };
    if (std::ranges::any_of(list, isKnown)) continue;
    std::vector<ItemPtr> stacks;
    for (const ItemPtr& item : backpack.Items())
      if (item->ItemId == ingredient.ItemId && (!ingredient.ConsiderDecor || item->DecorId == ingredient.DecorId))
        stacks.push_back(item);
    if (ingredient.ConsiderDecor || stacks.empty()) {
      list.emplace_back(ingredient, stacks.empty() ? 0 : stacks.front()->StackCount());
      continue;
    }
    std::ranges::stable_sort(stacks, std::greater(), [](const ItemPtr& item) { return item->StackCount(); });
    int found = 0;
    for (size_t i = 0; i < stacks.size() && found < ingredient.StackCount; ++i) {
      list.emplace_back(Helper::GetSortedItemFromItem(*stacks[i], false), stacks[i]->StackCount());
      found += stacks[i]->StackCount();
    }
  }
  return list;
}

void CraftSlotsPanel::UpdateSlots(const ShapedRecipes* recipe, const CraftManager::Backpack& backpack) {
  ClearSlots();
  if (!recipe) return;
  FillSlots(*recipe, GetAvailableItemsList(*recipe, backpack), backpack);
}

void CraftSlotsPanel::FillSlots(const ShapedRecipes& recipe, AvailableItems list,
                                const CraftManager::Backpack& backpack) {
  const auto inputs = recipe.GetInputItems();
  const auto& ingredients = CraftManager::StackRecipeIngredients(recipe);
  for (int cell = 0; cell < int(inputs.size()); ++cell) {
    const int slot = Helper::GetSlotForIngredientIndex(cell, int(inputs.size()), _mode);
    const Item* wanted = inputs[size_t(cell)];
    if (slot < 0 || slot >= GetSize() || !wanted) continue;
    Show(slot, BaseItemViewer::OfCatalogue(wanted), true);

    auto best = list.end();
    for (auto pair = list.begin(); pair != list.end(); ++pair) {
      const SortedItem& kind = pair->first;
      const bool fits =
          kind.ItemId == wanted->ItemId && (kind.ConsiderDecor ? kind.DecorId == wanted->DecorId : pair->second > 0);
      if (fits && (best == list.end() || pair->second > best->second)) best = pair;
    }
    if (best != list.end()) {
      const auto [kind, count] = *best;
      const int index = backpack.GetFirstIndexWithSameItem(
          [&](const Item& item) { return item.ItemId == kind.ItemId && item.DecorId == kind.DecorId; });
      if (index < 0) continue;
      const ItemPtr stack = backpack.GetByIndex(index);
      Show(slot, stack, false);
      list.erase(best);
      list.emplace_back(Helper::GetSortedItemFromItem(*stack, kind.ConsiderDecor), count - 1);
      continue;
    }

    // Any other variant of the ingredient will do, if the recipe does not mind.
    const auto summed = std::ranges::find(ingredients, wanted->ItemId, &SortedItem::ItemId);
    if (summed == ingredients.end() || summed->ConsiderDecor) continue;
    for (const ItemPtr& item : backpack.Items()) {
      const auto isSame = [&](const auto& pair) {
        return pair.first.ItemId == item->ItemId && pair.first.DecorId == item->DecorId;
      };
      if (item->ItemId == wanted->ItemId && item->DecorId != wanted->DecorId && !std::ranges::any_of(list, isSame))
        list.emplace_back(Helper::GetSortedItemFromItem(*item, false), item->StackCount());
    }
    const auto other = std::ranges::find_if(
        list, [&](const auto& pair) { return pair.first.ItemId == wanted->ItemId && pair.second > 0; });
    if (other == list.end()) continue;
    const auto [kind, count] = *other;
    Show(slot, Helper::GetItemFromSortedItem(kind), false);
    list.erase(other);
    list.emplace_back(kind, count - 1);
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
  _arrival = flying.front()->MovementCompleted.Subscribe(
      [this, outputIcon](FlyingSpriteView&) { PlayResizeResultAnimation(Engine::ObjectRef(outputIcon)); });
}

void CraftAnimation::PlayResizeResultAnimation(const Engine::ObjectRef& outputIcon) {
  _arrival = {};
  _resizing.Kill(true);
  if (outputIcon) _resizing = Engine::PunchScale(outputIcon, Engine::Vec3(0.25f), 0.3f, 5, 1);
}

}  // namespace Qel::Quarvo
