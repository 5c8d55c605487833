// A grid with one cell for each slot of a container, or for those that a filter lets through. It refills the same cells
// and keeps its place. Main thread.
#pragma once

#include "engine/scene/Component.h"
#include "kitlo/ItemsHolder.h"
#include "ui/items/BaseItemViewer.h"

namespace Qel::Engine {
class RecyclingGrid;
}

namespace Qel::Quarvo {

class BaseSurvivalItemsPanel : public Engine::Component {
 public:
  using Filter = std::function<bool(const Item&)>;

  void Open(KitloCore::ItemsHolder<Item>& items, BaseItemViewer::Params params, Filter filter = {});
  void Close();
  // After every change of the container. A new filter replaces the one before.
  void UpdateViewers();
  void UpdateViewers(Filter filter);

  BaseItemViewer* At(int index) const;  // null: that cell is not in view
  // For scripted play.
  bool IsItemExists(ItemId itemId, int decorId) const;
  bool SelectItem(ItemId itemId, int decorId);  // taps it

 private:
  KitloCore::ItemsHolder<Item>* _items = nullptr;
  BaseItemViewer::Params _params;
  Filter _filter;
  std::vector<int> _slots;  // that are shown
  Engine::Ref<Engine::RecyclingGrid> _grid;
};

}  // namespace Qel::Quarvo
