// Makes one texture of many pictures, so that they are drawn together. Main thread.
#pragma once

#include <span>
#include <string>
#include <utility>

#include "engine/assets/Bitmap.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo::SpriteCreator {

// An atlas with a sprite for each picture, in their order. Throws std::invalid_argument when they need more than
// 2048 × 2048 pixels.
Engine::SpriteAtlasPtr PackSprites(std::span<const std::pair<std::string, Engine::Bitmap>> pictures);

}  // namespace Qel::Quarvo::SpriteCreator
