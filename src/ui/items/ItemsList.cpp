/*
 * Keeps a list of items and writes it into the cells of a grid. Open picks the cell template and
 * empties the list, so SetItems has to follow. The grid's CellFilled event and SetItems itself
 * both end in Fill, which reads the entry at the cell's index, and a recycled cell has its viewer
 * disposed.
 */
#include "ui/items/ItemsList.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/RecyclingGrid.h"

namespace Qel::Quarvo {

void ItemsList::OnCreate() {
  _grid = Object().Find<Engine::RecyclingGrid>();
  if (!_grid) _grid = Object().Add<Engine::RecyclingGrid>();
  _cells.push_back(_grid->CellFilled.Subscribe([this](Engine::ObjectRef cell, int index) { Fill(cell, index); }));
  _cells.push_back(_grid->CellRecycled.Subscribe([](Engine::ObjectRef cell) {
    if (const auto viewer = cell->Find<BaseItemViewer>()) viewer->Dispose();
  }));
}

void ItemsList::Open(const std::string& cellTemplate, BaseItemViewer::Params params) {
  _params = std::move(params);
  _items.clear();
  _grid->Init(Engine::Resources::Load<Engine::Template>("WorldObjects/Game/" + cellTemplate));
}

void ItemsList::Close() {
  _items.clear();
  _params = nullptr;
  if (_grid) _grid->ClearCells();
}

void ItemsList::SetItems(std::vector<Shown> items) {
  // Stored before SetCount, so a cell that the grid fills meanwhile already reads the new list.
  // Going from 5 items to 8, the loop below refills cells 0 to 4.
  _items = std::move(items);
  const int before = _grid->Count(), count = int(_items.size());
  if (before != count) _grid->SetCount(count);
  for (int index = 0; index < std::min(before, count); ++index)
    if (const Engine::ObjectRef cell = _grid->CellAt(index)) Fill(cell, index);
}

void ItemsList::ToTop() { _grid->RefillFromStart(); }

void ItemsList::Fill(const Engine::ObjectRef& cell, int index) {
  if (index >= int(_items.size())) return;
  auto viewer = cell->Find<BaseItemViewer>();
  if (!viewer) viewer = cell->Add<BaseItemViewer>();
  viewer->Initialize(_items[size_t(index)], _params);
  if (Filled) Filled(*viewer, index);
}

int ItemsList::IndexOf(const BaseItemViewer& cell) const { return _grid->IndexOf(Engine::ObjectRef(&cell.Object())); }

}  // namespace Qel::Quarvo
