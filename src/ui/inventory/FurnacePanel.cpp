/*
 * Shows a furnace at work and lets the player fill and empty its ingredient, fuel and product
 * slots. The furnace owns the items and the progress; its events redraw slots, bars and glow, so
 * changes made by the fire appear just like those made by the player. Putting and taking act on
 * the slot in _current and go straight to the furnace. It is held from Open to Close, and the
 * handlers use it without a check.
 */
#include "ui/inventory/FurnacePanel.h"

#include <stdexcept>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/Furnace.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void FurnacePanel::OnCreate() {
  StationScreen::OnCreate();
  for (const auto& [slot, name] : {std::pair(&_ingredient, "Ingredient"), {&_fuel, "Fuel"}, {&_result, "Result"}})
    *slot = AddSlot<FurnaceSelectableItemViewer>(name);
  Bind("Burning", _burning);
  Bind("Cooking", _cooking);
}

void FurnacePanel::Open(PanelParams options) {
  const auto record = As<FurnacePanelOptions>(options);
  const std::shared_ptr<Furnace> furnace = record ? record->Furnace.lock() : nullptr;
  // Thrown before anything is opened or stored, so a furnace that is gone leaves the panel as it
  // was.
  if (!furnace || !record->Player) throw SubjectGone("There is no furnace to open");
  ItemsScreen::Open(std::move(options));
  _furnace = furnace;
  ShowBlock(*record->Player, *furnace, UIElement::FurnaceHeader);
  Follow();
  // The events only tell of later changes, so the present state is drawn once by hand.
  _burning->SetProgress(furnace->BurningProgress(), 1);
  _cooking->SetProgress(furnace->IsCooking() ? furnace->CookingProgress() : 0, 1);
  UpdateDecor();
  OpenSlots(*record->Player, _ingredient);
}

void FurnacePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // _furnace stays set while the base closes, since handlers and slot methods use it; it is
  // unlocked and dropped afterwards.
  StationScreen::Close(bySystemButton);
  if (_furnace) _furnace->UnLock();
  _furnace = nullptr;
}

// --- The slots and the fire

void FurnacePanel::Follow() {
  WhileOpen(_furnace->OnBurningEvent.Subscribe([this](bool, float left) {
    _burning->SetProgress(left, 1);
    UpdateDecor();
  }));
  WhileOpen(_furnace->OnCookingEvent.Subscribe([this](bool, float progress) {
    _cooking->SetProgress(progress, 1);
    UpdateDecor();
  }));
  // The three item handlers ignore what they are given and read all slots anew, so none can lag
  // behind another.
  WhileOpen(_furnace->OnIngredientChangedEvent.Subscribe([this](const ItemPtr&) { ShowSlots(); }));
  WhileOpen(_furnace->OnFuelChangedEvent.Subscribe([this](const ItemPtr&, const ItemPtr&) { ShowSlots(); }));
  WhileOpen(_furnace->OnProductChangedEvent.Subscribe([this](const ItemPtr&) { ShowSlots(); }));
}

void FurnacePanel::ShowSlots() {
  Show(_ingredient, _furnace->Ingredient(), ItemId::Iron_Ore);
  // A container left in the fuel slot is shown in place of the fuel, and Put then asks to take it
  // out.
  Show(_fuel, _furnace->FuelContainer() ? _furnace->FuelContainer() : _furnace->Fuel(), ItemId::Coal);
  Show(_result, _furnace->Product());
}

void FurnacePanel::UpdateDecor() {
  // Fuel and an ingredient together count as lit even before the fire burns. Fuel alone does not,
  // unless something is still burning.
  const bool active = _furnace->IsBurning() || (_furnace->HasFuel() && _furnace->HasIngredient());
  Engine::ObjectRef lit;
  Bind("Lit", lit);
  // The "Lit" part doubles as the memory of the last state, so everything below must change
  // together with it.
  if (lit->IsActive() == active) return;  // called in every tick, mostly without a change
  lit->SetActive(active);
  Engine::Ref<Engine::Image> background;
  Bind("Window", background);
  background->SetTint(active ? Engine::Color(1, 0.94f, 0.84f) : Engine::WHITE);
  for (const char* bar : {"Burning/Hot", "Cooking/Hot"}) SetShown(bar, active);
  for (const auto& slot : {_ingredient, _fuel, _result}) slot->SetState(active);
}

// --- The current slot

bool FurnacePanel::Takes(const Item& item) const {
  // The product slot is judged like the ingredient slot here; Put is what refuses it.
  return _current == _fuel ? Furnace::IsFuel(item) : Furnace::IsIngredient(item);
}

// Tools, armour and other things that do not stack: whoever smelts meat would else press where yesterday's meat lay,
// and melt his sword.
bool FurnacePanel::StandsLast(const Item& item) const {
  return item.MaxStackCount() == 1 && item.ItemId != ItemId::Lava_Bucket;
}

bool FurnacePanel::IsSameProduct(const Item& source) const {
  const ItemPtr& product = _furnace->Product();
  // An empty product slot admits any ingredient. Otherwise the result must match in kind and
  // variant: with iron ingots lying there, iron ore may go in but raw meat may not. Something that
  // cannot be cooked fails as well.
  if (!product) return true;
  const Item* cooked = CraftManager::Instance().GetCookedItem(source);
  return cooked && cooked->ItemId == product->ItemId && cooked->DecorId == product->DecorId;
}

int FurnacePanel::Put(const ItemPtr& item, int count, bool) {
  // Returning 0 means that nothing was taken from the player's stack.
  if (_current == _result || (_current == _ingredient && !IsSameProduct(*item))) return 0;
  const bool isFuel = _current == _fuel, isBucketThere = isFuel && _furnace->FuelContainer();
  // Shown before the variant is compared, so the notice appears even if the item is then turned
  // down.
  UIManager::Instance().Show(
      PanelType::AlertPanel,
      ItemNameOptions(isBucketThere ? _container.LocalizationController()->GetDescription(UIElement::TakeBucketOut)
                                    : Describe(item)));
  const ItemPtr& there = isFuel ? _furnace->Fuel() : _furnace->Ingredient();
  if (there && there->DecorId != item->DecorId) return 0;  // a mixed stack would come back as one variant
  return isFuel ? _furnace->PushFuel(item, count) : _furnace->PushIngredient(item, count);
}

// Takes items out of the current slot: ingredients and fuel one by one. The product is worth some experience.
ItemPtr FurnacePanel::TakeOut() {
  // A pointer of its own keeps the furnace alive through the loop, even if _furnace is reset while
  // items are given.
  const std::shared_ptr<Furnace> furnace = _furnace;
  if (_current == _result) {
    ItemPtr product = furnace->PopProduct(true);
    // Experience is granted only if a product really came out, so tapping an empty slot earns
    // nothing.
    if (product) _player->PlayerStats()->ChangeExperience(Furnace::GetExperienceForCooking(*product));
    return product;
  }
  // These are given to the player right here, so null is returned and the caller has nothing left
  // to hand over. Three coals mean three rounds, and the fourth pop yields null and ends the loop.
  const auto pop = [&] { return _current == _fuel ? furnace->PopFuel() : furnace->PopIngredient(); };
  while (ItemPtr item = pop()) Give(item);
  return nullptr;
}

}  // namespace Qel::Quarvo
