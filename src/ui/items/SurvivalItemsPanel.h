// The grid of a container that follows it while it is open: the player's backpack, a dropper. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "ui/items/ItemsPanel.h"

namespace Qel::Quarvo {

class SurvivalItemsPanel final : public BaseSurvivalItemsPanel {
 public:
  void Open(KitloCore::ItemsHolder<Item>& items, BaseItemViewer::Params params, Filter filter = {}) {
    _changes.Clear();
    BaseSurvivalItemsPanel::Open(items, std::move(params), std::move(filter));
    _changes.Add<&SurvivalItemsPanel::OnChanged>(items.ItemAdded, this);
    _changes.Add<&SurvivalItemsPanel::OnChanged>(items.ItemRemoved, this);
  }
  void Close() {
    _changes.Clear();
    BaseSurvivalItemsPanel::Close();
  }

 private:
  void OnChanged(const ItemPtr&, int, bool) { UpdateViewers(); }

  Core::Subscriptions _changes;
};

}  // namespace Qel::Quarvo
