/*
 * Draws a dark line around a picture by filling its empty and soft pixels near opaque ones.
 * Reading from the picture and writing to a copy keeps new line pixels from growing further lines.
 */
#include "furniture/FurnitureIcon.h"

#include <optional>

namespace Qel::Quarvo {

Engine::Bitmap OutlineFurnitureIcon(const Engine::Bitmap& picture) {
  using Engine::Rgba8;
  // The first pixel within that distance that passes the test.
  const auto find = [&picture](int x, int y, int distance, auto passes) -> std::optional<Rgba8> {
    for (int atY = y - distance; atY <= y + distance; ++atY)
      for (int atX = x - distance; atX <= x + distance; ++atX) {
        // Places beyond the border are skipped, so they do not count as transparent.
        if (atX < 0 || atY < 0 || atX >= picture.Width() || atY >= picture.Height()) continue;
        const Rgba8 near = picture.At(atX, atY);
        if (passes(near)) return near;
      }
    return {};
  };
  Engine::Bitmap outlined = picture;
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x) {
      const Rgba8 pixel = picture.At(x, y);
      // The line also lies below soft edges, but not below glass.
      if (pixel.A == 255 || !find(x, y, 1, [](Rgba8 near) { return near.A == 0; })) continue;
      // Takes the first opaque pixel in reading order, not the nearest.
      const auto colour = find(x, y, FURNITURE_OUTLINE, [](Rgba8 near) { return near.A == 255; });
      if (!colour) continue;
      // Lays the pixel over 30 % of the found colour: 100 with alpha 128 over 200 gives (60 * 127
      // + 100 * 128) / 255 = 80.
      const auto mix = [&](int line, int over) {
        return uint8_t((line * 3 / 10 * (255 - pixel.A) + over * pixel.A) / 255);
      };
      outlined.Set(x, y, {mix(colour->R, pixel.R), mix(colour->G, pixel.G), mix(colour->B, pixel.B), 255});
    }
  return outlined;
}

}  // namespace Qel::Quarvo
