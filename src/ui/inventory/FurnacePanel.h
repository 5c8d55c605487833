// The furnace: what it smelts, what burns below it, and what has become of it. One of the three slots is the current
// one. The backpack beside them lists what that takes, and a tap or a hold puts it there; a second tap on a slot
// empties it. Main thread.
#pragma once

#include <memory>

#include "ui/items/ItemsScreen.h"
#include "ui/items/SurvivalItemsPanel.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

class Furnace;

class FurnacePanel final : public ItemsScreen {
 public:
  static constexpr PanelType TYPE = PanelType::FurnacePanel;
  using ItemsScreen::ItemsScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // FurnacePanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  using Slot = Engine::Ref<SelectableItemViewer>;
  void Follow();  // listens to the furnace
  void ShowSlots();
  void Show(const Slot& slot, const ItemPtr& item, ItemId example);
  void ShowFire();  // whether it burns, or is about to

  void OnSlotClicked(const Slot& slot);
  void TakeBack(const Slot& slot);
  void FilterBackpack();
  void AddItem(const BaseItemViewer& viewer, float share);  // below 0: a tap
  bool IsSameProduct(const Item& source) const;             // or there is none yet

  Engine::Ref<SurvivalItemsPanel> _backpackViewer;
  Slot _ingredient, _fuel, _result, _current;
  Engine::Ref<ProgressBar> _burning, _cooking;
  IClientPlayerController* _player = nullptr;
  std::shared_ptr<Furnace> _furnace;
};

}  // namespace Qel::Quarvo
