// Shows thousands of entries with a fixed pool of cells, in a scroll view. Rows run downwards.
//
// A cell that comes into view is filled, one that leaves it is recycled and used again. Handlers may change the grid:
// what they ask for is done after the present pass, and no shown cell is filled twice for it. Cells belong to the grid
// and die with it; those from pools that several grids share go back there as soon as they show nothing.
#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/ScrollView.h"

namespace Qel::Engine {

class Template;
using TemplatePtr = std::shared_ptr<Template>;

class RecyclingGrid : public ScrollView {
 public:
  Event<ObjectRef, int> CellFilled;  // cell, index
  Event<ObjectRef> CellRecycled;

  void Init(TemplatePtr cell, int poolSize = 96);  // empties it; cells have the template's size, and are made as needed

  struct PooledCell {
    ObjectRef Object;
    std::shared_ptr<void> Owner;  // gives it back when it dies
  };
  using CellPool = PooledCell (*)(const ObjectRef& parent);
  // From which pool an entry takes its cell. It is also asked about the first one of an empty grid.
  void Init(std::function<CellPool(int index)> pools, int poolSize = 96);

  void SetCount(int count);                        // fills what has come into view, and keeps the place
  int Count() const { return _count; }
  int Columns() const;  // round(width / (cell width + spacing)) unless fixed
  void SetFixedColumns(int columns);
  Vec2 CellSize() const { return _cellSize; }
  void SetCellSize(Vec2 size);
  void SetSpacing(Vec2 spacing);

  void RefillFromStart();
  void RefillFrom(int index);             // with that entry in the top row
  void RefillFromEnd(int offset);         // with the last entry but `offset` in the bottom row
  void RefreshVisible();                  // fills the cells in view again
  int FirstVisible() const;               // -1: none
  int LastVisible() const;                // -1: none
  void ClearCells();                      // recycles all, and has no entries
  void ScrollTo(int index, float speed);  // until it is seen whole; units a second, 0 = at once
  void StopScroll() { _scrollSpeed = 0; }

  ObjectRef CellAt(int index) const;            // none when it has no cell now
  int IndexOf(const ObjectRef& inCell) const;   // of the cell that this lies in, -1: none
  std::vector<ObjectRef> VisibleCells() const;  // top first

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnLateUpdate() override;

 private:
  struct Cell {
    ObjectRef Object;
    int Index = -1;
    CellPool Pool = nullptr;  // none: it belongs to the grid
    std::shared_ptr<void> Owner;
    Vec2 Size{0};  // in which it came
  };
  ObjectRef Sheet();     // what the cells lie on: the content of the view, made when missing
  float Offset() const;  // units that the content is scrolled down
  void SetOffset(float offset);
  float RowHeight() const { return _cellSize.y + _spacing.y; }
  Vec2 ViewSize() const;
  void Resize();
  void Fill(bool again);
  void Place(const ObjectRef& cell, int index);
  void MeasureCell();
  CellPool PoolOf(int index) const { return _pools ? _pools(index) : nullptr; }
  Cell& Take(int index);
  void GiveBack();  // what shows nothing
  bool HasSource() const { return _template || _pools; }

  TemplatePtr _template;
  std::function<CellPool(int index)> _pools;
  std::vector<Cell> _cells;
  int _count = 0, _poolSize = 0, _fixedColumns = 0, _columns = 1, _goal = -1;
  Vec2 _cellSize{100}, _spacing{0};
  float _scrollSpeed = 0;
  bool _isFilling = false, _isStale = false, _fillsAgain = false;
};

}  // namespace Qel::Engine
