// What a player would stumble over on a screen that is open.
#pragma once

#include <string>
#include <vector>

#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

// Texts that do not fit; pictures that leave their button; controls that overlap, leave the window, are too small for a
// finger or cannot be reached with the arrow keys. A line for each.
std::vector<std::string> FaultsOf(const Engine::ObjectRef& screen);
std::vector<std::string> TextFaultsOf(const Engine::ObjectRef& screen);  // the first of these alone

}  // namespace Qel::Quarvo
