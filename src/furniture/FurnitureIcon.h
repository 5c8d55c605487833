// How the pictures of models look. Any thread.
#pragma once

#include "engine/assets/Bitmap.h"

namespace Qel::Quarvo {

// With a dark line around it in its own colours, as all icons have; it needs this much room.
constexpr int FURNITURE_OUTLINE = 3;  // pixels
Engine::Bitmap OutlineFurnitureIcon(const Engine::Bitmap& picture);

}  // namespace Qel::Quarvo
