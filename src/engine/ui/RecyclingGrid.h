// Shows thousands of entries with a fixed pool of cells, in a scroll view: in rows, one below the other, or in columns,
// one beside the other.
//
// A cell that comes into view is filled, one that leaves it is recycled and used again. Handlers may change the grid:
// what they ask for is done after the present pass, and no shown cell is filled twice for it. Cells belong to the grid
// and die with it; those from pools that several grids share go back there as soon as they show nothing. A grid that is
// emptied and filled again shows each entry in the cell that it had.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/ScrollView.h"

namespace Qel::Engine {

class Template;
using TemplatePtr = std::shared_ptr<Template>;

// How its cells lie. Those that stand side by side across the way that it scrolls are a group.
struct GridParams {
  bool IsHorizontal = false;  // it scrolls to the right, and groups are columns; else down, and they are rows
  Padding Around;
  float Gravity = 0;  // where groups stand that are shorter than the view: 0 left or at the top, 1 at the other side
  Vec2 Spacing{0};
  int CellsPerGroup = 0;  // 0: round(room / (cell + spacing))
  // Cells become narrower where a group does not fit into the view, and for each unit shorter by this: with 0.75 a
  // picture of 4:3 in them keeps its shape. 0: they keep their size.
  float SharesRoom = 0;
};

class RecyclingGrid : public ScrollView {
 public:
  Event<ObjectRef, int> CellFilled;  // cell, index
  Event<ObjectRef> CellRecycled;

  void Init(TemplatePtr cell);  // empties it; cells have the template's size, and are made as needed

  struct PooledCell {
    ObjectRef Object;
    std::shared_ptr<void> Owner;  // its destructor returns the cell to the pool
  };
  using CellPool = PooledCell (*)(const ObjectRef& parent);
  // From which pool an entry takes its cell. It is also asked about the first one of an empty grid.
  void Init(std::function<CellPool(int index)> pools);

  void SetCount(int count);  // fills cells that come into view, and keeps the scroll position
  int Count() const { return _count; }
  int Columns() const;  // cells of a group
  const GridParams& Params() const { return _params; }
  void SetParams(const GridParams& params);
  void SetFixedColumns(int columns);
  Vec2 CellSize() const { return _cellSize; }
  void SetCellSize(Vec2 size);

  void RefillFromStart();
  void RefillFrom(int index);             // scrolls so that this entry is in the first group, and fills all cells again
  void RefreshVisible();                  // fills the cells in view again
  int FirstVisible() const;               // -1: none
  int LastVisible() const;                // -1: none
  void ClearCells();                      // recycles all, and has no entries
  void ScrollTo(int index, float speed);  // until it is seen whole; units a second, 0 = at once
  Vec2 PositionOf(int index) const;       // nearest scroll position that shows the whole cell, for SetPosition
  float Offset() const;                   // units that it is scrolled
  // Scrolls an empty grid to where it stood before it was emptied. Its entries may come one after the other; if they
  // have become fewer, room below the last ones stays free until somebody scrolls, so that nothing moves below a
  // finger.
  void StandAt(float offset);
  void StopScroll() { _scrollSpeed = 0; }

  ObjectRef CellAt(int index) const;            // none when it has no cell now
  int IndexOf(const ObjectRef& inCell) const;   // of the cell that this lies in, -1: none
  int Beside(int index, Vec2 direction) const;  // the entry that lies there, up is +y; -1: none
  std::vector<ObjectRef> VisibleCells() const;  // top first

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnLateUpdate() override;

 private:
  struct Cell {
    ObjectRef Object;
    int Index = -1, Last = -1;  // Last: the entry that it shows or has shown
    CellPool Pool = nullptr;    // none: it belongs to the grid
    std::shared_ptr<void> Owner;
    Vec2 Size{0};  // the size that the cell had in its pool
  };
  ObjectRef Sheet();  // what the cells lie on: the content of the view, made when missing
  int Along() const { return IsHorizontal ? 0 : 1; }  // the axis that it scrolls along
  void SetOffset(float offset);
  float OffsetOf(int index) const;                             // nearest scroll offset that shows the whole cell
  Vec2 ShownSize() const;                                      // of a cell, narrower where room is shared
  Vec2 Step() const { return ShownSize() + _params.Spacing; }  // from one cell to the next
  Vec2 Margins() const;                                        // on both sides together
  float Before() const { return IsHorizontal ? _params.Around.Left : _params.Around.Top; }  // margin before the groups
  Vec2 ViewSize() const;
  void Resize();
  void Fill(bool again);
  void Place(const ObjectRef& cell, int index);
  void MeasureCell();
  CellPool PoolOf(int index) const { return _pools ? _pools(index) : nullptr; }
  Cell& Take(int index);
  void GiveBack();  // returns unused cells to their pools
  bool HasSource() const { return _template || _pools; }

  TemplatePtr _template;
  std::function<CellPool(int index)> _pools;
  std::vector<Cell> _cells;
  int _count = 0, _columns = 1, _goal = -1;
  GridParams _params;
  Vec2 _cellSize{100};
  float _scrollSpeed = 0;
  std::optional<float> _stand;  // StandAt's offset, until the entries reach beyond it
  float _stood = 0;             // how far it could be scrolled towards that
  bool _isFilling = false, _isStale = false, _fillsAgain = false;
};

}  // namespace Qel::Engine
