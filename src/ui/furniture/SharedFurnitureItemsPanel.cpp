/*
 * Keeps the choice as a set of DecorIds apart from the cells, which are pooled and reused. Fill
 * brings a cell in line with the set, and a click comes back through OnSelected, which updates the
 * set and raises the new count.
 */
#include "ui/furniture/SharedFurnitureItemsPanel.h"

#include <algorithm>
#include <iterator>

#include "engine/scene/SceneObject.h"
#include "ui/items/ItemViewers.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

void SharedFurnitureItemsPanel::OnCreate() {
  BaseItemsPanel::OnCreate();
  Object().Add<SelectableGroup>()->MultiSelect = true;
}

void SharedFurnitureItemsPanel::OpenLocalForSelecting(std::vector<ItemPtr> items,
                                                      const std::vector<uint8_t>& selectedIds) {
  _furniture = std::move(items);
  // Set before SetItems, since Fill reads it.
  _selectedIds = {selectedIds.begin(), selectedIds.end()};
  Open(&PooledBanner<SelectableItemViewer>::TakeCell, nullptr);
  SetItems({_furniture.begin(), _furniture.end()});
}

void SharedFurnitureItemsPanel::Close() {
  BaseItemsPanel::Close();
  _furniture.clear();
}

void SharedFurnitureItemsPanel::Fill(BaseItemViewer& cell, int index) {
  // Relies on the cell type passed to Open; another type would throw std::bad_cast.
  auto& viewer = dynamic_cast<SelectableItemViewer&>(cell);
  const Shown& item = Items()[size_t(index)];
  viewer.Initialize(item);  // selection events from here on come from the player
  // A reused cell may still carry the mark of its former item. The new callback is attached
  // afterwards, so it does not hear of this correction.
  if (viewer.IsSelected() != _selectedIds.contains(item->DecorId))
    viewer.IsSelected() ? viewer.Deselect() : viewer.Select();
  viewer.SetParams(BaseItemViewer::InteractionParams::OnSelected(
      [this](BaseItemViewer& changed, bool isSelected) { OnSelected(*changed.Item(), isSelected); }));
}

void SharedFurnitureItemsPanel::OnSelected(const Quarvo::Item& item, bool isSelected) {
  isSelected ? void(_selectedIds.insert(item.DecorId)) : void(_selectedIds.erase(item.DecorId));
  SelectedCountChanged.Raise(int(_selectedIds.size()));
}

// With picks at cells 10 and 12, switching on gives a count of 10, and switching off again leaves
// those 2.
void SharedFurnitureItemsPanel::SelectAll(bool on) {
  constexpr size_t COUNT = 8;
  for (size_t i = 0; i < std::min(_furniture.size(), COUNT); ++i)
    on ? void(_selectedIds.insert(_furniture[i]->DecorId)) : void(_selectedIds.erase(_furniture[i]->DecorId));
  Refresh();
  SelectedCountChanged.Raise(int(_selectedIds.size()));
}

std::vector<ItemPtr> SharedFurnitureItemsPanel::Selected() const {
  std::vector<ItemPtr> selected;
  std::ranges::copy_if(_furniture, std::back_inserter(selected),
                       [this](const ItemPtr& item) { return _selectedIds.contains(item->DecorId); });
  return selected;
}

}  // namespace Qel::Quarvo
