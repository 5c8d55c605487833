// Helpers for the places and sizes of controls, and setters that do nothing when nothing changes. Main thread.
#pragma once

#include <string>

#include "engine/base/Geometry.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"

namespace Qel::Engine {
class InputField;
}

namespace Qel::Quarvo {

// --- Places on the screen, in pixels
int CountCornersVisibleFrom(const Engine::RectNode& node);  // 0..4 on the screen
int CountCornersVisibleFromOther(const Engine::RectNode& node, const Engine::Rect& bounds);
inline bool IsFullyVisibleFrom(const Engine::RectNode& node) { return CountCornersVisibleFrom(node) == 4; }
inline bool IsFullyVisibleFromOther(const Engine::RectNode& node, const Engine::Rect& bounds) {
  return CountCornersVisibleFromOther(node, bounds) == 4;
}
inline bool IsVisibleFrom(const Engine::RectNode& node) { return CountCornersVisibleFrom(node) > 0; }

bool Contains(const Engine::Rect& outer, const Engine::Rect& inner);  // touching borders are inside
bool AnyCornerIsInside(const Engine::Rect& of, const Engine::Rect& in);
bool IntersectsWith(const Engine::Rect& a, const Engine::Rect& b);  // a corner of one lies in the other
Engine::Rect ToRect(const Engine::RectNode& node);
inline bool Contains(const Engine::RectNode& outer, const Engine::RectNode& inner) {
  return Contains(ToRect(outer), ToRect(inner));
}
inline bool IntersectsWith(const Engine::RectNode& a, const Engine::RectNode& b) {
  return IntersectsWith(ToRect(a), ToRect(b));
}

// --- Rectangles, in units. Places are in the space of the parent, from its pivot.
void SetPivotAndAnchors(Engine::RectNode& node, Engine::Vec2 point);
void SetPivot(Engine::RectNode& node, Engine::Vec2 pivot);  // the control stays where it is seen
void SetPositionOfPivot(Engine::RectNode& node, Engine::Vec2 place);
void SetLeftBottomPosition(Engine::RectNode& node, Engine::Vec2 place);
void SetLeftTopPosition(Engine::RectNode& node, Engine::Vec2 place);
void SetRightBottomPosition(Engine::RectNode& node, Engine::Vec2 place);
void SetRightTopPosition(Engine::RectNode& node, Engine::Vec2 place);
void SetSize(Engine::RectNode& node, Engine::Vec2 size);  // grows around its pivot, whatever its anchors
void SetWidth(Engine::RectNode& node, float width);
void SetHeight(Engine::RectNode& node, float height);
inline Engine::Vec2 GetSize(const Engine::RectNode& node) { return node.LocalRect().Size(); }
inline float GetWidth(const Engine::RectNode& node) { return GetSize(node).x; }
inline float GetHeight(const Engine::RectNode& node) { return GetSize(node).y; }
inline void SetDefaultScale(Engine::RectNode& node) { node.Pose().SetLocalScale(Engine::Vec3(1)); }

// The place above a touch that the thumb does not cover, in units from the middle of the control. Takes pixels.
Engine::Vec2 AboveThumb(const Engine::RectNode& control, Engine::Vec2 touch);

// --- The edges of the display
void AdjustRectTransformForBanner(Engine::RectNode& node);        // puts its top below the advert, while one is shown
inline void AdjustRectTransformForSafeArea(Engine::RectNode&) {}  // for notches, which no desktop has

// --- Setters that act only on a real change
inline void SetEnabled(const Engine::ObjectRef& object, bool value) {
  if (object && object->IsActive() != value) object->SetActive(value);
}
template <class C>
void SetEnabled(const Engine::Ref<C>& component, bool value) {
  if (component) SetEnabled(Engine::ObjectRef(&component->Object()), value);
}
void SetState(Engine::InputField& field, bool isInteractable);  // pales the text of an inactive field

// A validator for fields. Refuses emojis and whatever else the font does not have.
char32_t OnlyPlainLetters(const std::string& text, int index, char32_t added);

}  // namespace Qel::Quarvo
