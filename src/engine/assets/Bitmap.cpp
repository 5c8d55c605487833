#include "engine/assets/Bitmap.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <memory>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

namespace Qel::Engine {
namespace {

constexpr int LARGEST_SIDE = 16384;  // a damaged or hostile file must not ask for gigabytes

void Append(void* context, void* data, int size) {
  auto& out = *static_cast<std::vector<std::byte>*>(context);
  auto* bytes = static_cast<const std::byte*>(data);
  out.insert(out.end(), bytes, bytes + size);
}

std::vector<uint8_t> TurnedOver(std::span<const uint8_t> pixels, int rowBytes) {
  std::vector<uint8_t> rows(pixels.size());
  size_t count = rowBytes ? pixels.size() / rowBytes : 0;
  for (size_t y = 0; y < count; ++y) std::memcpy(&rows[y * rowBytes], &pixels[(count - 1 - y) * rowBytes], rowBytes);
  return rows;
}

}  // namespace

Bitmap::Bitmap(int width, int height, Rgba8 fill, int channels)
    : _width(std::max(width, 0)),
      _height(std::max(height, 0)),
      _channels(channels),
      _pixels(static_cast<size_t>(_width) * _height * channels) {
  assert(channels == 3 || channels == 4);
  const uint8_t bytes[] = {fill.R, fill.G, fill.B, fill.A};
  for (size_t i = 0; i < _pixels.size(); i += channels) std::copy_n(bytes, channels, &_pixels[i]);
}

std::optional<Bitmap> Bitmap::Decode(std::span<const std::byte> file) {
  auto* data = reinterpret_cast<const stbi_uc*>(file.data());
  int size = static_cast<int>(std::min<size_t>(file.size(), INT32_MAX)), width = 0, height = 0, found = 0;
  if (!stbi_info_from_memory(data, size, &width, &height, &found)) return {};
  if (width > LARGEST_SIDE || height > LARGEST_SIDE) return {};
  int channels = found == 3 ? 3 : 4;
  std::unique_ptr<stbi_uc, decltype(&stbi_image_free)> pixels(
      stbi_load_from_memory(data, size, &width, &height, &found, channels), &stbi_image_free);
  if (!pixels) return {};
  Bitmap bitmap;
  bitmap._width = width;
  bitmap._height = height;
  bitmap._channels = channels;
  bitmap._pixels = TurnedOver({pixels.get(), static_cast<size_t>(width) * height * channels}, width * channels);
  return bitmap;
}

std::vector<std::byte> Bitmap::EncodePng() const {
  std::vector<std::byte> out;
  if (IsEmpty()) return out;
  std::vector<uint8_t> rows = TurnedOver(_pixels, _width * _channels);
  stbi_write_png_to_func(&Append, &out, _width, _height, _channels, rows.data(), _width * _channels);
  return out;
}

std::vector<std::byte> Bitmap::EncodeJpeg(int quality) const {
  std::vector<std::byte> out;
  if (IsEmpty()) return out;
  std::vector<uint8_t> rows = TurnedOver(_pixels, _width * _channels);
  stbi_write_jpg_to_func(&Append, &out, _width, _height, _channels, rows.data(), std::clamp(quality, 1, 100));
  return out;
}

Rgba8 Bitmap::At(int x, int y) const {
  assert(x >= 0 && y >= 0 && x < _width && y < _height);
  const uint8_t* p = &_pixels[(static_cast<size_t>(y) * _width + x) * _channels];
  return {p[0], p[1], p[2], _channels == 4 ? p[3] : uint8_t(255)};
}

void Bitmap::Set(int x, int y, Rgba8 color) {
  assert(x >= 0 && y >= 0 && x < _width && y < _height);
  const uint8_t bytes[] = {color.R, color.G, color.B, color.A};
  std::copy_n(bytes, _channels, &_pixels[(static_cast<size_t>(y) * _width + x) * _channels]);
}

Bitmap Bitmap::Resize(int width, int height) const {
  Bitmap out(width, height, {}, _channels);
  if (IsEmpty() || out.IsEmpty()) return out;
  struct Step {
    int First, Second;
    float Share;  // of the second
  };
  auto steps = [](int from, int to) {
    std::vector<Step> all(to);
    for (int i = 0; i < to; ++i) {
      float at = std::clamp((i + 0.5f) * from / to - 0.5f, 0.0f, from - 1.0f);
      int first = static_cast<int>(at);
      all[i] = {first, std::min(first + 1, from - 1), at - first};
    }
    return all;
  };
  std::vector<Step> columns = steps(_width, width), rows = steps(_height, height);
  uint8_t* to = out._pixels.data();
  for (const Step& row : rows)
    for (const Step& column : columns)
      for (int c = 0; c < _channels; ++c) {
        auto at = [&](int x, int y) { return float(_pixels[(static_cast<size_t>(y) * _width + x) * _channels + c]); };
        float low = at(column.First, row.First) * (1 - column.Share) + at(column.Second, row.First) * column.Share;
        float high = at(column.First, row.Second) * (1 - column.Share) + at(column.Second, row.Second) * column.Share;
        *to++ = static_cast<uint8_t>(low * (1 - row.Share) + high * row.Share + 0.5f);
      }
  return out;
}

Bitmap Bitmap::Cut(int x, int y, int width, int height) const {
  Bitmap out(width, height, {0, 0, 0, 0}, _channels);
  out.Paste(*this, -x, -y);
  return out;
}

void Bitmap::Paste(const Bitmap& from, int x, int y) {
  int left = std::max(x, 0), right = std::min(x + from._width, _width);
  for (int row = std::max(y, 0); row < std::min(y + from._height, _height); ++row) {
    if (from._channels == _channels && left < right) {
      std::memcpy(&_pixels[(static_cast<size_t>(row) * _width + left) * _channels],
                  &from._pixels[(static_cast<size_t>(row - y) * from._width + left - x) * _channels],
                  static_cast<size_t>(right - left) * _channels);
    } else {
      for (int column = left; column < right; ++column) Set(column, row, from.At(column - x, row - y));
    }
  }
}

Bitmap Bitmap::WithChannels(int channels) const {
  if (channels == _channels) return *this;
  Bitmap out(_width, _height, {}, channels);
  out.Paste(*this, 0, 0);
  return out;
}

}  // namespace Qel::Engine
