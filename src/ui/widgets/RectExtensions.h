// Where controls lie, and small changes that do nothing when nothing changes. Main thread.
#pragma once

#include <string>

#include "engine/base/Geometry.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

// --- Places on the screen, in pixels
int CountCornersVisible(const Engine::RectNode& node);  // 0..4 on the screen
int CountCornersVisible(const Engine::RectNode& node, const Engine::Rect& bounds);
inline bool IsFullyVisible(const Engine::RectNode& node) { return CountCornersVisible(node) == 4; }
inline bool IsVisible(const Engine::RectNode& node) { return CountCornersVisible(node) > 0; }

bool Contains(const Engine::Rect& outer, const Engine::Rect& inner);  // touching borders are inside
bool IntersectsWith(const Engine::Rect& a, const Engine::Rect& b);    // a corner of one lies in the other

// --- Rectangles
void SetPivotAndAnchors(Engine::RectNode& node, Engine::Vec2 point);
void SetPivotInPlace(Engine::RectNode& node, Engine::Vec2 pivot);  // what is seen stays where it is
void SetActualSize(Engine::RectNode& node, Engine::Vec2 size);     // grows around its pivot, whatever its anchors

// --- Only on a real change
inline void SetEnabled(const Engine::ObjectRef& object, bool value) {
  if (object && object->IsActive() != value) object->SetActive(value);
}
template <class C>
void SetEnabled(const Engine::Ref<C>& component, bool value) {
  if (component) SetEnabled(Engine::ObjectRef(&component->Object()), value);
}

}  // namespace Qel::Quarvo
