// A grid with one cell for each slot of a container, or for those that a filter lets through. It refills the same cells
// and keeps its place. On the object of a RecyclingGrid. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "engine/scene/SceneObject.h"
#include "kitlo/ItemsHolder.h"
#include "ui/items/BaseItemViewer.h"

namespace Qel::Engine {
class RecyclingGrid;
}

namespace Qel::Quarvo {

class BaseSurvivalItemsPanel : public Engine::Component {
 public:
  using Filter = std::function<bool(const Item&)>;

  // Without params a tap only tells what an item is.
  void Open(KitloCore::ItemsHolder<Item>& items, BaseItemViewer::Params params, Filter filter = {});
  void Close();
  // After every change of the container. A new filter replaces the one before. What passes is packed into the first
  // cells; those that are left over are empty, and can be tapped too.
  void UpdateViewers();
  void UpdateViewers(Filter filter);

  BaseItemViewer* At(int index) const;           // null: that cell is not in view
  int SlotOf(const BaseItemViewer& cell) const;  // of the container; -1: an empty cell behind a filter
  // For scripted play.
  bool IsItemExists(ItemId itemId, int decorId) const;
  bool SelectItem(ItemId itemId, int decorId);  // taps it

 protected:
  void OnCreate() override;
  void OnDestroy() override { Close(); }

 private:
  void Fill(const Engine::ObjectRef& cell, int index);
  int Find(ItemId itemId, int decorId) const;  // its cell, -1: none

  KitloCore::ItemsHolder<Item>* _items = nullptr;
  BaseItemViewer::Params _params;
  Filter _filter;
  std::vector<int> _slots;  // that are shown
  Engine::Ref<Engine::RecyclingGrid> _grid;
  std::vector<Engine::Subscription> _cells;
};

}  // namespace Qel::Quarvo
