// The page of the inventory with all furniture of the world. A tap gives a full stack; who holds a cell sees its model
// in the editor. What was just made lies in the hand. Main thread.
#pragma once

#include "ui/furniture/FurnitureItemsPanel.h"
#include "ui/inventory/InventoryInnerPanel.h"

namespace Qel::Quarvo {

class FurnitureBackpackPanel final : public InventoryInnerPanel {
 public:
  FurnitureBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container);

  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play
  const FurnitureItemsPanel& Items() const { return *_itemsPanel; }

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void OnFurnitureViewerClicked(const Item& item);
  void OnFurnitureViewerHold(const Item& item);
  void TakeNewlyCreated(const ItemPtr& item);

  IServiceLocator& _container;
  Engine::Ref<FurnitureItemsPanel> _itemsPanel;
  const InventoryPanelOptions* _left = nullptr;  // with which it was open when a piece was looked at
};

}  // namespace Qel::Quarvo
