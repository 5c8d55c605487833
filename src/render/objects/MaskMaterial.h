// Pictures in the shape of others. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {
class RawImage;
}

namespace Qel::Quarvo {

class WorldObjects;

// The material for an image of that size that shows `main`, or a whole texture without one: only what lies under the
// opaque parts of `mask` is seen. A raw image is told which part of its texture to show.
Engine::MaterialPtr CreateMaskMaterial(WorldObjects& objects, const Engine::Sprite& mask, Engine::Vec2 size,
                                       const Engine::Sprite* main = nullptr, Engine::RawImage* rawImage = nullptr);

}  // namespace Qel::Quarvo
