/*
 * Enters canvases in the shared state of the UI while they are active, and has a RectMask switch
 * clipping on its rectangle on and off in the same way.
 */
#include "engine/ui/Canvas.h"

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {

void Canvas::OnCreate() {
  RectNode::Of(Object());
  Object().IsNewestOnTop = true;
}
// Depends on the object being active and not on Enabled: a canvas with Enabled off stays in the
// list.
void Canvas::OnEnable() { UiAccess::State().Canvases.push_back(this); }
void Canvas::OnDisable() { std::erase(UiAccess::State().Canvases, this); }

bool Canvas::SetField(std::string_view name, std::string_view value) {
  if (name == "sortOrder")
    SortOrder = Fields::Whole(value);
  else if (name == "alpha")
    Alpha = Fields::Number(value);
  else if (name == "blocksInput")
    BlocksInput = Fields::Flag(value);
  else
    return false;
  return true;
}

void RectMask::OnEnable() { UiAccess::SetClips(RectNode::Of(Object()), true); }
void RectMask::OnDisable() {
  if (Ref<RectNode> node = Object().Find<RectNode>()) UiAccess::SetClips(*node, false);
}

}  // namespace Qel::Engine
