/*
 * Keeps a small set of cells in step with the scroll offset, the entry count and the measures of
 * the grid. Setters, handlers and the late update of each frame all end in Fill, which resizes the
 * content, recycles cells that left the view, takes free ones for entries that came into it, and
 * returns unused pooled cells. A call of Fill during a running one just leaves a mark, and the
 * running one makes another pass. Without a template or pools Fill does nothing, so Init has to
 * come first. Resize sets _columns, on which the computations of places and offsets rest.
 */
#include "engine/ui/RecyclingGrid.h"

#include <algorithm>
#include <cmath>

#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"

namespace Qel::Engine {
namespace {

constexpr int MOST_PASSES = 8;  // of one call; handlers that always ask for another go on in the next frame

}  // namespace

ObjectRef RecyclingGrid::Sheet() {
  if (Object().ChildCount() == 0) RectNode::Of(*SceneObject::Create("Content", ObjectRef(&Object()))).SetSize(Vec2(0));
  return Object().ChildAt(0);
}

Vec2 RecyclingGrid::ViewSize() const { return Object().Find<RectNode>()->LocalRect().Size(); }

Vec2 RecyclingGrid::Margins() const {
  const Padding& around = _params.Around;
  return {around.Left + around.Right, around.Top + around.Bottom};
}

int RecyclingGrid::Columns() const {
  if (_params.CellsPerGroup > 0) return _params.CellsPerGroup;
  const int across = 1 - Along();
  const float step = (_cellSize + _params.Spacing)[across];
  // Rounds rather than cuts off, because the last cell needs no spacing after it: room 430 with
  // cells of 100 and spacing 10 gives 3.9, and 4 cells fit exactly.
  return std::max(int(std::nearbyint((ViewSize() - Margins())[across] / step)), 1);
}

Vec2 RecyclingGrid::ShownSize() const {
  const int along = Along(), across = 1 - along;
  const float spacing = _params.Spacing[across], room = (ViewSize() - Margins())[across];
  Vec2 size = _cellSize;
  if (_params.SharesRoom <= 0 || room <= 0) return size;
  // With room 400, spacing 10 and 4 columns each cell gets 410 / 4 - 10 = 92.5, so one of 100
  // loses 7.5, and 5.625 of its length if SharesRoom is 0.75.
  const float lost = std::max(size[across] - ((room + spacing) / float(_columns) - spacing), 0.0f);
  size[across] -= lost;
  size[along] -= lost * _params.SharesRoom;
  return size;
}

void RecyclingGrid::Init(TemplatePtr cell) {
  // Comes before the source changes: Fill returns early without one, and shown cells would miss
  // their CellRecycled.
  ClearCells();
  _pools = nullptr;
  // The same template again keeps its cells for reuse.
  if (_template != cell) {
    for (const Cell& old : _cells) Destroy(old.Object);
    _cells.clear();
    _template = std::move(cell);
    MeasureCell();
  }
  RefillFromStart();
}

void RecyclingGrid::Init(std::function<CellPool(int index)> pools) {
  Init(TemplatePtr());
  _pools = std::move(pools);
  MeasureCell();
  RefillFromStart();
}

void RecyclingGrid::MeasureCell() {
  if (!HasSource()) return;
  // The cell taken for measuring stays in _cells as a free one, so the next fill can use it or
  // give it back to its pool.
  const Cell& first = Take(0);
  if (first.Size != Vec2(0)) _cellSize = first.Size;
  first.Object->SetActive(false);
}

void RecyclingGrid::SetParams(const GridParams& params) {
  _params = params;
  // The scroll view reads these two flags, as does Along, so they have to follow the parameters
  // before Fill.
  IsHorizontal = params.IsHorizontal;
  IsVertical = !params.IsHorizontal;
  Fill(false);
}
void RecyclingGrid::SetFixedColumns(int columns) {
  _params.CellsPerGroup = columns;
  Fill(false);
}
void RecyclingGrid::SetCellSize(Vec2 size) {
  _cellSize = size;
  Fill(false);
}

void RecyclingGrid::SetCount(int count) {
  _count = std::max(count, 0);
  Fill(false);
}

// --- Places

float RecyclingGrid::Offset() const {
  const Ref<RectNode> content = Content();
  if (!content) return 0;
  // Scrolling on moves the content left or up, that is to negative x or positive y; both come out
  // as a positive offset.
  return IsHorizontal ? -content->OffsetMin().x : content->OffsetMax().y;
}

void RecyclingGrid::SetOffset(float offset) {
  const Ref<RectNode> content = Content();
  if (!content) return;
  offset = std::clamp(offset, 0.0f, std::max((content->Size() - ViewSize())[Along()], 0.0f));
  Vec2 place = content->AnchoredPosition();
  // The offset can serve as the position because Resize puts the pivot on the edge that the
  // anchors hold.
  place[Along()] = IsHorizontal ? -offset : offset;
  content->SetAnchoredPosition(place);
}

// At start the cell's group leads the view, at end it closes it; between them the offset stays as
// it is. With step 110, cell 100, view 300 and no margins, entry 5 of a single column has 550 and
// 350, so offset 0 becomes 350 and 600 becomes 550. A cell longer than the view has end beyond
// start, hence the min.
float RecyclingGrid::OffsetOf(int index) const {
  const float start = float(index / _columns) * Step()[Along()];
  const float end = start + (Margins() + ShownSize() - ViewSize())[Along()];
  return std::clamp(Offset(), std::min(end, start), start);
}

Vec2 RecyclingGrid::PositionOf(int index) const {
  Vec2 position = Position();
  const Ref<RectNode> content = Content();
  const float room = content ? (content->Size() - ViewSize())[Along()] : 0;
  if (room <= 0) return position;
  const float share = std::clamp(OffsetOf(index) / room, 0.0f, 1.0f);
  position[Along()] = IsHorizontal ? share : 1 - share;
  return position;
}

void RecyclingGrid::Resize() {
  const Ref<RectNode> content = Content();
  if (!content) return;
  _columns = Columns();
  // Rounds up, so that 10 entries in 4 columns make 3 groups.
  const int groups = (_count + _columns - 1) / _columns, along = Along();
  Vec2 size(0);
  if (groups > 0) size[along] = float(groups) * Step()[along] - _params.Spacing[along] + Margins()[along];
  float offset = Offset();
  if (_stand && groups > 0) {
    if (offset != _stood) _stand = offset;  // somebody has scrolled since
    // Goes as near to the wanted offset as the last group allows. Wanted 500, with 3 groups of
    // step 110 and a view of 300: the offset is 220 and the content grows from 320 to 520. Once
    // the entries fill the view at 500, the wish is dropped.
    offset = std::min(*_stand, float(groups - 1) * Step()[along]);
    const float end = offset + ViewSize()[along];
    if (offset == *_stand && end <= size[along]) _stand.reset();
    size[along] = std::max(size[along], end);
  }
  const Vec2 anchor(0, IsHorizontal ? 0 : 1);
  const bool hasAnchor = content->AnchorMin() == anchor;
  // Fill comes here in each frame, so an unchanged grid must not cost a layout.
  if (hasAnchor && content->Size() == size && Offset() == offset) return;
  if (!hasAnchor) content->SetAnchoredPosition(Vec2(0));
  content->SetAnchors(anchor, {IsHorizontal ? 0 : 1, 1});
  content->SetPivot(IsHorizontal ? Vec2(0, 0.5f) : Vec2(0.5f, 1));
  content->SetSize(size);
  Ui::RebuildNow(*content);  // SetOffset needs the new size of the content
  // An offset measured under other anchors means nothing here, so it is read anew after the
  // change.
  SetOffset(hasAnchor ? offset : Offset());
  _stood = Offset();
}

void RecyclingGrid::StandAt(float offset) {
  _stand = offset;
  // Resize takes a difference from this value for scrolling by somebody, which would replace the
  // wanted offset.
  _stood = Offset();
  Fill(false);
}

void RecyclingGrid::Place(const ObjectRef& cell, int index) {
  RectNode& node = RectNode::Of(*cell);
  const int along = Along(), across = 1 - along;
  const float room = (ViewSize() - Margins())[across], spacing = _params.Spacing[across];
  const Vec2 size = ShownSize();
  node.SetAnchors({0, 1}, {0, 1});
  node.SetPivot(Vec2(0.5f));  // cells that change their size do so around their middle
  node.SetSize(size);
  const Vec2 step = size + _params.Spacing;
  // The length of a full group, also for a last one that is not full, so that its cells line up
  // with those before. Room 430 and length 320 with gravity 0.5 shift each group by 55.
  const float length = float(_columns) * step[across] - spacing;
  Vec2 place(_params.Around.Left, _params.Around.Top);  // from the upper left corner, down
  place[along] += float(index / _columns) * step[along];
  place[across] += float(index % _columns) * step[across] + std::max(room - length, 0.0f) * _params.Gravity;
  node.SetAnchoredPosition({place.x + size.x / 2, -place.y - size.y / 2});
}

int RecyclingGrid::FirstVisible() const {
  if (_count == 0) return -1;
  // The spacing is added so that a cell counts as gone when its own end has left: with step 110
  // and spacing 10 this is at offset 100, not 110.
  const int group = std::max(int((Offset() - Before() + _params.Spacing[Along()]) / Step()[Along()]), 0);
  return std::min(group * _columns, _count - 1);
}

int RecyclingGrid::LastVisible() const {
  if (_count == 0) return -1;
  const int groups = std::max(int(std::ceil((Offset() - Before() + ViewSize()[Along()]) / Step()[Along()])), 1);
  return std::min(groups * _columns, _count) - 1;
}

// --- Cells

RecyclingGrid::Cell& RecyclingGrid::Take(int index) {
  const CellPool pool = PoolOf(index);
  const int first = FirstVisible(), last = LastVisible();
  Cell* free = nullptr;
  for (Cell& cell : _cells) {
    if (cell.Index >= 0 || cell.Pool != pool) continue;
    if (cell.Last == index) return cell;
    const bool isAwaited = cell.Last >= first && cell.Last <= last;  // by the entry that it has shown before
    if (!free || !isAwaited) free = &cell;
  }
  if (free) return *free;
  PooledCell made = pool ? pool(Sheet()) : PooledCell{Instantiate(*_template, Sheet()), {}};
  // Read before Place changes it; GiveBack restores this size for the next user of the pool.
  const Vec2 size = RectNode::Of(*made.Object).Size();
  return _cells.emplace_back(made.Object, -1, -1, pool, std::move(made.Owner), size);
}

// Gives back cells that show nothing, that of the last entry first, since pools give the one that came last: a list
// that is filled again has each cell in its place.
void RecyclingGrid::GiveBack() {
  if (std::ranges::none_of(_cells, [](const Cell& cell) { return cell.Index < 0 && cell.Pool; })) return;
  std::ranges::sort(_cells, {}, &Cell::Last);
  for (size_t i = _cells.size(); i-- > 0;) {
    const Cell& cell = _cells[i];
    if (cell.Index >= 0 || !cell.Pool) continue;
    if (cell.Object) RectNode::Of(*cell.Object).SetSize(cell.Size);
    // Erasing drops the owner, which hands the cell back, so the size has to be restored before.
    _cells.erase(_cells.begin() + std::ptrdiff_t(i));
  }
}

void RecyclingGrid::Fill(bool again) {
  _isStale = true;
  // Kept until a pass begins, so that a wish to fill again is not lost when a plain Fill follows.
  _fillsAgain = _fillsAgain || again;
  if (_isFilling || !HasSource()) return;
  const Ref<RecyclingGrid> self(this);
  struct Filling {  // resets _isFilling, also when a handler throws
    const Ref<RecyclingGrid>& Grid;
    explicit Filling(const Ref<RecyclingGrid>& grid) : Grid(grid) { Grid->_isFilling = true; }
    ~Filling() {
      if (Grid) Grid->_isFilling = false;
    }
  } filling(self);
  for (int pass = 0; _isStale && pass < MOST_PASSES; ++pass) {
    _isStale = false;
    // Cleared before any handler runs; what handlers ask for from here on counts for the next
    // pass.
    again = std::exchange(_fillsAgain, false);
    Resize();
    const int first = FirstVisible(), last = LastVisible();
    for (size_t i = 0; i < _cells.size(); ++i) {
      Cell& cell = _cells[i];
      const bool isInView = cell.Index >= first && cell.Index <= last;
      if (cell.Index < 0 || (isInView && !again && cell.Pool == PoolOf(cell.Index))) continue;
      cell.Index = -1;
      // A copy, since a handler may call Init, which can empty _cells and leave the reference
      // dangling.
      const ObjectRef object = cell.Object;
      CellRecycled.Raise(object);
      // A handler may have destroyed the grid, after which no member may be touched.
      if (!self) return;
      object->SetActive(false);
    }
    // The count is checked each time because a handler may lower it during the loop.
    for (int index = std::max(first, 0); index <= last && index < _count; ++index) {
      if (const ObjectRef shown = CellAt(index)) {
        // Shown cells are placed again too, as columns or sizes may have changed, but not filled.
        Place(shown, index);
        continue;
      }
      Cell& cell = Take(index);
      // Set before the event, so that CellAt and IndexOf already know the cell in its handler.
      cell.Index = cell.Last = index;
      const ObjectRef object = cell.Object;
      Place(object, index);
      object->SetActive(true);
      CellFilled.Raise(object, index);
      if (!self) return;
    }
  }
  GiveBack();
}

void RecyclingGrid::RefillFromStart() { RefillFrom(0); }

void RecyclingGrid::RefillFrom(int index) {
  _scrollSpeed = 0;
  _stand.reset();
  // Gives _columns and the content size that the next line needs; SetOffset stops at the end of
  // the content, so late entries may stand below the first group.
  Resize();
  SetOffset(float(index / _columns) * Step()[Along()]);
  Fill(true);
}

void RecyclingGrid::RefreshVisible() { Fill(true); }

void RecyclingGrid::ClearCells() {
  _count = 0;
  _scrollSpeed = 0;
  _stand.reset();
  Fill(true);
}

void RecyclingGrid::ScrollTo(int index, float speed) {
  _goal = std::clamp(index, 0, std::max(_count - 1, 0));
  _scrollSpeed = speed > 0 ? speed : INFINITY;
  // At once means within this call, including the filling of the cells.
  if (speed <= 0) OnLateUpdate();
}

void RecyclingGrid::OnLateUpdate() {
  ScrollView::OnLateUpdate();
  if (!HasSource()) return;
  if (_scrollSpeed > 0) {
    const float now = Offset(), goal = OffsetOf(_goal);
    const float step = _scrollSpeed * Time::Delta();
    // Infinite speed is asked for separately, since infinity times a frame time of zero is not a
    // number.
    SetOffset(std::isinf(_scrollSpeed) ? goal : now + std::clamp(goal - now, -step, step));
    if (std::abs(goal - now) <= step || std::isinf(_scrollSpeed) || Offset() == now) _scrollSpeed = 0;
  }
  Fill(false);
}

ObjectRef RecyclingGrid::CellAt(int index) const {
  // Free cells have index -1, so a negative index must not match them.
  for (const Cell& cell : _cells)
    if (cell.Index == index && index >= 0) return cell.Object;
  return {};
}

int RecyclingGrid::IndexOf(const ObjectRef& inCell) const {
  for (const Cell& cell : _cells)
    if (cell.Index >= 0 && inCell && inCell->IsInside(*cell.Object)) return cell.Index;
  return -1;
}

// Down from entry 5 in rows of 4 is 9; right from 3 would be 4, which lies in another row and
// gives -1. Parts of the direction smaller than 1 are cut to 0.
int RecyclingGrid::Beside(int index, Vec2 direction) const {
  const int right = int(direction.x), down = -int(direction.y);
  const int aside = IsHorizontal ? down : right, onwards = IsHorizontal ? right : down;
  const int next = index + aside + onwards * _columns;
  const bool leavesGroup = aside != 0 && next / _columns != index / _columns;
  return next < 0 || next >= _count || leavesGroup ? -1 : next;
}

std::vector<ObjectRef> RecyclingGrid::VisibleCells() const {
  std::vector<ObjectRef> cells;
  for (int index = std::max(FirstVisible(), 0); index <= LastVisible(); ++index)
    if (const ObjectRef cell = CellAt(index)) cells.push_back(cell);
  return cells;
}

// The grid's own fields just store their value; the Fill of the next late update applies it.
bool RecyclingGrid::SetField(std::string_view name, std::string_view value) {
  if (name == "columns") {
    _params.CellsPerGroup = Fields::Whole(value);
  } else if (name == "spacing") {
    const std::vector<float> n = Fields::Numbers(value, 1, 2);
    _params.Spacing = {n[0], n.back()};
  } else if (name == "padding") {
    const std::vector<float> n = Fields::Numbers(value, 1, 4);
    _params.Around = n.size() == 4 ? Padding{n[0], n[1], n[2], n[3]} : Padding{n[0], n[0], n[0], n[0]};
  } else if (name == "gravity") {
    _params.Gravity = Fields::Number(value);
  } else if (name == "sharesRoom") {
    _params.SharesRoom = Fields::Number(value);
  } else {
    return ScrollView::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
