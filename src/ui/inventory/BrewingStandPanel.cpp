/*
 * Shows a brewing stand and lets the player move bottles and an ingredient in and out of it. The
 * screen stores no items itself: Put and TakeOut go straight to the BrewingStand, whose events
 * bring the slots and the progress bars up to date. Which slot is meant comes from _current.
 * _brewingStand must be set as long as slots are shown, since the methods that show them do not
 * check it.
 */
#include "ui/inventory/BrewingStandPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/Label.h"
#include "mechanics/quests/QuestsJournal.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/BrewingStand.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

void BrewingStandPanel::OnCreate() {
  StationScreen::OnCreate();
  _bottleSlots = {AddSlot("Left"), AddSlot("Middle"), AddSlot("Right")};
  _ingredientSlot = AddSlot("Ingredient");
  Bind("BrewingLeft", _progressBars[0]);
  Bind("BrewingMiddle", _progressBars[1]);
  Bind("BrewingRight", _progressBars[2]);
}

void BrewingStandPanel::Open(PanelParams options) {
  const auto record = As<BrewingStandOptions>(options);
  // The options hold the stand weakly, so it may be gone by now. Once locked it is kept alive
  // until Close.
  const std::shared_ptr<BrewingStand> stand = record ? record->BrewingStand.lock() : nullptr;
  if (!stand || !record->Player) throw SubjectGone("There is no brewing stand to open");
  ItemsScreen::Open(std::move(options));
  _brewingStand = stand;
  ShowBlock(*record->Player, *stand, UIElement::BrewingHeader);
  WhileOpen(stand->BrewingTimeChange.Subscribe([this] { UpdateProgressbars(); }));
  WhileOpen(stand->BrewingCanceled.Subscribe([this] { UpdateProgressbars(); }));
  WhileOpen(stand->UpdateSlots.Subscribe([this] { ShowSlots(); }));
  OpenSlots(*record->Player, _bottleSlots[0]);
}

void BrewingStandPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  StationScreen::Close(bySystemButton);
  // The stand is unlocked and let go after the base has closed, so it can still be reached during
  // that call.
  if (_brewingStand) _brewingStand->UnLock();
  _brewingStand = nullptr;
}

void BrewingStandPanel::ShowSlots() {
  for (int i = 0; i < 3; ++i)
    Show(_bottleSlots[size_t(i)], _brewingStand->GetBottle(BrewingStand::Bottle(i)), ItemId::Potion);
  Show(_ingredientSlot, _brewingStand->Ingredient(), ItemId::Nether_Wart_Item);
  UpdateProgressbars();
}

void BrewingStandPanel::UpdateProgressbars() {
  const int tick = _brewingStand->BrewingTick;
  // The bars share one tick. Just before TickToBrew they are almost full; once the tick reaches it
  // they show 0, not a full bar.
  for (const auto& bar : _progressBars)
    bar->SetProgress(tick < BrewingStand::TickToBrew ? float(tick) : 0, BrewingStand::TickToBrew);
}

// --- The current slot

int BrewingStandPanel::CurrentBottle() const {
  // If _current is no bottle slot, find gives the end and the result is 3, which is no bottle. So
  // callers test for the ingredient slot first.
  return int(std::ranges::find(_bottleSlots, _current) - _bottleSlots.begin());
}

bool BrewingStandPanel::IsBottleComponent(const Item& item) {
  return std::ranges::any_of(CraftManager::Instance().GetPotionRecipes(),
                             [&](const PotionRecipes& recipe) { return recipe.Bottle()->IsSameItem(item); });
}

bool BrewingStandPanel::IsIngredient(const Item& item) {
  return std::ranges::any_of(CraftManager::Instance().GetPotionRecipes(),
                             [&](const PotionRecipes& recipe) { return recipe.Ingridient()->IsSameItem(item); });
}

bool BrewingStandPanel::Takes(const Item& item) const {
  return _current == _ingredientSlot ? IsIngredient(item) : IsBottleComponent(item);
}

int BrewingStandPanel::Put(const ItemPtr& item, int count, bool) {
  // The count matters for the ingredient alone; a bottle is added without it.
  return _current == _ingredientSlot ? _brewingStand->AddIngredient(item, count)
                                     : _brewingStand->AddBottle(BrewingStand::Bottle(CurrentBottle()), item);
}

ItemPtr BrewingStandPanel::TakeOut() {
  if (_current == _ingredientSlot) return _brewingStand->TakeIngredient();
  const ItemPtr bottle = _brewingStand->TakeBottle(BrewingStand::Bottle(CurrentBottle()));
  const bool isBrewed =
      bottle && bottle->DecorId != 0 && (bottle->ItemId == ItemId::Potion || bottle->ItemId == ItemId::Splash_Potion);
  // Quest progress is counted as a bottle leaves the stand, not when the brewing ends. An empty
  // slot or a DecorId of 0 does not count. Player cannot be null here, as Open has checked it.
  QuestsJournal* journal = As<BrewingStandOptions>(Options())->Player->QuestsJournal();
  if (isBrewed && journal) journal->UpdateBaseCondition(KitloCore::ConditionType::BrewPotion);
  return bottle;
}

}  // namespace Qel::Quarvo
