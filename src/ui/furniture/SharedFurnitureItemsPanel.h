// All furniture of the world as cells of which several are chosen. Main thread.
#pragma once

#include <set>
#include <vector>

#include "engine/base/Event.h"
#include "ui/items/ItemsPanel.h"

namespace Qel::Quarvo {

class SharedFurnitureItemsPanel final : public BaseItemsPanel {
 public:
  void OpenLocalForSelecting(std::vector<ItemPtr> items, const std::vector<uint8_t>& selectedIds);
  void Close() override;
  void SelectAll(bool on);  // only the first eight cells

  std::vector<ItemPtr> Selected() const;  // in the order of the cells
  Engine::Event<int> SelectedCountChanged;

 protected:
  void OnCreate() override;
  void Fill(BaseItemViewer& cell, int index) override;

 private:
  void OnSelected(const Quarvo::Item& item, bool isSelected);

  std::vector<ItemPtr> _furniture;
  std::set<int> _selectedIds;  // also of cells that are out of view
};

}  // namespace Qel::Quarvo
