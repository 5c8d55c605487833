// A grid of whatever items a screen lists: the catalogue, recipes, what lies in several containers at once. On the
// object of a RecyclingGrid. Main thread.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/SceneObject.h"
#include "ui/items/BaseItemViewer.h"

namespace Qel::Engine {
class RecyclingGrid;
}

namespace Qel::Quarvo {

class ItemsList : public Engine::Component {
 public:
  using Shown = BaseItemViewer::Shown;

  std::function<void(BaseItemViewer&, int)> Filled;  // a cell shows that entry now: for what kinds of list add to it

  void Open(const std::string& cellTemplate, BaseItemViewer::Params params);
  void SetItems(std::vector<Shown> items);  // null: an empty cell. It keeps its place
  void Close();
  void ToTop();

  int IndexOf(const BaseItemViewer& cell) const;  // -1: it is none of these
  const std::vector<Shown>& Items() const { return _items; }

 protected:
  void OnCreate() override;
  void OnDestroy() override { Close(); }

 private:
  void Fill(const Engine::ObjectRef& cell, int index);

  std::vector<Shown> _items;
  BaseItemViewer::Params _params;
  Engine::Ref<Engine::RecyclingGrid> _grid;
  std::vector<Engine::Subscription> _cells;
};

}  // namespace Qel::Quarvo
