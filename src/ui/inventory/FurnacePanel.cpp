#include "ui/inventory/FurnacePanel.h"

#include <stdexcept>

#include "engine/ui/Label.h"
#include "entities/drops/ItemHelper.h"
#include "items/ItemDescription.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/Furnace.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "ui/framework/UIManager.h"
#include "ui/items/ItemMoves.h"

namespace Qel::Quarvo {

void FurnacePanel::OnCreate() {
  Engine::ObjectRef backpack;
  Bind("BackpackItems", backpack);
  _backpackViewer = backpack->Add<SurvivalItemsPanel>();
  const auto slot = [this](const char* name) {
    Engine::ObjectRef node;
    Bind(name, node);
    return node->Add<SelectableItemViewer>();
  };
  _ingredient = slot("Ingredient"), _fuel = slot("Fuel"), _result = slot("Result");
  Bind("Burning", _burning);
  Bind("Cooking", _cooking);
}

void FurnacePanel::Open(PanelParams options) {
  const auto record = As<FurnacePanelOptions>(options);
  const std::shared_ptr<Furnace> furnace = record ? record->Furnace.lock() : nullptr;
  if (!furnace || !record->Player) throw std::invalid_argument("There is no furnace to open");
  ItemsScreen::Open(std::move(options));
  _furnace = furnace;
  _player = record->Player;
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayButtonClick();
  Engine::Ref<Engine::Label> title;
  Bind("Title", title);
  title->SetPlainText(Header(furnace->TileName, UIElement::FurnaceHeader));
  KeepNear(*_player, furnace->WorldPos());
  CloseWith(*furnace, UIElement::FurnaceHeader);

  const auto add = [this](const BaseItemViewer& viewer, float share) { AddItem(viewer, share); };
  _backpackViewer->Open(*_player->Backpack(),
                        std::make_shared<BaseItemViewer::InteractionParams>(BaseItemViewer::InteractionParams{
                            .Clicked = [add](BaseItemViewer& viewer) { add(viewer, -1); },
                            .Held = [add](BaseItemViewer& viewer, float share) { add(viewer, share); }}),
                        Furnace::IsIngredient);
  Follow();
  ShowSlots();
  _burning->SetProgress(furnace->BurningProgress(), 1);
  _cooking->SetProgress(furnace->IsCooking() ? furnace->CookingProgress() : 0, 1);
  ShowFire();
  _current = _ingredient;
  _ingredient->Select();
}

void FurnacePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  _backpackViewer->Close();
  for (const Slot& slot : {_ingredient, _fuel, _result}) slot->Dispose();
  _current = {};
  if (_furnace) _furnace->UnLock();
  _furnace = nullptr;
  ItemsScreen::Close(bySystemButton);
}

// --- What it shows

void FurnacePanel::Follow() {
  WhileOpen(_furnace->OnBurningEvent.Subscribe([this](bool, float left) {
    _burning->SetProgress(left, 1);
    ShowFire();
  }));
  WhileOpen(_furnace->OnCookingEvent.Subscribe([this](bool, float progress) {
    _cooking->SetProgress(progress, 1);
    ShowFire();
  }));
  WhileOpen(_furnace->OnIngredientChangedEvent.Subscribe([this](const ItemPtr&) { ShowSlots(); }));
  WhileOpen(_furnace->OnFuelChangedEvent.Subscribe([this](const ItemPtr&, const ItemPtr&) { ShowSlots(); }));
  WhileOpen(_furnace->OnProductChangedEvent.Subscribe([this](const ItemPtr&) { ShowSlots(); }));
}

void FurnacePanel::ShowSlots() {
  if (!_furnace) return;
  Show(_ingredient, _furnace->Ingredient(), ItemId::Iron_Ore);
  Show(_fuel, _furnace->FuelContainer() ? _furnace->FuelContainer() : _furnace->Fuel(), ItemId::Coal);
  Show(_result, _furnace->Product(), ItemId::Air);
}

// Always a copy: the furnace changes its own.
void FurnacePanel::Show(const Slot& slot, const ItemPtr& item, ItemId example) {
  slot->Initialize(item ? item->Clone() : nullptr,
                   std::make_shared<BaseItemViewer::InteractionParams>(
                       BaseItemViewer::InteractionParams{.Clicked = [this, slot](auto&) { OnSlotClicked(slot); }}));
  if (!item && example != ItemId::Air) slot->SetIcon(_container.ResourceManager()->GetItemIcon(example));
  slot->SetIconAlpha(item ? 1 : 0.25f);
}

void FurnacePanel::ShowFire() {
  const bool isActive = _furnace->IsBurning() || (_furnace->HasFuel() && _furnace->HasIngredient());
  SetShown("Lit", isActive);
}

// --- What the player does

void FurnacePanel::FilterBackpack() {
  _backpackViewer->UpdateViewers(_current == _fuel ? Furnace::IsFuel : Furnace::IsIngredient);
}

void FurnacePanel::OnSlotClicked(const Slot& slot) {
  if (IsGone()) return;
  if (_current == slot) TakeBack(slot);
  _current = slot;
  FilterBackpack();
}

void FurnacePanel::TakeBack(const Slot& slot) {
  const std::shared_ptr<Furnace> furnace = _furnace;
  if (slot == _ingredient) {
    while (const ItemPtr item = furnace->PopIngredient(true)) Helper::TakeItemToBackpack(*_player, item, _container);
  } else if (slot == _fuel) {
    while (const ItemPtr item = furnace->PopFuel(true)) Helper::TakeItemToBackpack(*_player, item, _container);
  } else if (const ItemPtr product = furnace->PopProduct(true, true)) {
    _player->PlayerStats()->ChangeExperience(Furnace::GetExperienceForCooking(*product));
    Helper::TakeItemToBackpack(*_player, product, _container);
  }
}

bool FurnacePanel::IsSameProduct(const Item& source) const {
  const ItemPtr& product = _furnace->Product();
  if (!product) return true;
  const Item* cooked = CraftManager::Instance().GetCookedItem(source);
  return cooked && cooked->ItemId == product->ItemId && cooked->DecorId == product->DecorId;
}

void FurnacePanel::AddItem(const BaseItemViewer& viewer, float share) {
  if (!viewer.Item() || IsGone() || _current == _result) return;
  const int slot = viewer.Item()->BackpackId();
  const ItemPtr source = _player->Backpack()->GetByIndex(slot);
  if (!source || (_current == _ingredient && !IsSameProduct(*source))) return;
  const int count = share < 0 ? 1 : std::min(HeldCount(*source, share), source->StackCount());
  if (share >= 0)  // a tap has told it already
    UIManager::Instance().Show(PanelType::AlertPanel,
                               AlertPanelOptions(GetDescription(*source, *_container.LocalizationController())));
  const int taken =
      _current == _fuel ? _furnace->PushFuel(source, count, true) : _furnace->PushIngredient(source, count, true);
  if (taken > 0) _player->Backpack()->RemoveByIndex(slot, taken, true);
}

}  // namespace Qel::Quarvo
