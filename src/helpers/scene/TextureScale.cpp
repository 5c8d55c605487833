#include "helpers/scene/TextureScale.h"

#include <algorithm>
#include <stdexcept>

namespace Qel::Quarvo::TextureScale {

Engine::Bitmap Bilinear(const Engine::Bitmap& picture, int width, int height, Vector2i crop, bool alpha01) {
  int left = std::max(crop.x, 0), bottom = std::max(crop.z, 0);
  int cutWidth = picture.Width() - 2 * left, cutHeight = picture.Height() - 2 * bottom;
  if (cutWidth < 1 || cutHeight < 1 || width < 1 || height < 1)
    throw std::invalid_argument("Nothing is left of the picture");
  Engine::Bitmap cut = picture.Cut(left, bottom, cutWidth, cutHeight);
  if (alpha01 && cut.Channels() == 4)
    for (size_t i = 3; i < cut.Pixels().size(); i += 4) cut.Pixels()[i] = cut.Pixels()[i] ? 255 : 0;
  return cut.Resize(width, height);
}

}  // namespace Qel::Quarvo::TextureScale
