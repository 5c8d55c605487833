/*
 * Passes items between the player's backpack and the slots of a block. A tap or hold in the
 * backpack list goes through OnBackpackItem to the block's Put, and a tap on the current slot goes
 * through TakeOut to Give. Both end in Update, which sets the hold on timed saves by HasUnsaved
 * and redraws slots and list. OpenSlots has to run first, since the handlers need _player and
 * _current.
 */
#include "ui/inventory/StationScreen.h"

#include "entities/drops/ItemHelper.h"
#include "items/ItemDescription.h"
#include "mechanics/tiles/ITileEntity.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "ui/framework/UIManager.h"
#include "ui/items/ItemMoves.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void StationScreen::OnCreate() {
  Engine::ObjectRef backpack;
  Bind("BackpackItems", backpack);
  _backpackViewer = backpack->Add<SurvivalItemsPanel>();
}

void StationScreen::OpenSlots(IClientPlayerController& player, const Slot& current) {
  _player = &player;
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayButtonClick();
  // Set before the list opens, because its filters ask Takes and StandsLast, which are about the
  // current slot.
  _current = current;
  _backpackViewer->Open(
      *player.Backpack(),
      TapOrHold([this](const BaseItemViewer& viewer, float share) { OnBackpackItem(viewer, share); }),
      [this](const Item& item) { return Takes(item); }, [this](const Item& item) { return StandsLast(item); });
  WhileOpen(_container.World()->PreSaveHook.Subscribe([this] {
    if (HasUnsaved()) UIManager::Instance().TakeAway(Type());
  }));
  Update();
  current->Select();
}

void StationScreen::HandBackAtOnce(ITileEntity& block) {
  WhileOpen(block.Disposed.Subscribe([this] {
    HandBack();
    Update();
  }));
}

void StationScreen::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Comes first, while the player and the block's slots are still at hand. The hold on timed saves
  // ends only after it, so that none runs while the items are on their way.
  HandBack();
  _savesWait.Release();
  _backpackViewer->Close();
  for (const Slot& slot : _slots) slot->Dispose();
  _current = {};
  ItemsScreen::Close(bySystemButton);
}

void StationScreen::HandBack() {
  for (const ItemPtr& item : TakeUnsaved()) Give(item);
}

// --- Showing the slots

void StationScreen::Update() {
  // With items still unsaved and the hold already taken, neither branch runs, so one hold lasts
  // from the first item to the last.
  if (!HasUnsaved())
    _savesWait.Release();
  else if (!_savesWait)
    _savesWait = _container.World()->HoldTimedSaves(IWorld::SaveHold::FilledSlot);
  ShowSlots();
  _backpackViewer->UpdateViewers();
}

void StationScreen::Show(const Slot& slot, const ItemPtr& item, ItemId example, uint8_t decor) {
  slot->Initialize(item ? item->Clone() : nullptr,
                   BaseItemViewer::InteractionParams::OnClicked([this, slot](auto&) { OnSlotClicked(slot); }));
  // Has to follow Initialize, which hides the icon of an empty cell.
  if (!item && example != ItemId::Air) slot->SetIcon(_container.ResourceManager()->GetItemIcon(example, decor));
  slot->SetIconAlpha(item ? 1 : 0.25f);
}

std::string StationScreen::Describe(const ItemPtr& item, bool oneEnchantment) const {
  if (!item) return {};
  return GetDescription(*item, *_container.LocalizationController(),
                        oneEnchantment ? CustomItemDescriptionType::OneEnchantsInDescription
                                       : CustomItemDescriptionType::EnchantsInOneLine);
}

// --- Taps and holds

void StationScreen::Give(const ItemPtr& item) { Helper::TakeItemToBackpack(*_player, item, _container); }

void StationScreen::OnSlotClicked(const Slot& slot) {
  if (IsGone()) return;
  if (_current != slot) {  // the first tap only selects the slot
    _current = slot;
    // The list is filtered anew, as another slot may take other things.
    return _backpackViewer->UpdateViewers();
  }
  if (!slot->Item()) return;
  Give(TakeOut());
  Update();
}

void StationScreen::OnBackpackItem(const BaseItemViewer& viewer, float share) {
  if (!viewer.Item() || IsGone()) return;
  const int place = viewer.Item()->BackpackId();
  const ItemPtr item = _player->Backpack()->GetByIndex(place);
  if (!item) return;
  const bool isHeld = share != TAP;
  // The old item leaves the slot before Put, and reaches the backpack only after the new one has
  // left it.
  const ItemPtr before = IsSwapped(*item, isHeld) ? TakeOut() : nullptr;
  // A hold at 0.5 on a stack of 64 offers 32, a tap 1. If Put answers 5, just 5 leave the
  // backpack.
  const int taken = Put(item, std::min(CountOf(*item, share), item->StackCount()), isHeld);
  if (taken > 0) _player->Backpack()->RemoveByIndex(place, taken, true);
  Give(before);  // now there is room for it
  Update();
}

// --- Two slots and a result

void CombiningScreen::OnCreate() {
  StationScreen::OnCreate();
  _targetSlot = AddSlot("Target");
  _sacrificeSlot = AddSlot("Sacrifice");
  Engine::ObjectRef result;
  Bind("Result", result);
  _result = result->Add<TileEntityResultItemViewer>();
}

void CombiningScreen::Close(bool bySystemButton) {
  StationScreen::Close(bySystemButton);
  // The result cell is not among the slots added by AddSlot, so the base does not clear it.
  _result->Dispose();
}

}  // namespace Qel::Quarvo
