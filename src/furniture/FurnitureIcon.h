// How the pictures of models look. Any thread.
#pragma once

#include "engine/assets/Bitmap.h"

namespace Qel::Quarvo {

// The picture of a model with a dark line around it, as all icons have. The line needs this much room.
constexpr int FURNITURE_OUTLINE = 3;  // pixels
Engine::Bitmap OutlineFurnitureIcon(const Engine::Bitmap& picture);

}  // namespace Qel::Quarvo
