// A picture in the making. Unlike in the engine, rows run from the top, as the pixel maps are written.
#pragma once

#include <string>
#include <vector>

#include "engine/assets/Bitmap.h"

namespace Qel::Quarvo {

struct Pixmap {
  using Rgba8 = Engine::Rgba8;
  static constexpr int CELL = 16;  // side of a tile and of an icon
  static constexpr Rgba8 CLEAR{0, 0, 0, 0};

  int Width = 0, Height = 0;
  std::vector<Rgba8> Pixels;

  Pixmap() = default;
  Pixmap(int width, int height, Rgba8 fill = CLEAR)
      : Width(width), Height(height), Pixels(size_t(width * height), fill) {}

  // The pixel at a place. Every edge meets the opposite one, as on a wall of tiles.
  Rgba8& At(int x, int y) { return Pixels[IndexOf(x, y)]; }
  Rgba8 At(int x, int y) const { return Pixels[IndexOf(x, y)]; }
  bool IsInside(int x, int y) const { return x >= 0 && y >= 0 && x < Width && y < Height; }
  bool IsSeen(int x, int y) const { return IsInside(x, y) && At(x, y).A > 0; }

  void Paste(const Pixmap& from, int x, int y);  // clear pixels of `from` leave what is there; wraps around
  Pixmap Cut(int x, int y, int width, int height) const;
  Pixmap Enlarged(int times) const;
  Engine::Bitmap ToBitmap() const;
  std::string Text() const;  // its size and all its bytes, to tell whether it has changed

  friend bool operator==(const Pixmap&, const Pixmap&) = default;

 private:
  static int Wrap(int i, int size) { return (i % size + size) % size; }
  size_t IndexOf(int x, int y) const { return size_t(Wrap(y, Height) * Width + Wrap(x, Width)); }
};

}  // namespace Qel::Quarvo
