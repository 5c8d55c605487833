/*
 * Sizes and places the children of a node in a row, a column or a grid. A layout collects its
 * children in an Items list, works out their sizes, and in Arrange hands the places to Put. A row
 * or column uses Measure both to say what it would like and to arrange, so that both answers
 * follow the same rules; a grid gives every child the same cell. Elements and groups enter
 * themselves at their RectNode when they are created and take themselves out when they are
 * destroyed.
 */
#include "engine/ui/Layouts.h"

#include <algorithm>
#include <stdexcept>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {
namespace {

// Without a LayoutElement, Flexible stays 0 and the child keeps the size it prefers.
struct Item {
  RectNode* Node;
  Vec2 Size{0}, Flexible{0}, Minimum{0};
};

// A list of children to lay out. Layouts run in every frame, so that lists are used again.
class Items {
 public:
  // The list leaves `spare` while it is in use, so that a second Items made meanwhile gets one of
  // its own. `spare` has no lock: one thread only.
  explicit Items(RectNode& node) {
    if (!spare.empty()) _items = std::move(spare.back()), spare.pop_back();
    Find(node, _items);
  }
  ~Items() {
    // Clearing keeps the memory for the next user, but no pointers to nodes that may be gone by
    // then.
    _items.clear();
    spare.push_back(std::move(_items));
  }
  Items(const Items&) = delete;
  std::vector<Item>& All() { return _items; }

 private:
  static void Find(RectNode& node, std::vector<Item>& items);

  static inline std::vector<std::vector<Item>> spare;
  std::vector<Item> _items;
};

void Items::Find(RectNode& node, std::vector<Item>& items) {
  SceneObject& object = node.Object();
  items.reserve(object.ChildCount());
  for (int i = 0; i < object.ChildCount(); ++i) {
    ObjectRef child = object.ChildAt(i);
    if (!child->IsActive()) continue;
    Ref<RectNode> inner = child->Find<RectNode>();
    const LayoutElement* element = inner ? UiAccess::Element(*inner) : nullptr;
    // What is skipped here is neither measured nor placed, and leaves no gap between the others.
    if (!inner || (element && element->IsIgnored)) continue;
    Item& item = items.emplace_back(inner.Get());
    if (element) item.Flexible = element->Flexible, item.Minimum = element->Minimum;
  }
}

// Places a child. `corner` counts from the upper left corner of the parent, y down.
void Put(RectNode& child, Vec2 corner, Vec2 size) {
  // Both anchors lie in the parent's upper left corner, from where offsets count upwards, hence
  // the minus signs. Corner (10, 20) with size (100, 50) gives the offsets (10, -70) and (110,
  // -20).
  child.SetAnchors({0, 1}, {0, 1});
  child.SetOffsets({corner.x, -corner.y - size.y}, {corner.x + size.x, -corner.y});
}

}  // namespace

void LayoutElement::OnCreate() { UiAccess::Element(RectNode::Of(Object())) = this; }
void LayoutElement::OnDestroy() {
  // The node may be gone already, so it is looked up and tested here.
  if (Ref<RectNode> node = Object().Find<RectNode>()) UiAccess::Element(*node) = nullptr;
}

bool LayoutElement::SetField(std::string_view name, std::string_view value) {
  auto point = [&] {
    auto n = Fields::Numbers(value, 2, 2);
    return Vec2(n[0], n[1]);
  };
  if (name == "minimum")
    Minimum = point();
  else if (name == "preferred")
    Preferred = point();
  else if (name == "flexible")
    Flexible = point();
  else if (name == "ignored")
    IsIgnored = Fields::Flag(value);
  else
    return false;
  return true;
}

void LayoutGroup::OnCreate() { UiAccess::Group(RectNode::Of(Object())) = this; }
void LayoutGroup::OnDestroy() {
  if (Ref<RectNode> node = Object().Find<RectNode>()) UiAccess::Group(*node) = nullptr;
}

bool LayoutGroup::SetField(std::string_view name, std::string_view value) {
  if (name == "padding") {
    auto n = Fields::Numbers(value, 1, 4);
    // Four numbers are left, right, top and bottom. With fewer, the first counts for all sides.
    Around = n.size() == 4 ? Padding{n[0], n[1], n[2], n[3]} : Padding{n[0], n[0], n[0], n[0]};
  } else if (name == "spacing") {
    auto n = Fields::Numbers(value, 1, 2);
    // A single number is both first and last, and so counts for both directions.
    Spacing = {n[0], n.back()};
  } else if (name == "alignment") {
    auto n = Fields::Numbers(value, 2, 2);
    Alignment = {n[0], n[1]};
  } else if (name == "fit") {
    if (value != "width" && value != "height" && value != "both" && value != "none")
      throw std::runtime_error("unknown fit \"" + std::string(value) + "\"");
    // Each value sets both flags: "width" also switches the fitting of the height off.
    FitsWidth = value == "width" || value == "both";
    FitsHeight = value == "height" || value == "both";
  } else if (name == "mostHeight") {
    MostHeight = Fields::Number(value);
  } else if (name == "keepsHeight") {
    KeepsHeight = Fields::Flag(value);
  } else {
    return false;
  }
  return true;
}

namespace {

// Sizes of children that stand in a row or a column with so much room; 0 = as much as they like. What is flexible takes
// the rest, and gives way down to its minimum where there is too little. The height follows the width that a child
// really gets.
void Measure(std::vector<Item>& items, bool isVertical, Vec2 room, float spacing) {
  const int along = isVertical ? 1 : 0;
  // The size is unsigned, so an empty list must not reach the subtraction. There is one gap less
  // than there are children.
  float used = spacing * static_cast<float>(items.empty() ? 0 : items.size() - 1), flexible = 0;
  for (Item& item : items) {
    // A column knows the width of its children at once. In a row it depends on what the others
    // take, so each is first asked without a limit.
    item.Size = UiAccess::PreferredSize(*item.Node, isVertical ? room.x : 0);
    used += item.Size[along];
    flexible += item.Flexible[along];
  }
  if (room[along] <= 0 || flexible <= 0) return;
  const float rest = room[along] - used;
  const auto slack = [along](const Item& item) {  // how much can give way
    return item.Flexible[along] > 0 ? item.Size[along] - std::max(item.Minimum[along], 0.0f) : 0;
  };
  float shrinking = 0;
  for (const Item& item : items) shrinking += slack(item);
  for (Item& item : items) {
    if (item.Flexible[along] <= 0) continue;
    // With 200 left over and shares of 1 and 3, the children grow by 50 and 150. Shares that sum
    // to less than 1 leave room empty: a lone 0.5 takes half. With 60 too much and slacks of 100
    // and 50, they lose 40 and 20. Nobody gives more than its slack, so what is still too long
    // runs over.
    item.Size[along] += rest > 0 ? rest * item.Flexible[along] / std::max(flexible, 1.0f)
                                 : std::max(rest, -shrinking) * slack(item) / std::max(shrinking, 1e-3f);
    // The width has changed, and the height that goes with it may have, too.
    if (!isVertical) item.Size.y = UiAccess::PreferredSize(*item.Node, item.Size.x).y;
  }
}

}  // namespace

Vec2 LinearLayout::PreferredSize(RectNode& node, float width) {
  int along = _isVertical ? 1 : 0;
  Vec2 edges(Around.Left + Around.Right, Around.Top + Around.Bottom), sum(0);
  Items found(node);
  std::vector<Item>& items = found.All();
  // At least 1, because 0 would mean unlimited to Measure. The height is left open, so a column
  // neither stretches nor shrinks its children here.
  Measure(items, _isVertical, {width > 0 ? std::max(width - edges.x, 1.0f) : 0, 0}, Spacing[along]);
  for (Item& item : items) {
    sum[along] += item.Size[along];
    sum[1 - along] = std::max(sum[1 - along], item.Size[1 - along]);
  }
  if (!items.empty()) sum[along] += Spacing[along] * static_cast<float>(items.size() - 1);
  return sum + edges;
}

void LinearLayout::Arrange(RectNode& node) {
  int along = _isVertical ? 1 : 0, across = 1 - along;
  Rect rect = node.LocalRect();
  Vec2 room = rect.Size() - Vec2(Around.Left + Around.Right, Around.Top + Around.Bottom);
  Items found(node);
  std::vector<Item>& items = found.All();
  if (items.empty()) return;
  Measure(items, _isVertical, room, Spacing[along]);
  float used = Spacing[along] * static_cast<float>(items.size() - 1);
  for (const Item& item : items) used += item.Size[along];
  // Content that is too long starts at the upper or left edge and runs over the far one, whatever
  // the alignment.
  const float left = std::max(room[along] - used, 0.0f);
  Vec2 corner(Around.Left, Around.Top);
  // Alignment.y is 1 at the top, while corners count downwards, so it is turned round.
  corner[along] += left * (_isVertical ? 1 - Alignment.y : Alignment.x);
  for (Item& item : items) {
    if (StretchesChildren) item.Size[across] = room[across];
    Vec2 at = corner;
    // This may be negative: a child of 120 in a room of 100, in the middle, begins at -10 and
    // sticks out on both sides.
    at[across] += (room[across] - item.Size[across]) * (_isVertical ? Alignment.x : 1 - Alignment.y);
    Put(*item.Node, at, item.Size);
    corner[along] += item.Size[along] + Spacing[along];
  }
}

bool LinearLayout::SetField(std::string_view name, std::string_view value) {
  if (name != "stretch") return LayoutGroup::SetField(name, value);
  StretchesChildren = Fields::Flag(value);
  return true;
}

int GridLayout::Columns(float width) const {
  if (FixedColumns > 0) return FixedColumns;
  float room = width - Around.Left - Around.Right + Spacing.x;
  // The last column needs no gap, so one gap is added to the room: 320 wide with cells of 100 and
  // gaps of 10 gives 330 / 110 = 3. The 0.01 makes up for rounding. Never less than 1, as callers
  // divide by it.
  return std::max(static_cast<int>((room + 0.01f) / (CellSize.x + Spacing.x)), 1);
}

Vec2 GridLayout::PreferredSize(RectNode& node, float width) {
  int count = static_cast<int>(Items(node).All().size());
  // Without a width everything stands in one row. Rows are rounded up: 7 children in 3 columns
  // need 3. An empty grid has 0 rows and only its padding.
  int columns = width > 0 || FixedColumns > 0 ? Columns(width) : std::max(count, 1),
      rows = (count + columns - 1) / columns;
  auto extent = [](int n, float cell, float gap) { return n > 0 ? n * (cell + gap) - gap : 0.0f; };
  return {extent(std::min(columns, count), CellSize.x, Spacing.x) + Around.Left + Around.Right,
          extent(rows, CellSize.y, Spacing.y) + Around.Top + Around.Bottom};
}

void GridLayout::Arrange(RectNode& node) {
  Items found(node);
  std::vector<Item>& items = found.All();
  float width = node.LocalRect().Width;
  int columns = Columns(width);
  // Counts a full row even if there are fewer children, so that a short row starts where a full
  // one would.
  float used = columns * (CellSize.x + Spacing.x) - Spacing.x + Around.Left + Around.Right;
  float start = Around.Left + std::max(width - used, 0.0f) * Alignment.x;
  const int count = static_cast<int>(items.size()), rows = (count + columns - 1) / columns;
  const float high = rows * (CellSize.y + Spacing.y) - Spacing.y + Around.Top + Around.Bottom;
  const float top = Around.Top + std::max(node.LocalRect().Height - high, 0.0f) * (1 - Alignment.y);
  // Child 7 of a grid with 3 columns goes to column 1 of row 2, both counted from 0.
  for (int i = 0; i < count; ++i)
    Put(*items[i].Node,
        {start + (i % columns) * (CellSize.x + Spacing.x), top + (i / columns) * (CellSize.y + Spacing.y)}, CellSize);
}

bool GridLayout::SetField(std::string_view name, std::string_view value) {
  if (name == "cell") {
    auto n = Fields::Numbers(value, 2, 2);
    CellSize = {n[0], n[1]};
  } else if (name == "columns") {
    FixedColumns = Fields::Whole(value);
  } else {
    return LayoutGroup::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
