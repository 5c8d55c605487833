/*
 * Lists the furniture in the inventory and moves what is picked into the player's hand. A short
 * press takes the piece, a long one opens its model in another screen, and OnOpen() recognises the
 * return from there by the options it was opened with. Freshly made furniture goes through
 * TakeNewlyCreated(), which finds room in the backpack and hotbar.
 */
#include "ui/furniture/FurnitureBackpackPanel.h"

#include <limits>
#include <utility>

#include "content/catalogues/FurnitureBundleManager.h"
#include "entities/drops/ItemHelper.h"
#include "items/Hotbar.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

constexpr int ALL = std::numeric_limits<int>::max();

FurnitureBackpackPanel::FurnitureBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container)
    : InventoryInnerPanel(root), _container(container) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<FurnitureItemsPanel>(container);
}

void FurnitureBackpackPanel::OnOpen() {
  if (RulesOf(_container).MayMakeFurniture)
    TryToSave([this] { _container.FurnitureBundleManager()->FurnishNewWorld(); });
  // A press of 0.4 counts as a click, one of 1 or more as a hold. The last argument is true only
  // on return with the same options; the exchange clears _left, so it works once.
  _itemsPanel->Open(std::make_shared<BaseItemViewer::InteractionParams>(
                        [this](BaseItemViewer& cell) { OnFurnitureViewerClicked(*cell.Item()); },
                        [this](BaseItemViewer& cell, float held) {
                          held < 1 ? OnFurnitureViewerClicked(*cell.Item()) : OnFurnitureViewerHold(*cell.Item());
                        }),
                    std::exchange(_left, nullptr) == Options);
  const auto& made = Options->Furniture.NewlyCreatedFurniture;
  if (!made.empty()) TakeNewlyCreated(made.front());
}

// All equal pieces are removed first, so repeated clicks do not pile up stacks.
void FurnitureBackpackPanel::OnFurnitureViewerClicked(const Item& item) {
  const ItemPtr taken = item.Clone();
  Player->Backpack()->RemoveAny(taken, ALL, true);
  Player->SelectItemInCreativeBackpack(taken);
}

void FurnitureBackpackPanel::OnFurnitureViewerHold(const Item& item) {
  if (!RulesOf(_container).MayMakeFurniture) return;
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SkipShowingNextInterstitial();
  FurniturePanelOptions options;
  options.Player = Player;
  options.Item = item.Clone();
  // Only compared as an address in OnOpen().
  _left = Options;
  UIManager::Instance().Show(PanelType::FurniturePanel, std::move(options));
}

// Puts new furniture into the player's hand. A full backpack loses its last stack, which lands in front of the player.
void FurnitureBackpackPanel::TakeNewlyCreated(const ItemPtr& item) {
  KitloCore::ItemsHolder<Item>& backpack = *Player->Backpack();
  Hotbar& hotbar = *Player->Hotbar();
  backpack.RemoveAny(item, ALL, true);
  // Asked after the removal, which may itself have freed a slot.
  if (backpack.FreeSlots() == 0) {
    const int last = backpack.Size() - 1;
    const ItemPtr thrown = backpack.GetByIndex(last)->Clone();
    backpack.RemoveByIndex(last, ALL, true);
    Helper::ThrowItem(*Player, *thrown, _container, thrown->StackCount());
  }
  backpack.Add(item, item->MaxStackCount(), true);
  const int index = backpack.GetFirstIndexWithSameItem([&](const Item& other) { return other.IsSameItem(*item); });
  int slot = hotbar.GetSlotById(index);
  if (slot < 0) {
    // With 5 slots, all taken, the choice is slot 4, or 3 if the hammer lies in 4, so the hammer
    // keeps its place.
    slot = hotbar.GetEmptySlot();
    if (slot < 0) slot = hotbar.Size() - 1;
    if (const ItemPtr& there = hotbar.GetItemInSlot(slot); there && there->ItemId == ItemId::Hammer) --slot;
    hotbar.SetInSlot(backpack.GetByIndex(index), slot);
  }
  hotbar.Select(slot);
  _itemsPanel->MarkNewlyCreatedFurniture(*item);
}

}  // namespace Qel::Quarvo
