/*
 * Moves stacks between the player's backpack and a block or cart that stores items. Each screen
 * opens two viewers, one for each side, with callbacks that turn a tap or a hold into a count and
 * pass it to MoveItems. After a move both viewers are refreshed directly, and events of the
 * container refresh its own side as well. The screens share ownership of the containers between
 * Open and Close, and Close also unlocks them.
 */
#include "ui/inventory/ContainerPanels.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/Label.h"
#include "entities/Entity.h"
#include "entities/EntityRef.h"
#include "helpers/values/Conversions.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Dropper.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "ui/items/ItemMoves.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

// --- Chests

void ChestItemPanel::Open(Chests chests, BaseItemViewer::Params params) {
  // Set before the base opens, so that GetItems and GetCapacity already answer for the new chests.
  _chests = std::move(chests);
  BaseSurvivalItemsPanel::Open(std::move(params), {});
}

void ChestItemPanel::Close() {
  _chests.clear();
  BaseSurvivalItemsPanel::Close();
}

std::vector<ItemPtr> ChestItemPanel::GetItems() const {
  std::vector<ItemPtr> items;
  for (const auto& chest : _chests)
    for (ItemPtr item : chest->Items()) items.push_back(std::move(item));
  return items;
}

// Counts places, not stacks: two halves give twice Chest::SLOTS, however empty they are.
int ChestItemPanel::GetCapacity() const { return int(_chests.size()) * Chest::SLOTS; }

void ChestPanel::OnCreate() {
  Engine::ObjectRef backpack, content;
  Bind("BackpackItems", backpack);
  Bind("Items", content);
  _backpackViewer = backpack->Add<SurvivalItemsPanel>();
  _chestViewer = content->Add<ChestItemPanel>();
}

void ChestPanel::Open(PanelParams options) {
  const auto record = As<ChestPanelOptions>(options);
  const std::shared_ptr<Chest> chest = record ? record->Chest.lock() : nullptr;
  if (!chest || !record->Player) throw SubjectGone("There is no chest to open");
  const auto inCart = As<CartChestPanelOptions>(options);
  ItemsScreen::Open(std::move(options));
  _player = record->Player;
  _chests.clear();
  // A cart that can no longer be found leaves this null, and the chest is then treated like a
  // block.
  Entity* cart = inCart ? FindEntity(inCart->Cart) : nullptr;
  if (cart) {
    _chests.push_back(chest);
    // A cart can move, so the distance is kept to the entity and not to a fixed place.
    KeepNear(*_player, *cart);
  } else {
    // The manager gives a plain pointer, and shared_from_this turns it into shared ownership, so a
    // half stays alive while it is on the screen. Places without a chest are skipped.
    for (const Vector3i place : chest->ChainLinks())
      if (Chest* half = _container.TileEntityManager()->GetChest(chest->Dimension(), place))
        _chests.push_back(std::static_pointer_cast<Chest>(half->shared_from_this()));
    // If no link leads to a chest, the one from the options is still shown.
    if (_chests.empty()) _chests.push_back(chest);
    KeepNear(*_player, chest->WorldPos());
  }
  cart ? ShowTitle({}, UIElement::CartChestHeader) : ShowTitle(chest->TileName, UIElement::ChestHeader);
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayChestOpen(ToV3(chest->WorldPos()));

  _backpackViewer->Open(*_player->Backpack(), TapOrHold([this](const BaseItemViewer& viewer, float share) {
    OnBackpackItemClicked(viewer, share);
  }));
  _chestViewer->Open(
      _chests, TapOrHold([this](const BaseItemViewer& viewer, float share) { OnChestItemClicked(viewer, share); }));
  // Each half has its own events and its own lock, so a double chest needs all of this twice.
  for (const auto& each : _chests) {
    CloseWith(*each, UIElement::ChestHeader);
    _changes.Add<&ChestPanel::OnUpdateItem>(each->ItemAdded, this);
    _changes.Add<&ChestPanel::OnUpdateItem>(each->ItemRemoved, this);
    each->Lock(*_player);
  }
}

void ChestPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // The subscriptions end first, so that no chest event reaches the viewers while they close.
  _changes.Clear();
  for (const auto& chest : _chests) chest->UnLock();
  // The sound needs the place of the first chest, so it comes before _chests is cleared.
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && !_chests.empty())
    sounds->PlayChestClose(ToV3(_chests.front()->WorldPos()));
  _chests.clear();
  _backpackViewer->Close();
  _chestViewer->Close();
  ItemsScreen::Close(bySystemButton);
}

void ChestPanel::UpdateViewers() {
  _backpackViewer->UpdateViewers();
  _chestViewer->UpdateViewers();
}

int ChestPanel::GetChestIndex(const Item& item) const {
  // A slot number is not enough, as both halves can have a stack in slot 3, so the address of the
  // item decides. A stack that was moved or replaced since it was drawn is found in neither chest
  // and gives -1.
  const auto holdsIt = [&](const auto& chest) { return chest->GetByIndex(item.BackpackId()).get() == &item; };
  const auto chest = std::ranges::find_if(_chests, holdsIt);
  return chest == _chests.end() ? -1 : int(chest - _chests.begin());
}

void ChestPanel::OnBackpackItemClicked(const BaseItemViewer& viewer, float share) {
  if (!viewer.Item() || IsGone()) return;
  // Noted before the moves, which may change what the cell shows.
  const int slot = viewer.Item()->BackpackId();
  int left = CountOf(*viewer.Item(), share);
  // The chests are filled in turn, each with what is left over: if the first takes 25 of 40
  // pieces, the second is asked for 15. The loop runs over a copy, so it holds even if a move sets
  // off a close that clears _chests.
  for (const auto& chest : ChestItemPanel::Chests(_chests)) left -= MoveItems(*_player->Backpack(), slot, *chest, left);
  UpdateViewers();
}

void ChestPanel::OnChestItemClicked(const BaseItemViewer& viewer, float share) {
  const BaseItemViewer::Shown item = viewer.Item();
  if (!item || IsGone()) return;
  const int index = GetChestIndex(*item);
  if (index < 0) return;
  // This reference keeps the chest alive through the move, even if _chests is cleared meanwhile.
  const std::shared_ptr<Chest> source = _chests[size_t(index)];
  MoveItems(*source, item->BackpackId(), *_player->Backpack(), CountOf(*item, share));
  UpdateViewers();
}

// --- Droppers, dispensers and hoppers

void DropperPanel::OnCreate() {
  Engine::ObjectRef backpack, content;
  Bind("BackpackItems", backpack);
  Bind("Items", content);
  _backpackViewer = backpack->Add<SurvivalItemsPanel>();
  _dropperViewer = content->Add<SurvivalItemsPanel>();
}

// DispenserPanel and HopperPanel use this unchanged; the block itself supplies the fitting header
// through DefaultUIElement.
void DropperPanel::Open(PanelParams options) {
  const auto record = As<DropperPanelOptions>(options);
  const std::shared_ptr<Dropper> dropper = record ? record->Dropper.lock() : nullptr;
  if (!dropper || !record->Player) throw SubjectGone("There is nothing to open");
  ItemsScreen::Open(std::move(options));
  _player = record->Player;
  _dropper = dropper;
  // For a hopper in a cart the distance follows the entity. If none is found, the place of the
  // block counts.
  if (Entity* cart = FindEntity(record->CartHopper))
    KeepNear(*_player, *cart);
  else
    KeepNear(*_player, dropper->WorldPos());
  CloseWith(*dropper, dropper->DefaultUIElement());
  ShowTitle(dropper->TileName, dropper->DefaultUIElement());
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayButtonClick();
  _backpackViewer->Open(*_player->Backpack(),
                        TapOrHold([this](const BaseItemViewer& viewer, float share) { Move(viewer, true, share); }));
  _dropperViewer->Open(*dropper,
                       TapOrHold([this](const BaseItemViewer& viewer, float share) { Move(viewer, false, share); }));
  _changes.Add<&DropperPanel::OnItemRemoved>(dropper->ItemRemoved, this);
}

void DropperPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  _changes.Clear();
  _backpackViewer->Close();
  _dropperViewer->Close();
  if (_dropper) _dropper->UnLock();
  _dropper = nullptr;
  ItemsScreen::Close(bySystemButton);
}

void DropperPanel::Move(const BaseItemViewer& viewer, bool intoDropper, float share) {
  const BaseItemViewer::Shown item = viewer.Item();
  if (!item || IsGone()) return;
  KitloCore::ItemsHolder<Item>& backpack = *_player->Backpack();
  if (intoDropper)
    MoveItems(backpack, item->BackpackId(), *_dropper, CountOf(*item, share));
  else
    MoveItems(*_dropper, item->BackpackId(), backpack, CountOf(*item, share));
  // A move changes both holders, whichever way it goes, so both viewers are drawn again.
  _backpackViewer->UpdateViewers();
  _dropperViewer->UpdateViewers();
}

}  // namespace Qel::Quarvo
