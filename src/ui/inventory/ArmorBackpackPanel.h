// The page on which the player dresses: his armour in the backpack, what he wears, and how he looks in it.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Control.h"
#include "ui/inventory/InventoryInnerPanel.h"
#include "ui/items/ItemsPanel.h"
#include "ui/rewards/ArmorPreviewProvider.h"

namespace Qel::Quarvo {

class ArmorBackpackPanel final : public InventoryInnerPanel {
 public:
  ArmorBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container);

  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play
  void Turn(float degrees);                                                                         // the model

 private:
  void OnOpen() override;
  void OnClose() override;
  void UpdateSlots();
  void OnArmorEquipped(const ItemPtr&, const ItemPtr&, bool, bool);
  void OnArmorItemViewerClicked(const BaseItemViewer& viewer);
  void OnArmorSlotClicked(const BaseItemViewer& viewer);
  void ShowHint(float alpha);  // that the model can be turned

  IServiceLocator& _container;
  Engine::Ref<SurvivalItemsPanel> _itemsPanel;
  Engine::Ref<ArmorPreviewProvider> _previewProvider;
  Engine::Ref<Engine::Control> _turning;
  std::vector<Engine::Subscription> _drags;
  Engine::Tween _hint;
  Core::Subscriptions _armor;
};

}  // namespace Qel::Quarvo
