#include "engine/ui/ScrollView.h"

#include <algorithm>
#include <cmath>

#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {
namespace {

constexpr float KEPT_PER_SECOND = 0.135f;  // share of the scrolling speed left a second after the finger lets go
constexpr float UNITS_PER_NOTCH = 120, SLOWEST = 10;
constexpr float HALF_FORGOTTEN = 0.03f;  // s: half-life of the measured speed of a dragging finger

}  // namespace

void ScrollView::OnCreate() { Object().Add<RectMask>(); }

Ref<RectNode> ScrollView::Content() const {
  ObjectRef first = Object().ChildAt(0);
  return first ? first->Find<RectNode>() : Ref<RectNode>();
}

Vec2 ScrollView::Room() const {
  Ref<RectNode> content = Content();
  Ref<RectNode> own = Object().Find<RectNode>();
  if (!content || !own) return Vec2(0);
  Vec2 room = content->LocalRect().Size() - own->LocalRect().Size();
  return {IsHorizontal ? std::max(room.x, 0.0f) : 0, IsVertical ? std::max(room.y, 0.0f) : 0};
}

// The content hangs from the upper left corner of the view; its offset says how far it has been moved.
Vec2 ScrollView::Position() const {
  Ref<RectNode> content = Content();
  Vec2 room = Room();
  if (!content) return {0, 1};
  Vec2 moved(content->OffsetMin().x, content->OffsetMax().y);
  return {room.x > 0 ? std::clamp(-moved.x / room.x, 0.0f, 1.0f) : 0,
          room.y > 0 ? 1 - std::clamp(moved.y / room.y, 0.0f, 1.0f) : 1};
}

void ScrollView::SetPosition(Vec2 position) {
  Vec2 room = Room(), now = Position();
  Move({(now.x - position.x) * room.x, (now.y - position.y) * room.y});
}

void ScrollView::ShowBottom() {
  if (const Ref<RectNode> own = Object().Find<RectNode>()) Ui::RebuildNow(*own);
  SetPosition({Position().x, 0});
}

void ScrollView::Reveal(const RectNode& node) {
  const Ref<RectNode> own = Object().Find<RectNode>();
  if (!own) return;
  const Rect part = node.PixelRect(), view = own->PixelRect();
  Vec2 by(0);
  for (int i = 0; i < 2; ++i) {
    const float over = part.Max()[i] - view.Max()[i], under = view.Min()[i] - part.Min()[i];
    if (over > 0 && under > 0) continue;  // larger than the view, and fills it
    by[i] = over > 0 ? -over : std::max(under, 0.0f);
  }
  if (by == Vec2(0)) return;
  _velocity = Vec2(0);
  Move(by / Ui::ScaleFactor());
}

void ScrollView::Move(Vec2 by) {
  Ref<RectNode> content = Content();
  if (!content) return;
  Vec2 room = Room(), moved(content->OffsetMin().x, content->OffsetMax().y);
  Vec2 next(IsHorizontal ? std::clamp(moved.x + by.x, -room.x, 0.0f) : moved.x,
            IsVertical ? std::clamp(moved.y + by.y, 0.0f, room.y) : moved.y);
  if (next.x != moved.x + by.x) _velocity.x = 0;
  if (next.y != moved.y + by.y) _velocity.y = 0;
  if (next == moved) return;
  content->SetAnchoredPosition(content->AnchoredPosition() + next - moved);
  Moved.Raise(Position());
}

// What cannot be scrolled leaves the press to what lies on it.
bool ScrollView::TakesDrags(Vec2 way) const { return Room() != Vec2(0) && !IsStillClick(way); }

void ScrollView::OnDragBegin(int finger, Vec2 pixel) {
  _isDragged = true;
  _velocity = _dragged = Vec2(0);
  Control::OnDragBegin(finger, pixel);
}

void ScrollView::OnDrag(int, Vec2, Vec2 delta) {
  const Vec2 by = delta / Ui::ScaleFactor();
  Move(by);
  _dragged += by;  // a fast mouse reports many moves in a frame
}

// Follows the speed of a finger: one that rests before it lifts stops the list.
void ScrollView::FollowDrag() {
  const float kept = std::exp2(-Time::Delta() / HALF_FORGOTTEN);
  if (Time::Delta() > 0) _velocity = _velocity * kept + _dragged / Time::Delta() * (1 - kept);
  _dragged = Vec2(0);
}

void ScrollView::OnDragEnd(int finger, Vec2 pixel) {
  if (_dragged != Vec2(0)) FollowDrag();
  _isDragged = false;
  Control::OnDragEnd(finger, pixel);
}

bool ScrollView::OnScroll(Vec2 notches) {
  Vec2 room = Room();
  if (room == Vec2(0)) return false;
  _velocity = Vec2(0);
  Move(room.y > 0 ? Vec2(notches.x, -notches.y) * UNITS_PER_NOTCH : Vec2(notches.y, 0) * UNITS_PER_NOTCH);
  return true;
}

void ScrollView::OnLateUpdate() {
  if (_isDragged) return FollowDrag();
  if (!HasInertia || _velocity == Vec2(0)) {
    Move(Vec2(0));  // back into bounds when the content has shrunk
    return;
  }
  Move(_velocity * Time::Delta());
  _velocity *= std::pow(KEPT_PER_SECOND, Time::Delta());
  if (SquaredLength(_velocity) < SLOWEST * SLOWEST) _velocity = Vec2(0);
}

bool ScrollView::SetField(std::string_view name, std::string_view value) {
  if (name == "horizontal")
    IsHorizontal = Fields::Flag(value);
  else if (name == "vertical")
    IsVertical = Fields::Flag(value);
  else if (name == "inertia")
    HasInertia = Fields::Flag(value);
  else
    return Control::SetField(name, value);
  return true;
}

}  // namespace Qel::Engine
