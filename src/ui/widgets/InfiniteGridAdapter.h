// A list of any length: data in, one component of its cells for each datum in view. It stands on a RecyclingGrid and
// dies with its screen. Main thread.
//
//   _grid.Bind(grid, "UI/WorldBanner");
//   _grid.BannerUpdated.Add(...);  _grid.Init();  _grid.AddItems(worlds);
//
// AddItems may be called from BannerUpdated, to page: cells are filled inside the call or, there, after the present
// pass.
#pragma once

#include <deque>
#include <iterator>
#include <string>
#include <vector>

#include "engine/assets/Resources.h"
#include "engine/base/Event.h"
#include "engine/scene/Template.h"
#include "engine/ui/RecyclingGrid.h"

namespace Qel::Quarvo {

template <class T>
struct BannerHolder {  // a cell of the list
  Engine::ObjectRef Object;
  Engine::Ref<T> Banner;  // its component, made when the template has none
};

template <class TData, class TBanner>
class InfiniteGridAdapter {
 public:
  using Holder = BannerHolder<TBanner>;

  Engine::Event<const Holder&, TData&, int> BannerUpdated;  // ..., index
  Engine::Event<const Holder&> BannerDisposed;
  Engine::Event<> Scrolled;

  void Bind(Engine::Ref<Engine::RecyclingGrid> grid, std::string cell) {
    _cell = std::move(cell);
    Bind(grid, Engine::RecyclingGrid::CellPool());
  }
  void Bind(Engine::Ref<Engine::RecyclingGrid> grid, Engine::RecyclingGrid::CellPool pool) {
    _grid = grid;
    _pool = pool;
    _events.clear();
    _events.push_back(grid->CellFilled.Subscribe([this](Engine::ObjectRef object, int index) {
      if (index < ItemCount()) BannerUpdated.Raise(HolderOf(object), _data[size_t(index)], index);
    }));
    _events.push_back(
        grid->CellRecycled.Subscribe([this](Engine::ObjectRef object) { BannerDisposed.Raise(HolderOf(object)); }));
    _events.push_back(grid->Moved.Subscribe([this](Engine::Vec2) { Scrolled.Raise(); }));
  }

  void Init() {  // no data, and scrolled to the start
    Clear();
    if (_pool)
      _grid->Init([pool = _pool](int) { return pool; });
    else
      _grid->Init(Engine::Resources::Load<Engine::Template>(_cell));
  }
  void AddItems(std::vector<TData> items) {  // appends them, and keeps the scroll position
    _data.insert(_data.end(), std::make_move_iterator(items.begin()), std::make_move_iterator(items.end()));
    _grid->SetCount(ItemCount());
  }
  void Clear() {
    _grid->ClearCells();
    _data.clear();
  }
  int ItemCount() const { return int(_data.size()); }
  TData& At(int index) { return _data[size_t(index)]; }
  const TData& At(int index) const { return _data[size_t(index)]; }
  std::vector<Holder> GetVisibleHolders() const {  // top first
    std::vector<Holder> holders;
    for (const Engine::ObjectRef& object : _grid->VisibleCells()) holders.push_back(HolderOf(object));
    return holders;
  }
  const Engine::Ref<Engine::RecyclingGrid>& Grid() const { return _grid; }

 private:
  static Holder HolderOf(const Engine::ObjectRef& object) {
    Engine::Ref<TBanner> banner = object->Find<TBanner>();
    return {object, banner ? banner : object->Add<TBanner>()};
  }

  Engine::Ref<Engine::RecyclingGrid> _grid;
  std::string _cell;
  Engine::RecyclingGrid::CellPool _pool = nullptr;  // null: the grid makes its own cells, from the template _cell
  std::deque<TData> _data;  // deque: data that a handler has got stays in place when it adds others
  std::vector<Engine::Subscription> _events;
};

}  // namespace Qel::Quarvo
