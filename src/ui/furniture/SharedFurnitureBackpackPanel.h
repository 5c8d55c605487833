// The page of the inventory on which the player chooses some of his furniture: to pack it, or to delete it when there
// is no room for more. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "ui/furniture/FurniturePacks.h"
#include "ui/furniture/SharedFurnitureItemsPanel.h"
#include "ui/inventory/InventoryInnerPanel.h"

namespace Qel::Quarvo {

class Panel;

// What the furniture is chosen for, and what of the inventory makes room meanwhile.
struct SharedFurnitureBackpackPanelOptions {
  bool ForCreatingBundle = false, ForDeleteingFurnitureItems = false;  // one of the two is true
  int MinimumToDelete = 0;
  std::function<void()> ActionAfterDeletion;
  std::vector<Engine::ObjectRef> CanvasToHideOnOpen;
  Panel* HotbarPanel = nullptr;
};

class SharedFurnitureBackpackPanel final : public InventoryInnerPanel {
 public:
  SharedFurnitureBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container);

  // The chosen ids are kept in the options of the inventory.
  void Open(const std::shared_ptr<InventoryPanelOptions>& inventory, SharedFurnitureBackpackPanelOptions options);
  UIElement Header() const;

  Engine::Event<const ItemPtr&> FurnitureReplacementRequested;  // leads to the furniture page

  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play

 private:
  void OnOpen() override;
  void OnClose() override;
  void ShowCount(int count);
  void OnCreateFurnitureBundleButtonClick();
  void OnDeleteSelectedButtonClick();

  IServiceLocator& _container;
  SharedFurnitureBackpackPanelOptions _options;
  std::shared_ptr<InventoryPanelOptions::FurnitureOptions> _furnitueOptions;
  FurniturePacks _packs;
  Engine::Ref<SharedFurnitureItemsPanel> _itemsPanel;
  std::vector<Engine::Subscription> _subscriptions;
};

}  // namespace Qel::Quarvo
