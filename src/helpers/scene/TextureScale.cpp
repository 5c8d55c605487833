/*
 * Trims a picture evenly and brings the rest to the wanted size, either mixing neighbouring pixels
 * or picking single ones; both ways share the same cut and its checks.
 */
#include "helpers/scene/TextureScale.h"

#include <algorithm>
#include <stdexcept>

namespace Qel::Quarvo::TextureScale {

namespace {

Engine::Bitmap Cut(const Engine::Bitmap& picture, int width, int height, Vector2i crop, bool alpha01) {
  // A negative crop counts as 0. A width of 100 with a crop of 10 leaves 80, as both sides lose
  // it.
  int left = std::max(crop.x, 0), bottom = std::max(crop.z, 0);
  int cutWidth = picture.Width() - 2 * left, cutHeight = picture.Height() - 2 * bottom;
  if (cutWidth < 1 || cutHeight < 1 || width < 1 || height < 1)
    throw std::invalid_argument("Nothing is left of the picture");
  Engine::Bitmap cut = picture.Cut(left, bottom, cutWidth, cutHeight);
  // Alpha is every fourth byte. Values from 1 to 255 become 255 before the resize, which may still
  // mix new ones in between.
  if (alpha01 && cut.Channels() == 4)
    for (size_t i = 3; i < cut.Pixels().size(); i += 4) cut.Pixels()[i] = cut.Pixels()[i] ? 255 : 0;
  return cut;
}

}  // namespace

Engine::Bitmap Bilinear(const Engine::Bitmap& picture, int width, int height, Vector2i crop, bool alpha01) {
  return Cut(picture, width, height, crop, alpha01).Resize(width, height);
}

Engine::Bitmap Point(const Engine::Bitmap& picture, int width, int height, Vector2i crop, bool alpha01) {
  const Engine::Bitmap cut = Cut(picture, width, height, crop, alpha01);
  Engine::Bitmap scaled(width, height, {}, cut.Channels());
  // Scaling 4 columns to 2 picks columns 0 and 2. Rounding down keeps the index inside the cut,
  // and 64 bits keep the product from overflowing.
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++)
      scaled.Set(x, y, cut.At(int(int64_t{x} * cut.Width() / width), int(int64_t{y} * cut.Height() / height)));
  return scaled;
}

}  // namespace Qel::Quarvo::TextureScale
