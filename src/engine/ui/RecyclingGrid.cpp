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

int RecyclingGrid::Columns() const {
  if (_fixedColumns > 0) return _fixedColumns;
  return std::max(int(std::nearbyint(ViewSize().x / (_cellSize.x + _spacing.x))), 1);
}

void RecyclingGrid::Init(TemplatePtr cell, int poolSize) {
  ClearCells();
  _poolSize = poolSize;
  _pools = nullptr;
  if (_template != cell) {
    for (const Cell& old : _cells) Destroy(old.Object);
    _cells.clear();
    _template = std::move(cell);
    MeasureCell();
  }
  RefillFromStart();
}

void RecyclingGrid::Init(std::function<CellPool(int index)> pools, int poolSize) {
  Init(TemplatePtr(), poolSize);
  _pools = std::move(pools);
  MeasureCell();
  RefillFromStart();
}

void RecyclingGrid::MeasureCell() {
  if (!HasSource()) return;
  const Cell& first = Take(0);
  if (first.Size != Vec2(0)) _cellSize = first.Size;
  first.Object->SetActive(false);
}

void RecyclingGrid::SetFixedColumns(int columns) {
  _fixedColumns = columns;
  Fill(false);
}
void RecyclingGrid::SetCellSize(Vec2 size) {
  _cellSize = size;
  Fill(false);
}
void RecyclingGrid::SetSpacing(Vec2 spacing) {
  _spacing = spacing;
  Fill(false);
}

void RecyclingGrid::SetCount(int count) {
  _count = std::max(count, 0);
  Fill(false);
}

// --- Places

float RecyclingGrid::Offset() const {
  const Ref<RectNode> content = Content();
  return content ? content->OffsetMax().y : 0;
}

void RecyclingGrid::SetOffset(float offset) {
  const Ref<RectNode> content = Content();
  if (!content) return;
  offset = std::clamp(offset, 0.0f, std::max(content->Size().y - ViewSize().y, 0.0f));
  content->SetAnchoredPosition({content->AnchoredPosition().x, offset});
}

void RecyclingGrid::Resize() {
  const Ref<RectNode> content = Content();
  if (!content) return;
  _columns = Columns();
  const int rows = (_count + _columns - 1) / _columns;
  const Vec2 size(0, rows > 0 ? float(rows) * RowHeight() - _spacing.y : 0);
  if (content->Size() == size) return;
  content->SetAnchors({0, 1}, {1, 1});
  content->SetPivot({0.5f, 1});
  content->SetSize(size);
  Ui::RebuildNow(*content);  // the view asks how much room there is
  SetOffset(Offset());
}

void RecyclingGrid::Place(const ObjectRef& cell, int index) {
  RectNode& node = RectNode::Of(*cell);
  node.SetAnchors({0, 1}, {0, 1});
  node.SetPivot({0, 1});
  node.SetSize(_cellSize);
  node.SetAnchoredPosition(
      {float(index % _columns) * (_cellSize.x + _spacing.x), -float(index / _columns) * RowHeight()});
}

int RecyclingGrid::FirstVisible() const {
  if (_count == 0) return -1;
  const int row = std::max(int((Offset() + _spacing.y) / RowHeight()), 0);
  return std::min(row * _columns, _count - 1);
}

int RecyclingGrid::LastVisible() const {
  if (_count == 0) return -1;
  const int rows = std::max(int(std::ceil((Offset() + ViewSize().y) / RowHeight())), 1);
  return std::min(rows * _columns, _count) - 1;
}

// --- Cells

RecyclingGrid::Cell& RecyclingGrid::Take(int index) {
  const CellPool pool = PoolOf(index);
  for (Cell& cell : _cells)
    if (cell.Index < 0 && cell.Pool == pool) return cell;
  PooledCell made = pool ? pool(Sheet()) : PooledCell{Instantiate(*_template, Sheet()), {}};
  const Vec2 size = RectNode::Of(*made.Object).Size();
  return _cells.emplace_back(made.Object, -1, pool, std::move(made.Owner), size);
}

// The last one first, since pools give the one that came last: a list that is filled again has each cell in its place.
void RecyclingGrid::GiveBack() {
  for (size_t i = _cells.size(); i-- > 0;) {
    const Cell& cell = _cells[i];
    if (cell.Index >= 0 || !cell.Pool) continue;
    if (cell.Object) RectNode::Of(*cell.Object).SetSize(cell.Size);
    _cells.erase(_cells.begin() + std::ptrdiff_t(i));
  }
}

void RecyclingGrid::Fill(bool again) {
  _isStale = true;
  _fillsAgain = _fillsAgain || again;
  if (_isFilling || !HasSource()) return;
  const Ref<RecyclingGrid> self(this);
  struct Filling {  // also ended by a handler that throws
    const Ref<RecyclingGrid>& Grid;
    explicit Filling(const Ref<RecyclingGrid>& grid) : Grid(grid) { Grid->_isFilling = true; }
    ~Filling() {
      if (Grid) Grid->_isFilling = false;
    }
  } filling(self);
  for (int pass = 0; _isStale && pass < MOST_PASSES; ++pass) {
    _isStale = false;
    again = std::exchange(_fillsAgain, false);
    Resize();
    const int first = FirstVisible(), last = std::min(LastVisible(), first + _poolSize - 1);
    for (size_t i = 0; i < _cells.size(); ++i) {
      Cell& cell = _cells[i];
      const bool isInView = cell.Index >= first && cell.Index <= last;
      if (cell.Index < 0 || (isInView && !again && cell.Pool == PoolOf(cell.Index))) continue;
      cell.Index = -1;
      const ObjectRef object = cell.Object;
      CellRecycled.Raise(object);
      if (!self) return;
      object->SetActive(false);
    }
    for (int index = std::max(first, 0); index <= last && index < _count; ++index) {
      if (const ObjectRef shown = CellAt(index)) {
        Place(shown, index);
        continue;
      }
      Cell& cell = Take(index);
      cell.Index = index;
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
  Resize();
  SetOffset(float(index / _columns) * RowHeight());
  Fill(true);
}

void RecyclingGrid::RefillFromEnd(int offset) {
  _scrollSpeed = 0;
  Resize();
  const int last = std::max(_count - 1 - offset, 0);
  SetOffset(float(last / _columns + 1) * RowHeight() - _spacing.y - ViewSize().y);
  Fill(true);
}

void RecyclingGrid::RefreshVisible() { Fill(true); }

void RecyclingGrid::ClearCells() {
  _count = 0;
  _scrollSpeed = 0;
  Fill(true);
}

void RecyclingGrid::ScrollTo(int index, float speed) {
  _goal = std::clamp(index, 0, std::max(_count - 1, 0));
  _scrollSpeed = speed > 0 ? speed : INFINITY;
  if (speed <= 0) OnLateUpdate();
}

void RecyclingGrid::OnLateUpdate() {
  ScrollView::OnLateUpdate();
  if (!HasSource()) return;
  if (_scrollSpeed > 0) {
    const float top = float(_goal / _columns) * RowHeight(), now = Offset();
    const float goal = std::clamp(now, top + _cellSize.y - ViewSize().y, top);
    const float step = _scrollSpeed * Time::Delta();
    SetOffset(std::isinf(_scrollSpeed) ? goal : now + std::clamp(goal - now, -step, step));
    if (std::abs(goal - now) <= step || std::isinf(_scrollSpeed) || Offset() == now) _scrollSpeed = 0;
  }
  Fill(false);
}

ObjectRef RecyclingGrid::CellAt(int index) const {
  for (const Cell& cell : _cells)
    if (cell.Index == index && index >= 0) return cell.Object;
  return {};
}

int RecyclingGrid::IndexOf(const ObjectRef& inCell) const {
  for (const Cell& cell : _cells)
    if (cell.Index >= 0 && inCell && inCell->IsInside(*cell.Object)) return cell.Index;
  return -1;
}

std::vector<ObjectRef> RecyclingGrid::VisibleCells() const {
  std::vector<ObjectRef> cells;
  for (int index = std::max(FirstVisible(), 0); index <= LastVisible(); ++index)
    if (const ObjectRef cell = CellAt(index)) cells.push_back(cell);
  return cells;
}

bool RecyclingGrid::SetField(std::string_view name, std::string_view value) {
  if (name == "columns") {
    _fixedColumns = Fields::Whole(value);
  } else if (name == "spacing") {
    const std::vector<float> n = Fields::Numbers(value, 1, 2);
    _spacing = {n[0], n.back()};
  } else {
    return ScrollView::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
