/*
 * Ties the bar to the view in both directions. Late in each frame it compares the lengths of view
 * and content along its axis, sizes the handle and takes over the view's position as its value. A
 * value that comes from elsewhere, such as a drag, goes back to the view through OnValue.
 * _isFollowing keeps the first direction from setting off the second.
 */
#include "engine/ui/Scrollbar.h"

#include <algorithm>
#include <utility>

#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"

namespace Qel::Engine {

void Scrollbar::OnLateUpdate() {
  const ObjectRef parent = Object().Parent();
  const Ref<ScrollView> view = parent ? parent->Find<ScrollView>() : Ref<ScrollView>();
  const Ref<RectNode> content = view ? view->Content() : Ref<RectNode>();
  if (!content) return;
  const int axis = IsVertical ? 1 : 0;
  const float shown = parent->Find<RectNode>()->LocalRect().Size()[axis];
  const float whole = content->LocalRect().Size()[axis];
  const bool isNeeded = whole > shown + 1;
  if (isNeeded != _isNeeded) {
    _isNeeded = isNeeded;
    for (int i = 0; i < Object().ChildCount(); ++i) Object().ChildAt(i)->SetActive(isNeeded);
    // Trades the width for the kept one, so the same call hides and restores: a bar 20 wide
    // becomes 0 and keeps 20, and the next change gives the 20 back. It may therefore run only
    // when _isNeeded changes.
    const auto swapWidth = [across = 1 - axis](RectNode& node, float& kept) {
      Vec2 size = node.Size();
      std::swap(size[across], kept);
      node.SetSize(size);
    };
    swapWidth(*Object().Find<RectNode>(), _width);  // else it would still take the clicks on what lies there now
    if (content->AnchorMin()[1 - axis] != content->AnchorMax()[1 - axis]) swapWidth(*content, _room);
  }
  SetHandleShare(isNeeded ? std::max(shown / whole, 0.1f) : 1);
  // During a press the finger leads; the view's position would pull the handle away from it.
  if (IsPressed()) return;
  _isFollowing = true;
  SetValue(view->Position()[axis]);
  _isFollowing = false;
}

void Scrollbar::OnValue() {
  const ObjectRef parent = _isFollowing ? ObjectRef() : Object().Parent();
  const Ref<ScrollView> view = parent ? parent->Find<ScrollView>() : Ref<ScrollView>();
  if (!view) return;
  Vec2 position = view->Position();
  position[IsVertical ? 1 : 0] = Value();
  view->SetVelocity(Vec2(0));
  view->SetPosition(position);
}

}  // namespace Qel::Engine
