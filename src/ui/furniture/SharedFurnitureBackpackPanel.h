// The page of the inventory on which the player chooses some of his furniture: to pack it, or to delete it when there
// is no room for more. Main thread.
#pragma once

#include <memory>

#include "ui/furniture/FurniturePacks.h"
#include "ui/furniture/SharedFurnitureItemsPanel.h"
#include "ui/inventory/InventoryInnerPanel.h"

namespace Qel::Quarvo {

class SharedFurnitureBackpackPanel final : public InventoryInnerPanel {
 public:
  SharedFurnitureBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container);

  // What the furniture is chosen for; set it before the page opens. The chosen ids are kept there.
  std::shared_ptr<InventoryPanelOptions::FurnitureOptions> Request;
  UIElement Header() const;

  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play

 private:
  void OnOpen() override;
  void OnClose() override { _itemsPanel->Close(); }
  void ShowCount(int count);
  void OnCreateFurnitureBundle();
  void OnDeleteSelected();

  IServiceLocator& _container;
  FurniturePacks _packs;
  Engine::Ref<SharedFurnitureItemsPanel> _itemsPanel;
  std::vector<Engine::Subscription> _subscriptions;
};

}  // namespace Qel::Quarvo
