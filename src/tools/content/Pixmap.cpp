/*
 * Copies, blends and converts pixel maps. Paste goes through At and so wraps around the edges,
 * while Cut asks IsInside first and leaves clear what lies outside.
 */
#include "tools/content/Pixmap.h"

#include <algorithm>

namespace Qel::Quarvo {

void Pixmap::Paste(const Pixmap& from, int x, int y) {
  for (int j = 0; j < from.Height; ++j)
    for (int i = 0; i < from.Width; ++i) {
      const Rgba8 over = from.At(i, j);
      Rgba8& under = At(x + i, y + j);
      // Nothing to blend here: an opaque pixel covers, and on a clear one the new pixel keeps its
      // own alpha.
      if (over.A == 255 || under.A == 0) {
        if (over.A > 0) under = over;
        continue;
      }
      // Adding 127 rounds to the nearest: 200 with alpha 128 over 100 gives 38427 / 255 = 150.
      auto mix = [&](int a, int b) { return uint8_t((a * over.A + b * (255 - over.A) + 127) / 255); };
      under = {mix(over.R, under.R), mix(over.G, under.G), mix(over.B, under.B), std::max(under.A, over.A)};
    }
}

Pixmap Pixmap::Cut(int x, int y, int width, int height) const {
  Pixmap part(width, height);
  for (int j = 0; j < height; ++j)
    for (int i = 0; i < width; ++i)
      if (IsInside(x + i, y + j)) part.At(i, j) = At(x + i, y + j);
  return part;
}

Pixmap Pixmap::Enlarged(int times) const {
  Pixmap large(Width * times, Height * times);
  for (int y = 0; y < large.Height; ++y)
    for (int x = 0; x < large.Width; ++x) large.At(x, y) = At(x / times, y / times);
  return large;
}

Engine::Bitmap Pixmap::ToBitmap() const {
  Engine::Bitmap bitmap(Width, Height);
  // Turns the rows over, as the engine counts them from the bottom.
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x) bitmap.Set(x, Height - 1 - y, At(x, y));
  return bitmap;
}

std::string Pixmap::Text() const {
  std::string text = std::to_string(Width) + "x" + std::to_string(Height) + " ";
  return text.append(reinterpret_cast<const char*>(Pixels.data()), Pixels.size() * sizeof(Rgba8));
}

}  // namespace Qel::Quarvo
