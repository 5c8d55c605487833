#include "ui/widgets/RectExtensions.h"

#include <algorithm>

#include "engine/platform/Screen.h"

namespace Qel::Quarvo {

using Engine::Rect;
using Engine::Vec2;

int CountCornersVisible(const Engine::RectNode& node) {
  const Engine::PixelSize size = Engine::Screen::Size();
  return CountCornersVisible(node, {0, 0, float(size.Width), float(size.Height)});
}

int CountCornersVisible(const Engine::RectNode& node, const Rect& bounds) {
  const auto corners = node.WorldCorners();
  return int(std::ranges::count_if(corners, [&](const Engine::Vec3& c) { return bounds.Contains(Vec2(c)); }));
}

bool Contains(const Rect& outer, const Rect& inner) {
  return outer.X <= inner.X && outer.Max().x >= inner.Max().x && outer.Y <= inner.Y && outer.Max().y >= inner.Max().y;
}

bool IntersectsWith(const Rect& a, const Rect& b) {
  const auto hasCornerIn = [](const Rect& one, const Rect& other) {
    const Vec2 low = one.Min(), high = one.Max();
    return other.Contains(low) || other.Contains(high) || other.Contains({low.x, high.y}) ||
           other.Contains({high.x, low.y});
  };
  return hasCornerIn(a, b) || hasCornerIn(b, a);
}

void SetPivotAndAnchors(Engine::RectNode& node, Vec2 point) {
  node.SetPivot(point);
  node.SetAnchors(point, point);
}

void SetPivotInPlace(Engine::RectNode& node, Vec2 pivot) {
  const Vec2 moved = (pivot - node.Pivot()) * node.LocalRect().Size() * Vec2(node.Pose().LocalScale());
  node.SetPivot(pivot);
  node.SetAnchoredPosition(node.AnchoredPosition() + Vec2(node.Pose().LocalRotation() * Engine::Vec3(moved, 0)));
}

void SetActualSize(Engine::RectNode& node, Vec2 size) {
  const Vec2 grown = size - node.LocalRect().Size();
  node.SetOffsets(node.OffsetMin() - grown * node.Pivot(), node.OffsetMax() + grown * (Vec2(1) - node.Pivot()));
}

}  // namespace Qel::Quarvo
