/*
 * Holds the wanted place of a rectangle as plain numbers and answers where it lies now. The
 * setters change anchors, pivot, position and size, whereas LocalRect and the queries built on it
 * read the size of the last layout and the object's pose. A new size therefore does not show in
 * them until a layout has run.
 */
#include "engine/ui/RectNode.h"

#include <algorithm>

#include "engine/scene/SceneObject.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {

RectNode& RectNode::Of(SceneObject& object) {
  Ref<RectNode> found = object.Find<RectNode>();
  return found ? *found : *object.Add<RectNode>();
}

void RectNode::SetAnchors(Vec2 min, Vec2 max) {
  _anchorMin = min;
  _anchorMax = max;
}
void RectNode::SetPivot(Vec2 pivot) { _pivot = pivot; }
void RectNode::SetAnchoredPosition(Vec2 position) { _position = position; }
void RectNode::SetSize(Vec2 size) { _size = size; }
// Turns two corner offsets into size and position for the present pivot. Stretch(10) with a middle
// pivot gives size -20 and position 10 - 20 * 0.5 = 0.
void RectNode::SetOffsets(Vec2 min, Vec2 max) {
  _size = max - min;
  _position = min + _size * _pivot;
}
void RectNode::Stretch(float inset) {
  SetAnchors(Vec2(0), Vec2(1));
  SetOffsets(Vec2(inset), Vec2(-inset));
}

Rect RectNode::LocalRect() const {
  Vec2 corner = -_pivot * _actualSize;
  return {corner.x, corner.y, _actualSize.x, _actualSize.y};
}

std::array<Vec3, 4> RectNode::WorldCorners() const {
  Rect r = LocalRect();
  const Transform& pose = Pose();
  return {pose.TransformPoint({r.X, r.Y, 0}), pose.TransformPoint({r.X, r.Y + r.Height, 0}),
          pose.TransformPoint({r.X + r.Width, r.Y + r.Height, 0}), pose.TransformPoint({r.X + r.Width, r.Y, 0})};
}

Rect RectNode::PixelRect() const {
  auto corners = WorldCorners();
  Vec2 low(corners[0]), high(corners[0]);
  // A turned rectangle can have any corner outermost, so all four are compared.
  for (const Vec3& c : corners) {
    low = {std::min(low.x, c.x), std::min(low.y, c.y)};
    high = {std::max(high.x, c.x), std::max(high.y, c.y)};
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

bool RectNode::Overlaps(const RectNode& other) const { return PixelRect().Overlaps(other.PixelRect()); }

Vec2 RectNode::ToLocal(Vec2 screenPoint) const { return Vec2(Pose().InverseTransformPoint(Vec3(screenPoint, 0))); }

}  // namespace Qel::Engine
