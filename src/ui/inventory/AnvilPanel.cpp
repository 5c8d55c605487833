/*
 * Runs the anvil screen over a shared Anvil that holds the two input items. Put and TakeOut change
 * the current slot, and ShowSlots redraws both items and ends in InitResultSlot, which asks the
 * anvil for a preview and its cost. Editing the name refreshes the same preview. OnResultClicked
 * uses the anvil, charges levels and hands over the result. The anvil is set from Open to Close,
 * and ShowSlots, Put and TakeOut read it without a check.
 */
#include "ui/inventory/AnvilPanel.h"

#include <stdexcept>

#include "engine/base/Words.h"
#include "engine/ui/Styles.h"
#include "entities/drops/ItemHelper.h"
#include "mechanics/stations/Anvil.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

void AnvilPanel::OnCreate() {
  CombiningScreen::OnCreate();
  Bind("TargetDescription", _targetDescription);
  Bind("SacrificeDescription", _sacrificeDescription);
  Bind("ResultDescription", _resultDescription);
  Bind("Cost", _costText);
  Bind("SuccessMark", _successMark);
  Bind("ItemName", _inputField);
  OnClick("Take", [this] { OnResultClicked(); });
  _inputField->Validator = OnlyPlainLetters;
  WhileThere(_inputField->EditEnded.Subscribe([this](const std::string&) { OnNameChanged(); }));
}

void AnvilPanel::Open(PanelParams options) {
  const auto record = As<AnvilOptions>(options);
  const std::shared_ptr<Anvil> anvil = record ? record->Anvil.lock() : nullptr;
  // The options hold the anvil weakly, so it may be gone by now; this is checked before anything
  // opens.
  if (!anvil || !record->Player) throw SubjectGone("There is no anvil to open");
  ItemsScreen::Open(std::move(options));
  _anvil = anvil;
  ShowBlock(*record->Player, *anvil, UIElement::AnvilHeader);
  HandBackAtOnce(*anvil);
  _inputField->SetSilently("");
  OpenSlots(*record->Player, _targetSlot);
}

void AnvilPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // The base closes while _anvil is still set, since TakeUnsaved and HasUnsaved report nothing
  // once it is null.
  CombiningScreen::Close(bySystemButton);
  _inputField->SetSilently("");
  if (_anvil) _anvil->UnLock();
  _anvil = nullptr;
}

std::vector<ItemPtr> AnvilPanel::TakeUnsaved() { return _anvil ? _anvil->TakeContents() : std::vector<ItemPtr>(); }
// The result does not count, as it is a preview until Use makes it.
bool AnvilPanel::HasUnsaved() const { return _anvil && (_anvil->TargetItem() || _anvil->SacrificeItem()); }

void AnvilPanel::ShowSlots() {
  Show(_targetSlot, _anvil->TargetItem(), ItemId::Iron_Pickaxe);
  Show(_sacrificeSlot, _anvil->SacrificeItem(), ItemId::Iron_Ingot);
  const ItemPtr& target = _anvil->TargetItem();
  _targetDescription->SetPlainText(target && _showsTargetsName ? _anvil->GetItemName(*target) : Describe(target));
  _sacrificeDescription->SetPlainText(Describe(_anvil->SacrificeItem()));
  // Cleared before InitResultSlot, which reads the name from this field.
  if (!target) _inputField->SetSilently("");
  InitResultSlot();
}

// --- The current slot

bool AnvilPanel::IsSwapped(const Item& item, bool isHeld) const {
  const ItemPtr& there = _current == _targetSlot ? _anvil->TargetItem() : _anvil->SacrificeItem();
  // A hold never swaps. Otherwise the item there gives way when none of the new one can be stacked
  // on it.
  return there && !isHeld && Helper::CanStackCount(item, *there) <= 0;
}

int AnvilPanel::Put(const ItemPtr& item, int count, bool isHeld) {
  if (_current != _targetSlot) return _anvil->AddSacrifice(item, count);
  // Read before AddTarget, which fills the slot. A tap that adds to a target already there keeps
  // the name typed so far.
  const bool isNew = !_anvil->TargetItem();
  const int taken = _anvil->AddTarget(item, count);
  if (taken > 0 && (isNew || isHeld)) {
    _showsTargetsName = isHeld;
    _inputField->SetSilently(_anvil->GetItemName(*item));
  }
  return taken;
}

ItemPtr AnvilPanel::TakeOut() { return _current == _targetSlot ? _anvil->TakeTarget() : _anvil->TakeSacrifice(); }

// --- The result

void AnvilPanel::OnNameChanged() {
  if (!_anvil) return;
  const ItemPtr& target = _anvil->TargetItem();
  if (!target)
    _inputField->SetSilently("");
  else if (Engine::IsBlank(_inputField->Text()))
    _inputField->SetSilently(_anvil->GetItemName(*target));
  InitResultSlot();
}

bool AnvilPanel::IsEnoughExp() const {
  return _container.GameData()->IsCreative() || _player->PlayerStats()->Level() >= _cost;
}

void AnvilPanel::InitResultSlot() {
  // GetResult also writes _cost, so it comes before IsEnoughExp and the cost text.
  const ItemPtr item = _anvil->GetResult(_inputField->Text(), _cost);
  _result->Initialize(item, BaseItemViewer::InteractionParams::OnClicked([this](auto&) { OnResultClicked(); }));
  _resultDescription->SetPlainText(Describe(item));
  _successMark->SetAlpha(item && IsEnoughExp() ? SuccessMarkActive : SuccessMarkInactive);
  Engine::Ui::SetStyle(*_costText, IsEnoughExp() ? "Cost" : "CostTooHigh");
  _costText->SetText(item && _cost > 0 ? FillText(Text(UIElement::CostXp), {_cost}) : std::string());
}

// Takes the result. Using the anvil may break it, which hands back what is left in it.
void AnvilPanel::OnResultClicked() {
  if (IsGone() || !IsEnoughExp()) return;
  // Copied first, because a refresh while the anvil is used would overwrite _cost.
  const int cost = _cost;
  const ItemPtr result = _anvil->Use();
  if (!result) return;
  // A creative player may take what he cannot pay for: at level 2 with a cost of 5 nothing is
  // charged, at level 7 PayLevel gets 5.
  if (_player->PlayerStats()->Level() >= cost) _player->PlayerStats()->PayLevel(cost);
  Give(result);
  Update();
}

}  // namespace Qel::Quarvo
