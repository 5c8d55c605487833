// Pictures in another size. Any thread.
#pragma once

#include "engine/assets/Bitmap.h"
#include "kitlo/Namespace.h"
#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo::TextureScale {

// Cuts `crop` pixels off each side, then resizes. With `alpha01` whatever is not clear becomes opaque first. Throws
// std::invalid_argument when nothing would be left.
Engine::Bitmap Bilinear(const Engine::Bitmap& picture, int width, int height, Vector2i crop = {}, bool alpha01 = false);
// Resizes without mixing colours: each pixel is one of the picture's.
Engine::Bitmap Point(const Engine::Bitmap& picture, int width, int height, Vector2i crop = {}, bool alpha01 = false);

}  // namespace Qel::Quarvo::TextureScale
