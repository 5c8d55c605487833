/*
 * Keeps each visual in the list of its RectNode from creation to destruction, which is the list
 * that layout measures and painting draws.
 */
#include "engine/ui/Visual.h"

#include <stdexcept>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {

void Visual::OnCreate() {
  _node = &RectNode::Of(Object());
  UiAccess::Visuals(*_node).push_back(this);
}

void Visual::OnDestroy() {
  if (Object().Find<RectNode>()) std::erase(UiAccess::Visuals(*_node), this);  // else the object is being destroyed
}

void Visual::SetTint(Color tint) {
  // An unchanged tint ends here, so OnTint runs for real changes alone.
  if (_tint == tint) return;
  _tint = tint;
  OnTint();
}

Vec2 Visual::PreferredSize(float) { return Vec2(0); }

// False means that the name is unknown here and another component may be asked; a bad colour
// throws.
bool Visual::SetField(std::string_view name, std::string_view value) {
  if (name == "color") {
    std::optional<Rgba8> color = ReadColor(value);
    if (!color) throw std::runtime_error("\"" + std::string(value) + "\" is no colour");
    SetTint(*color);
  } else if (name == "touch") {
    TakesTouches = Fields::Flag(value);
  } else {
    return false;
  }
  return true;
}

}  // namespace Qel::Engine
