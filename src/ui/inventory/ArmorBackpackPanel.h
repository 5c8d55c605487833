// The page on which the player dresses: his armour in the backpack, what he wears, and how he looks in it. Main thread.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/anim/Tween.h"
#include "engine/ui/Control.h"
#include "kitlo/enums/ItemTypes.h"
#include "ui/inventory/InventoryInnerPanel.h"
#include "ui/items/ItemsPanel.h"
#include "ui/rewards/ArmorPreviewProvider.h"

namespace Qel::Quarvo {

class ArmorSlot final : public BaseItemViewer {
 public:
  ArmorSlot(KitloCore::ArmorType type, ItemId example) : _example(example), _type(type) {}
  KitloCore::ArmorType Type() const { return _type; }
  void Show(const ItemPtr& worn, Params takesOff);  // null: a faint example of what it takes
  bool CanShowDurability() const override { return true; }

 private:
  ItemId _example;
  KitloCore::ArmorType _type;
};

// What the player wears. A tap on a piece asks for it to be taken off.
class ArmorSlotsPanel final : public InventoryInnerPanel {
 public:
  ArmorSlotsPanel(const Engine::ObjectRef& root, MultiplayerType world);

  Engine::Event<const Item&> ArmoreTakeOffRequest;

 private:
  void OnOpen() override;
  void OnClose() override;
  void UpdateSlots();
  void OnArmorEquipped(const ItemPtr&, const ItemPtr&, bool, bool) { UpdateSlots(); }

  std::vector<Engine::Ref<ArmorSlot>> _slots;
  Core::Subscriptions _changes;
};

// The player in his armour, whom a finger turns.
class NewArmorPlayerPreview {
 public:
  NewArmorPlayerPreview(const Engine::ObjectRef& root, IServiceLocator& container);

  const Engine::Ref<ArmorPreviewProvider>& Provider() const { return _provider; }
  void Turn(float degrees);

 private:
  void ShowHint(float alpha);  // the hint that the model can be turned

  Engine::Ref<ArmorPreviewProvider> _provider;
  Engine::ObjectRef _rotateIcon;
  Engine::Tween _fading;
  std::vector<Engine::Subscription> _drags;
};

class ArmorBackpackPanel final : public InventoryInnerPanel {
 public:
  ArmorBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container);

  bool SelectItem(ItemId itemId, int decorId) { return _itemsPanel->SelectItem(itemId, decorId); }  // scripted play
  void Turn(float degrees) { _preview.Turn(degrees); }                                              // the model

 private:
  void OnOpen() override;
  void OnClose() override;
  void OnArmorItemViewerClicked(const BaseItemViewer& viewer);
  void OnArmorTakeOffRequest(const Item& item);
  void UpdateViews();  // after a change

  Engine::Ref<SurvivalItemsPanel> _itemsPanel;
  ArmorSlotsPanel _slotsPanel;
  NewArmorPlayerPreview _preview;
  Engine::Subscription _requests;
};

}  // namespace Qel::Quarvo
