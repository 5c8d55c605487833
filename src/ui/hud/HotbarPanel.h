// The quick slots at the lower edge of the HUD, and the way to the backpack. The cells follow the player's hotbar also
// while another screen covers them. Main thread.
#pragma once

#include <vector>

#include "core/signals/Subscriptions.h"
#include "items/Hotbar.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/items/BaseItemViewer.h"
#include "ui/widgets/FlyingSprites.h"

namespace Qel::Quarvo {

class IServiceLocator;

class HotbarItemViewer final : public SelectableItemViewer {
 public:
  void SetActiveCount(bool value);  // whether the stack's count is shown
  void UpdateCount() { SetActiveCount(true); }
  void CheckHolding() { ResetHolding(); }
  void SetActiveDurability(bool value) { _showsDurability = value; }
  bool CanShowCount() const override { return _showsCount; }
  bool CanShowDurability() const override { return _showsDurability; }

 protected:
  void OnCreate() override;

 private:
  bool _showsCount = true, _showsDurability = true;
};

class HotbarPanel final : public Panel, public IPlayTestHotbarPanel {
 public:
  static constexpr PanelType TYPE = PanelType::HotbarPanel;
  explicit HotbarPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }

  void Open(PanelParams options) override;  // PlayerHUDPanelOptions
  void Close(bool bySystemButton) override;
  void AdjustForScreen() override;

  // For scripted play.
  bool IsSlotActive(int index) const override;
  void SelectSlot(int index) override;
  void ClickInventory() override;

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  bool ShouldShowCount() const;
  void Follow(Hotbar* hotbar);
  void MakeCells();
  void ShareRoom();  // sets the cells' width, which is larger on touch screens
  HotbarItemViewer* At(int slot) const;
  void Throw(BaseItemViewer& cell, float progress);
  void ShowWayToBackpack(const Item& item);
  void SwellBackpack();  // something new has come into it

  void OnSlotInitialized(const ItemPtr& item, int slot, bool selected);
  void OnSlotCleared(int slot);
  void OnSlotSelected(const ItemPtr& item, int slot);
  void OnStackCountVisibilityChanged(bool show);

  IServiceLocator& _container;
  Hotbar* _hotbar = nullptr;
  std::vector<Engine::Ref<HotbarItemViewer>> _viewers;
  BaseItemViewer::Params _interaction;
  Engine::Subscription _finds;  // for items that come into the backpack while the hotbar is open
  FlyingSpriteController _toBackpack;
  Engine::Tween _swelling;
  bool _showCount = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
