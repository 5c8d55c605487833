/*
 * Fills grid cells from a list of items, in which a null entry is an empty cell. Open comes first,
 * as it tells the grid which pool an index takes its cell from; SetItems then stores the list, and
 * both the grid's CellFilled event and Refresh reach the virtual Fill through FillCell. The
 * catalogue keeps a list of entries parallel to the items and rebuilds both when a group folds or
 * unfolds. Container panels rebuild their list in UpdateViewers, while SurvivalItemsPanel answers
 * a single change in its container by redrawing one cell.
 */
#include "ui/items/ItemsPanel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/ui/Button.h"
#include "ui/items/ItemViewers.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

// --- BaseItemsPanel

void BaseItemsPanel::OnCreate() {
  _grid = Object().Find<Engine::RecyclingGrid>();
  if (!_grid) _grid = Object().Add<Engine::RecyclingGrid>();
  _cells.push_back(_grid->CellFilled.Subscribe([this](Engine::ObjectRef cell, int index) { FillCell(cell, index); }));
  _cells.push_back(_grid->CellRecycled.Subscribe([](Engine::ObjectRef cell) {
    if (const auto viewer = cell->Find<BaseItemViewer>()) viewer->Dispose();
    cell->Pose.SetLocalScale(Engine::Vec3(1));  // it may have been growing
  }));
}

void BaseItemsPanel::Open(CellPool kind, BaseItemViewer::Params params) {
  _kind = kind;
  _params = std::move(params);
  // Emptied before Init, so FillCell ignores a cell that is filled before SetItems has run.
  _items.clear();
  _grid->Init([this](int index) { return KindOf(index); });
}

void BaseItemsPanel::Close() {
  _items.clear();
  _selected = nullptr;
  _params = nullptr;
  // The grid is null until OnCreate has run.
  if (_grid) _grid->ClearCells();
}

void BaseItemsPanel::SetItems(std::vector<Shown> items) {
  _items = std::move(items);
  const int before = _grid->Count(), count = int(_items.size());
  _grid->SetCount(count);
  Refresh(std::min(before, count));
}

void BaseItemsPanel::Refresh(int end) {
  // Cells out of view are skipped, since they read _items when the grid fills them again. With
  // cells 4 to 9 in view and an end of 7, cells 4, 5 and 6 are refilled.
  for (int index = std::max(_grid->FirstVisible(), 0); index < std::min(_grid->LastVisible() + 1, end); ++index)
    if (const Engine::ObjectRef cell = _grid->CellAt(index)) FillCell(cell, index);
}

void BaseItemsPanel::Initialize(int index, Shown item) {
  // The index must lie within Items. The entry changes even when its cell is out of view, so a
  // later fill shows the new item.
  _items[size_t(index)] = std::move(item);
  if (const Engine::ObjectRef cell = _grid->CellAt(index)) FillCell(cell, index);
}

void BaseItemsPanel::ToTop() { _grid->RefillFromStart(); }

void BaseItemsPanel::FillCell(const Engine::ObjectRef& cell, int index) {
  if (index < int(_items.size())) Fill(*cell->Find<BaseItemViewer>(), index);
}

BaseItemViewer* BaseItemsPanel::At(int index) const {
  const Engine::ObjectRef cell = _grid->CellAt(index);
  return cell ? cell->Find<BaseItemViewer>().Get() : nullptr;
}

int BaseItemsPanel::IndexOf(const BaseItemViewer& cell) const {
  return _grid->IndexOf(Engine::ObjectRef(&cell.Object()));
}

// --- Scripted play

static bool IsThat(const BaseItemViewer::Shown& item, ItemId itemId, int decorId) {
  return item && item->ItemId == itemId && item->DecorId == decorId;
}

int BaseItemsPanel::Find(ItemId itemId, int decorId) const {
  const auto found = std::ranges::find_if(_items, [&](const Shown& item) { return IsThat(item, itemId, decorId); });
  return found == _items.end() ? -1 : int(found - _items.begin());
}

bool BaseItemsPanel::IsItemSelected(ItemId itemId, int decorId) const { return IsThat(_selected, itemId, decorId); }

bool BaseItemsPanel::SelectItem(ItemId itemId, int decorId) {
  const int index = Find(itemId, decorId);
  if (index < 0) return false;
  // Scrolled first, because a cell out of view is null, and without a cell there is no button to
  // press.
  _grid->ScrollTo(index, 0);
  const Engine::ObjectRef cell = _grid->CellAt(index);
  const auto button = cell ? cell->Find<Engine::Button>() : nullptr;
  if (!button) return false;
  // Set before the press, so that whatever the press sets off can already ask IsItemSelected.
  _selected = _items[size_t(index)];
  button->Press();
  return true;
}

// --- The catalogue

void CreativeItemsPanel::Open(const Groups& groups, BaseItemViewer::Params params, BaseItemViewer::Params groupParams,
                              ListPlace place) {
  _groups = &groups;
  _groupParams = std::move(groupParams);
  _unfolded = std::move(place.Unfolded);
  // Without entries KindOf falls back to the plain pool, so groups from an earlier list play no
  // part while the grid is set up.
  _entries.clear();
  BaseItemsPanel::Open(&PooledBanner<SimpleItemViewer>::TakeCell, std::move(params));
  if (place.Offset > 0) Grid()->StandAt(place.Offset);
  ShowEntries();
}

void CreativeItemsPanel::Open(const std::vector<const Quarvo::Item*>& items, BaseItemViewer::Params params) {
  _entries.clear();
  BaseItemsPanel::Open(&PooledBanner<SimpleItemViewer>::TakeCell, std::move(params));
  Show(items);
}

void CreativeItemsPanel::Show(const std::vector<const Quarvo::Item*>& items) {
  _groups = nullptr;
  // Entries without a group send KindOf and Fill down the base path, so a flat list has plain
  // cells throughout.
  _entries.assign(items.size(), {nullptr, false});
  std::vector<Shown> shown;
  shown.reserve(items.size());
  std::ranges::transform(items, std::back_inserter(shown), BaseItemViewer::OfCatalogue);
  Grid()->SetPosition({0, 1});
  SetItems(std::move(shown));
}

// Items without a group stand together, where the first of them would.
void CreativeItemsPanel::ShowEntries() {
  std::vector<Shown> items;
  _entries.clear();
  const auto add = [&](const Quarvo::Item* item, Entry entry) {
    items.push_back(BaseItemViewer::OfCatalogue(item));
    _entries.push_back(entry);
  };
  for (const CreativeBackpack::Group& group : *_groups) {
    const bool isFolding = group.Type != ItemContainerType::None;
    // A folding group needs at least one item, as the first one stands for it in Items. An
    // unfolded group of 3 gives 4 entries, the container and then its items; folded it gives 1.
    if (isFolding) add(group.Items.front(), {&group, true});
    if (!isFolding || IsUnfolded(group))
      for (const Quarvo::Item* item : group.Items) add(item, {isFolding ? &group : nullptr, false});
  }
  SetItems(std::move(items));
}

BaseItemsPanel::CellPool CreativeItemsPanel::KindOf(int index) const {
  if (index >= int(_entries.size()) || !_entries[size_t(index)].Group) return BaseItemsPanel::KindOf(index);
  return _entries[size_t(index)].IsContainer ? &PooledBanner<CreativeItemViewerContainer>::TakeCell
                                             : &PooledBanner<FoldedCreativeItemViewer>::TakeCell;
}

void CreativeItemsPanel::Fill(BaseItemViewer& cell, int index) {
  const Entry& entry = _entries[size_t(index)];
  if (!entry.IsContainer) return BaseItemsPanel::Fill(cell, index);
  // KindOf must have chosen the container pool for this entry, or the cast throws std::bad_cast.
  auto& container = dynamic_cast<CreativeItemViewerContainer&>(cell);
  container.Initialize(entry.Group->Items, Interaction(), _groupParams);
  // What is unfolded is remembered in _unfolded and not in the cell, because cells are reused for
  // other entries.
  if (IsUnfolded(*entry.Group)) container.Unfold();
  container.Tapped = [this, group = entry.Group](bool isFolded) {
    if (isFolded)
      std::erase(_unfolded, group);
    else
      _unfolded.push_back(group);
    ShowEntries();
    if (!isFolded) Unfolded.Raise();
  };
}

// Works only while groups are open: Show sets _groups to null, and it is dereferenced here.
void CreativeItemsPanel::UnfoldAll() {
  _unfolded.clear();
  for (const CreativeBackpack::Group& group : *_groups) _unfolded.push_back(&group);
  ShowEntries();
}

// --- Containers

void BaseSurvivalItemsPanel::Open(BaseItemViewer::Params params, Filter filter) {
  _filter = std::move(filter);
  BaseItemsPanel::Open(&PooledBanner<NewSurvivalItemViewer>::TakeCell,
                       params ? std::move(params) : std::make_shared<BaseItemViewer::InteractionParams>());
  UpdateViewers();
}

void BaseSurvivalItemsPanel::Close() {
  _filter = nullptr;
  BaseItemsPanel::Close();
}

void BaseSurvivalItemsPanel::UpdateViewers(Filter filter) {
  if (filter) _filter = std::move(filter);
  // A closed panel keeps a newly given filter but draws nothing. SurvivalItemsPanel::GetItems
  // relies on this check, since its container pointer is null while closed.
  if (GetCapacity() == 0) return;
  std::vector<Shown> shown;
  shown.reserve(size_t(GetCapacity()));
  for (const ItemPtr& item : GetItems())
    if (Passes(*item)) shown.push_back(item);
  // Pads with null entries, so there is a cell for each slot: with a capacity of 27 and 5 items
  // that pass, 22 empty cells follow.
  shown.resize(size_t(GetCapacity()));
  SetItems(std::move(shown));
}

// --- The slots of one container

void SurvivalItemsPanel::Open(KitloCore::ItemsHolder<Quarvo::Item>& items, BaseItemViewer::Params params, Filter filter,
                              Filter standsLast) {
  _changes.Clear();
  _standsLast = std::move(standsLast);
  _survivalBackpack = &items;
  _changes.Add<&SurvivalItemsPanel::OnPlayerBackpackItemAdded>(items.ItemAdded, this);
  _changes.Add<&SurvivalItemsPanel::OnPlayerBackpackItemRemoved>(items.ItemRemoved, this);
  // Comes last, because it calls UpdateViewers at once, which needs the container and _standsLast
  // to be set.
  BaseSurvivalItemsPanel::Open(std::move(params), std::move(filter));
}

void SurvivalItemsPanel::Close() {
  _changes.Clear();
  _survivalBackpack = nullptr;
  BaseSurvivalItemsPanel::Close();
}

std::vector<ItemPtr> SurvivalItemsPanel::GetItems() const {
  std::vector<ItemPtr> items;
  for (ItemPtr item : _survivalBackpack->Items()) items.push_back(std::move(item));
  // Stable, so both parts keep their order: a, X, b, Y becomes a, b, X, Y if X and Y stand last.
  if (_standsLast) std::ranges::stable_partition(items, [this](const ItemPtr& item) { return !_standsLast(*item); });
  return items;
}

// Slot and cell numbers differ once items are filtered or reordered. With the items of slots 3 and
// 7 in cells 0 and 1, slot 7 gives 1.
int SurvivalItemsPanel::CellOf(int slot) const {
  const auto cell =
      std::ranges::find_if(Items(), [&](const Shown& item) { return item && item->BackpackId() == slot; });
  return cell == Items().end() ? -1 : int(cell - Items().begin());
}

void SurvivalItemsPanel::OnPlayerBackpackItemAdded(const ItemPtr& item, int, bool) {
  if (!Passes(*item)) return;
  int cell = CellOf(item->BackpackId());
  // A slot that is shown already keeps its cell; a new one takes the first empty cell. If there is
  // none, the result equals the size of Items and the check below fails.
  if (cell < 0) cell = int(std::ranges::find(Items(), nullptr) - Items().begin());
  if (cell < int(Items().size())) return Initialize(cell, item);
  Core::DebugQel::LogError("Item added but there are no free slot in survival items panel!");
}

void SurvivalItemsPanel::OnPlayerBackpackItemRemoved(const ItemPtr& item, int, bool) {
  const int cell = CellOf(item->BackpackId());
  // A stack that has only shrunk is redrawn in its cell; one with nothing left empties it.
  if (cell >= 0) return Initialize(cell, item->StackCount() < 1 ? nullptr : item);
  // An item that the filter rejects has no cell to begin with, so only a missing one that passes
  // is an error.
  if (Passes(*item))
    Core::DebugQel::LogError("Item " + ToString(item->ItemId) +
                             " is removed, but there are no such corresponded item viewer in survival panel.");
}

}  // namespace Qel::Quarvo
