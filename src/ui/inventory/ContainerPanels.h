// The screens of blocks that store things: the backpack on the left, what the block holds on the right. A tap moves
// one, a hold a share of the stack. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "ui/items/ItemsPanel.h"
#include "ui/items/ItemsScreen.h"

namespace Qel::Quarvo {

class Chest;
class Dropper;

// What lies in one or two chests, in the order of the chests.
class ChestItemPanel final : public BaseSurvivalItemsPanel {
 public:
  using Chests = std::vector<std::shared_ptr<Chest>>;
  void Open(Chests chests, BaseItemViewer::Params params);
  void Close() override;

 private:
  std::vector<ItemPtr> GetItems() const override;
  int GetCapacity() const override;

  Chests _chests;
};

// A chest, both halves of a double one, or that of a cart.
class ChestPanel final : public ItemsScreen {
 public:
  static constexpr PanelType TYPE = PanelType::ChestPanel;
  using ItemsScreen::ItemsScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // ChestPanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void OnBackpackItemClicked(const BaseItemViewer& viewer, float share);
  void OnChestItemClicked(const BaseItemViewer& viewer, float share);
  void OnUpdateItem(const ItemPtr&, int, bool) { _chestViewer->UpdateViewers(); }
  int GetChestIndex(const Item& item) const;  // of the chest that holds this very stack; -1: none
  void UpdateViewers();                       // of backpack and chest

  Engine::Ref<SurvivalItemsPanel> _backpackViewer;
  Engine::Ref<ChestItemPanel> _chestViewer;
  IClientPlayerController* _player = nullptr;
  ChestItemPanel::Chests _chests;  // in the order in which they are shown
  Core::Subscriptions _changes;
};

class DropperPanel : public ItemsScreen {
 public:
  static constexpr PanelType TYPE = PanelType::DropperPanel;
  using ItemsScreen::ItemsScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // DropperPanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void Move(const BaseItemViewer& viewer, bool intoDropper, float share);
  void OnItemRemoved(const ItemPtr&, int, bool) { _dropperViewer->UpdateViewers(); }

  Engine::Ref<SurvivalItemsPanel> _backpackViewer, _dropperViewer;
  IClientPlayerController* _player = nullptr;
  std::shared_ptr<Dropper> _dropper;
  Core::Subscriptions _changes;
};

class DispenserPanel final : public DropperPanel {
 public:
  static constexpr PanelType TYPE = PanelType::DispenserPanel;
  using DropperPanel::DropperPanel;
  PanelType Type() const override { return TYPE; }
};

class HopperPanel final : public DropperPanel {
 public:
  static constexpr PanelType TYPE = PanelType::HopperPanel;
  using DropperPanel::DropperPanel;
  PanelType Type() const override { return TYPE; }
};

}  // namespace Qel::Quarvo
