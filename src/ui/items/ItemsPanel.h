// Grids of cells on the object of a RecyclingGrid, which refill the same cells and keep their place. CreativeItemsPanel
// shows the catalogue, BaseSurvivalItemsPanel what lies in containers. Main thread.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "engine/ui/RecyclingGrid.h"
#include "items/CreativeBackpack.h"
#include "kitlo/ItemsHolder.h"
#include "ui/items/BaseItemViewer.h"

namespace Qel::Quarvo {

class BaseItemsPanel : public Engine::Component {
 public:
  using Shown = BaseItemViewer::Shown;

  virtual void Close();
  void ToTop();

  const std::vector<Shown>& Items() const { return _items; }
  BaseItemViewer* At(int index) const;            // null: that cell is not in view
  int IndexOf(const BaseItemViewer& cell) const;  // -1: it is none of these

  // For scripted play.
  bool IsItemExists(ItemId itemId, int decorId) const { return Find(itemId, decorId) >= 0; }
  bool IsItemSelected(ItemId itemId, int decorId) const;  // it was tapped last
  bool SelectItem(ItemId itemId, int decorId);            // taps it

 protected:
  void OnCreate() override;
  void OnDestroy() override { Close(); }

  using CellPool = Engine::RecyclingGrid::CellPool;
  void Open(CellPool kind, BaseItemViewer::Params params);
  void SetItems(std::vector<Shown> items);  // null: an empty cell
  void Initialize(int index, Shown item);   // one cell
  void Refresh() { Refresh(int(_items.size())); }
  const Engine::Ref<Engine::RecyclingGrid>& Grid() const { return _grid; }
  const BaseItemViewer::Params& Interaction() const { return _params; }

  // Overridden by panels with several kinds of cell, or with cells that show more than an item.
  virtual CellPool KindOf(int /*index*/) const { return _kind; }
  virtual void Fill(BaseItemViewer& cell, int index) { cell.Initialize(Items()[size_t(index)], _params); }

 private:
  void FillCell(const Engine::ObjectRef& cell, int index);
  void Refresh(int end);                       // the cells before that one
  int Find(ItemId itemId, int decorId) const;  // -1: none

  std::vector<Shown> _items;
  Shown _selected;
  CellPool _kind = nullptr;
  BaseItemViewer::Params _params;
  Engine::Ref<Engine::RecyclingGrid> _grid;
  std::vector<Engine::Subscription> _cells;
};

struct ListPlace {  // where the player was in a list that is opened again
  std::vector<const CreativeBackpack::Group*> Unfolded;
  float Offset = 0;  // units that it was scrolled
};

// The items of the catalogue. Related items are one cell until it is tapped, which puts them behind it.
class CreativeItemsPanel : public BaseItemsPanel {
 public:
  using Groups = std::vector<CreativeBackpack::Group>;

  // The groups must last until Close. Their cells unfold with a tap; `groupParams` tells what a hold does.
  void Open(const Groups& groups, BaseItemViewer::Params params, BaseItemViewer::Params groupParams = {},
            ListPlace place = {});
  void Open(const std::vector<const Quarvo::Item*>& items, BaseItemViewer::Params params);
  void Show(const std::vector<const Quarvo::Item*>& items);  // other items, from the top, in the same cells
  void UnfoldAll();
  Engine::Event<> Unfolded;  // by a tap on a group

 protected:
  void Fill(BaseItemViewer& cell, int index) override;
  bool IsUnfolded(const CreativeBackpack::Group& group) const { return std::ranges::count(_unfolded, &group) > 0; }

 private:
  struct Entry {
    const CreativeBackpack::Group* Group;  // null: the item stands alone
    bool IsContainer;
  };
  CellPool KindOf(int index) const override;
  void ShowEntries();

  const Groups* _groups = nullptr;
  BaseItemViewer::Params _groupParams;
  std::vector<const CreativeBackpack::Group*> _unfolded;
  std::vector<Entry> _entries;
};

// The items of containers, a cell for each slot. Items that pass the filter are packed into the first cells; cells that
// are left over are empty, and can be tapped too.
class BaseSurvivalItemsPanel : public BaseItemsPanel {
 public:
  using Filter = std::function<bool(const Quarvo::Item&)>;

  void Close() override;
  void UpdateViewers(Filter filter = {});  // a given filter replaces the last one

 protected:
  void Open(BaseItemViewer::Params params, Filter filter);  // without params a tap only tells what an item is
  bool Passes(const Quarvo::Item& item) const { return !_filter || _filter(item); }

  virtual std::vector<ItemPtr> GetItems() const = 0;
  virtual int GetCapacity() const = 0;  // 0: it is closed

 private:
  Filter _filter;
};

// The slots of one container, which it follows while it is open: the player's backpack, a dropper.
class SurvivalItemsPanel final : public BaseSurvivalItemsPanel {
 public:
  // What `standsLast` finds comes after everything else.
  void Open(KitloCore::ItemsHolder<Quarvo::Item>& items, BaseItemViewer::Params params, Filter filter = {},
            Filter standsLast = {});
  void Close() override;

 private:
  std::vector<ItemPtr> GetItems() const override;
  int GetCapacity() const override { return _survivalBackpack ? _survivalBackpack->Size() : 0; }
  int CellOf(int slot) const;  // -1: it is not shown
  // These update the cell of the changed slot. The other cells stay as they are until the next update.
  void OnPlayerBackpackItemAdded(const ItemPtr& item, int, bool);
  void OnPlayerBackpackItemRemoved(const ItemPtr& item, int, bool);

  KitloCore::ItemsHolder<Quarvo::Item>* _survivalBackpack = nullptr;
  Filter _standsLast;
  Core::Subscriptions _changes;
};

}  // namespace Qel::Quarvo
