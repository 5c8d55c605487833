#include "ui/items/ItemsPanel.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/RecyclingGrid.h"

namespace Qel::Quarvo {

void BaseSurvivalItemsPanel::OnCreate() {
  _grid = Object().Find<Engine::RecyclingGrid>();
  if (!_grid) _grid = Object().Add<Engine::RecyclingGrid>();
  _cells.push_back(_grid->CellFilled.Subscribe([this](Engine::ObjectRef cell, int index) { Fill(cell, index); }));
  _cells.push_back(_grid->CellRecycled.Subscribe([](Engine::ObjectRef cell) {
    if (const auto viewer = cell->Find<BaseItemViewer>()) viewer->Dispose();
  }));
}

void BaseSurvivalItemsPanel::Open(KitloCore::ItemsHolder<Item>& items, BaseItemViewer::Params params, Filter filter) {
  _items = &items;
  _params = params ? std::move(params) : std::make_shared<BaseItemViewer::InteractionParams>();
  _filter = std::move(filter);
  _grid->Init(Engine::Resources::Load<Engine::Template>("WorldObjects/Game/NewSurvivalItemViewer"));
  UpdateViewers();
}

void BaseSurvivalItemsPanel::Close() {
  _items = nullptr;
  _params = nullptr;
  _filter = nullptr;
  _slots.clear();
  if (_grid) _grid->ClearCells();
}

void BaseSurvivalItemsPanel::UpdateViewers(Filter filter) {
  if (filter) _filter = std::move(filter);
  UpdateViewers();
}

void BaseSurvivalItemsPanel::UpdateViewers() {
  if (!_items) return;
  _slots.clear();
  for (int slot = 0; slot < _items->Size(); ++slot) {
    const ItemPtr item = _items->GetByIndex(slot);
    if (!_filter || (item && _filter(*item))) _slots.push_back(slot);
  }
  if (_grid->Count() != _items->Size()) return _grid->SetCount(_items->Size());
  for (int index = 0; index < _items->Size(); ++index)
    if (const Engine::ObjectRef cell = _grid->CellAt(index)) Fill(cell, index);
}

void BaseSurvivalItemsPanel::Fill(const Engine::ObjectRef& cell, int index) {
  auto viewer = cell->Find<BaseItemViewer>();
  if (!viewer) viewer = cell->Add<BaseItemViewer>();
  const bool isShown = index < int(_slots.size());
  viewer->Initialize(isShown ? _items->GetByIndex(_slots[size_t(index)]) : nullptr, _params);
}

BaseItemViewer* BaseSurvivalItemsPanel::At(int index) const {
  const Engine::ObjectRef cell = _grid->CellAt(index);
  return cell ? cell->Find<BaseItemViewer>().Get() : nullptr;
}

int BaseSurvivalItemsPanel::SlotOf(const BaseItemViewer& cell) const {
  const int index = _grid->IndexOf(Engine::ObjectRef(&cell.Object()));
  return index >= 0 && index < int(_slots.size()) ? _slots[size_t(index)] : -1;
}

int BaseSurvivalItemsPanel::Find(ItemId itemId, int decorId) const {
  for (int index = 0; index < int(_slots.size()); ++index) {
    const ItemPtr item = _items->GetByIndex(_slots[size_t(index)]);
    if (item && item->ItemId == itemId && item->DecorId == decorId) return index;
  }
  return -1;
}

bool BaseSurvivalItemsPanel::IsItemExists(ItemId itemId, int decorId) const { return Find(itemId, decorId) >= 0; }

bool BaseSurvivalItemsPanel::SelectItem(ItemId itemId, int decorId) {
  const int index = Find(itemId, decorId);
  if (index < 0) return false;
  _grid->ScrollTo(index, 0);
  const Engine::ObjectRef cell = _grid->CellAt(index);
  const auto button = cell ? cell->Find<Engine::Button>() : nullptr;
  if (button) button->Press();
  return button.Get() != nullptr;
}

}  // namespace Qel::Quarvo
