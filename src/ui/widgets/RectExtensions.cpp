/*
 * Helpers that compare rectangles, move and size UI nodes, and set up text fields. They keep no
 * state of their own. The four corner setters all end in SetPositionOfPivot, and SetWidth and
 * SetHeight in SetSize, so a change to either of these reaches all that build on it.
 */
#include "ui/widgets/RectExtensions.h"

#include <algorithm>

#include "engine/platform/Device.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Ui.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

using Engine::Rect;
using Engine::Vec2;

// --- Places on the screen

int CountCornersVisibleFrom(const Engine::RectNode& node) {
  const Engine::PixelSize size = Engine::Screen::Size();
  return CountCornersVisibleFromOther(node, {0, 0, float(size.Width), float(size.Height)});
}

int CountCornersVisibleFromOther(const Engine::RectNode& node, const Rect& bounds) {
  const auto corners = node.WorldCorners();
  return int(std::ranges::count_if(corners, [&](const Engine::Vec3& c) { return bounds.Contains(Vec2(c)); }));
}

bool Contains(const Rect& outer, const Rect& inner) {
  return outer.X <= inner.X && outer.Max().x >= inner.Max().x && outer.Y <= inner.Y && outer.Max().y >= inner.Max().y;
}

bool AnyCornerIsInside(const Rect& of, const Rect& in) {
  const Vec2 low = of.Min(), high = of.Max();
  return in.Contains(low) || in.Contains(high) || in.Contains({low.x, high.y}) || in.Contains({high.x, low.y});
}

// Both directions are needed: when `a` encloses `b`, no corner of `a` lies in `b`, but those of
// `b` lie in `a`.
bool IntersectsWith(const Rect& a, const Rect& b) { return AnyCornerIsInside(a, b) || AnyCornerIsInside(b, a); }

Rect ToRect(const Engine::RectNode& node) {
  const auto corners = node.WorldCorners();
  // Corners 0 and 2 are opposite ones, left bottom and right top, so their difference is the size.
  const Vec2 low(corners[0]), size = Vec2(corners[2]) - low;
  return {low.x, low.y, size.x, size.y};
}

// --- Sizes and places of rectangles

void SetPivotAndAnchors(Engine::RectNode& node, Vec2 point) {
  node.SetPivot(point);
  node.SetAnchors(point, point);
}

// Changes the pivot while the rectangle stays where it is seen. At a width of 200 and scale 1,
// going from pivot x 0 to 0.5 moves the pivot by 100, so the anchored position grows by 100. The
// shift is scaled and rotated because that position counts in the parent's space.
void SetPivot(Engine::RectNode& node, Vec2 pivot) {
  const Vec2 moved = (pivot - node.Pivot()) * node.LocalRect().Size() * Vec2(node.Pose().LocalScale());
  node.SetPivot(pivot);
  node.SetAnchoredPosition(node.AnchoredPosition() + Vec2(node.Pose().LocalRotation() * Engine::Vec3(moved, 0)));
}

// `place` is in the parent's local space, while an anchored position counts from a point between
// the anchors. In a parent 400 wide that begins at x = -200, with both anchors at 0, place 50
// becomes 50 + 200 - 0 = 250. Without a parent nothing happens.
void SetPositionOfPivot(Engine::RectNode& node, Vec2 place) {
  const Engine::ObjectRef parent = node.Object().Parent();
  if (!parent) return;
  const Rect ground = Engine::RectNode::Of(*parent).LocalRect();
  const Vec2 anchor = node.AnchorMin() + (node.AnchorMax() - node.AnchorMin()) * node.Pivot();
  node.SetAnchoredPosition(place - ground.Min() - anchor * ground.Size());
}

namespace {

// Puts a corner of the rectangle at a place: 0 is left and bottom, 1 is right and top.
void PutCorner(Engine::RectNode& node, Vec2 corner, Vec2 place) {
  // For the right edge of a node 100 wide with pivot 0.5, the pivot goes to place + (0.5 - 1) *
  // 100, 50 left of it.
  SetPositionOfPivot(node, place + (node.Pivot() - corner) * node.LocalRect().Size());
}

}  // namespace

void SetLeftBottomPosition(Engine::RectNode& node, Vec2 place) { PutCorner(node, {0, 0}, place); }
void SetLeftTopPosition(Engine::RectNode& node, Vec2 place) { PutCorner(node, {0, 1}, place); }
void SetRightBottomPosition(Engine::RectNode& node, Vec2 place) { PutCorner(node, {1, 0}, place); }
void SetRightTopPosition(Engine::RectNode& node, Vec2 place) { PutCorner(node, {1, 1}, place); }

// Shares the growth out by the pivot, which therefore stays in place. From 100 to 160 wide with
// pivot 0.25, the left offset falls by 15 and the right one rises by 45. Offsets also work where
// the anchors are apart.
void SetSize(Engine::RectNode& node, Vec2 size) {
  const Vec2 grown = size - node.LocalRect().Size();
  node.SetOffsets(node.OffsetMin() - grown * node.Pivot(), node.OffsetMax() + grown * (Vec2(1) - node.Pivot()));
}
void SetWidth(Engine::RectNode& node, float width) { SetSize(node, {width, GetHeight(node)}); }
void SetHeight(Engine::RectNode& node, float height) { SetSize(node, {GetWidth(node), height}); }

Engine::Vec2 AboveThumb(const Engine::RectNode& control, Engine::Vec2 touch) {
  constexpr float THUMB = 15 / 25.4f;  // inches
  constexpr float EDGE = 24;           // units
  const float top = float(Engine::Screen::Size().Height) - EDGE * Engine::Ui::ScaleFactor();
  // Counts in pixels: at 254 per inch the 15 mm are 150 pixels. Near the top of the screen the
  // point stops at the edge margin.
  touch.y = std::min(touch.y + THUMB * Engine::Device::Info().PixelsPerInch, top);
  // The result counts from the middle of the control, not from its pivot.
  return control.ToLocal(touch) - control.LocalRect().Center();
}

void AdjustRectTransformForBanner(Engine::RectNode& node) {
  // Offsets count upwards from the anchor, so the minus lowers the top edge by the banner's
  // height.
  node.SetOffsets(node.OffsetMin(), {node.OffsetMax().x, -UIManager::Instance().BannerSizeInCanvasPixels()});
}

// --- Text fields

char32_t OnlyPlainLetters(const std::string&, int, char32_t added) {
  // Letters beyond 16 bits, such as most emoji, are answered with U'\0'.
  constexpr char32_t LAST_PLAIN_LETTER = 0xFFFF;
  return added > LAST_PLAIN_LETTER ? U'\0' : added;
}

void SetState(Engine::InputField& field, bool isInteractable) {
  constexpr float PALE = 0.5f;
  field.SetInteractable(isInteractable);
  for (int i = 0; i < field.Object().ChildCount(); ++i) {
    const Engine::ObjectRef part = field.Object().ChildAt(i);
    // The canvas is added once and found again on later calls; the alpha is set on direct
    // children, not on the field itself.
    auto canvas = part->Find<Engine::Canvas>();
    if (!canvas) canvas = part->Add<Engine::Canvas>();
    canvas->Alpha = isInteractable ? 1 : PALE;
  }
}

}  // namespace Qel::Quarvo
