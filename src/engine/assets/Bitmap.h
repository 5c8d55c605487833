// A picture in memory. Rows run from the bottom to the top, as everywhere in the engine. Plain data, any thread.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/Color.h"

namespace Qel::Engine {

class Bitmap {
 public:
  Bitmap() = default;
  Bitmap(int width, int height, Rgba8 fill = {0, 0, 0, 0}, int channels = 4);  // channels: 4 = RGBA8, 3 = RGB8

  // By content: PNG or JPEG; nothing when it is neither, damaged or larger than a screen of 8K. Safe against any input.
  static std::optional<Bitmap> Decode(std::span<const std::byte> file);
  std::vector<std::byte> EncodePng() const;
  std::vector<std::byte> EncodeJpeg(int quality = 75) const;  // 1..100; drops alpha

  int Width() const { return _width; }
  int Height() const { return _height; }
  int Channels() const { return _channels; }
  bool IsEmpty() const { return _pixels.empty(); }
  std::span<uint8_t> Pixels() { return _pixels; }
  std::span<const uint8_t> Pixels() const { return _pixels; }

  Rgba8 At(int x, int y) const;  // the place must lie inside
  void Set(int x, int y, Rgba8 color);

  Bitmap Resize(int width, int height) const;             // bilinear
  Bitmap Cut(int x, int y, int width, int height) const;  // what lies outside is clear
  void Paste(const Bitmap& from, int x, int y);           // replaces; what lies outside is left out
  Bitmap WithChannels(int channels) const;

 private:
  static std::optional<Bitmap> DecodePng(std::span<const std::byte> file);
  static std::optional<Bitmap> DecodeJpeg(std::span<const std::byte> file);

  int _width = 0, _height = 0, _channels = 4;
  std::vector<uint8_t> _pixels;
};

}  // namespace Qel::Engine
