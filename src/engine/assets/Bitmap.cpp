/*
 * Turns PNG and JPEG files into pixels and back, and copies, cuts and scales such pictures.
 * Decoding picks a library by the first byte, reads the size from the header, refuses what is too
 * large and only then takes memory for the pixels. Rows lie without padding, the bottom one first,
 * so both libraries are told to turn them over on the way in and out. Cut and WithChannels are
 * each a Paste into a new picture, which also converts between 3 and 4 channels.
 */
#include "engine/assets/Bitmap.h"

#include <png.h>
#include <turbojpeg.h>

#include <algorithm>
#include <cassert>
#include <cstring>
#include <memory>

namespace Qel::Engine {
namespace {

// A file of a few hundred bytes can promise a picture of gigabytes. This is enough for a screen of 8K.
constexpr int64_t MOST_PIXELS = 32 * 1024 * 1024;

// Dividing cannot overflow as a product could, and the tests before it keep zero out of the
// division. 8192 x 4096 is just allowed: 33554432 / 4096 = 8192, so a width of 8193 is refused.
bool IsTooLarge(int64_t width, int64_t height) { return width < 1 || height < 1 || width > MOST_PIXELS / height; }

// Owns what the library has allocated, whatever happens.
struct PngImage : png_image {
  PngImage() : png_image{} { version = PNG_IMAGE_VERSION; }
  // Covers the returns between the start and the end of reading, such as the one for a picture
  // that is too large.
  ~PngImage() { png_image_free(this); }
};

using JpegTool = std::unique_ptr<void, decltype(&tjDestroy)>;

}  // namespace

// A negative size becomes 0 and gives an empty picture. The product is taken in size_t, since int
// could overflow.
Bitmap::Bitmap(int width, int height, Rgba8 fill, int channels)
    : _width(std::max(width, 0)),
      _height(std::max(height, 0)),
      _channels(channels),
      _pixels(static_cast<size_t>(_width) * _height * channels) {
  assert(channels == 3 || channels == 4);
  if (fill == Rgba8{0, 0, 0, 0}) return;  // the memory is clear already
  const uint8_t bytes[] = {fill.R, fill.G, fill.B, fill.A};
  for (size_t i = 0; i < _pixels.size(); i += channels) std::copy_n(bytes, channels, &_pixels[i]);
}

std::optional<Bitmap> Bitmap::Decode(std::span<const std::byte> file) {
  constexpr std::byte PNG_MARK{0x89};
  if (file.empty()) return {};
  // Whatever is not PNG goes to the JPEG decoder, whose header check turns away files that are
  // neither.
  return file[0] == PNG_MARK ? DecodePng(file) : DecodeJpeg(file);
}

std::optional<Bitmap> Bitmap::DecodePng(std::span<const std::byte> file) {
  PngImage image;
  if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) return {};
  if (IsTooLarge(image.width, image.height)) return {};
  // Only colour without alpha gets 3 channels; grey pictures become RGBA too. Alpha is thus never
  // removed, and the read below needs no background colour.
  const bool isRgb = (image.format & (PNG_FORMAT_FLAG_COLOR | PNG_FORMAT_FLAG_ALPHA)) == PNG_FORMAT_FLAG_COLOR;
  image.format = isRgb ? PNG_FORMAT_RGB : PNG_FORMAT_RGBA;
  image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
  Bitmap bitmap(int(image.width), int(image.height), {}, isRgb ? 3 : 4);
  // A negative stride makes the library store the last row first: -300 for 100 pixels of RGB.
  const int fromTheBottom = -bitmap._width * bitmap._channels;
  if (!png_image_finish_read(&image, nullptr, bitmap._pixels.data(), fromTheBottom, nullptr)) return {};
  return bitmap;
}

std::optional<Bitmap> Bitmap::DecodeJpeg(std::span<const std::byte> file) {
  const JpegTool tool(tjInitDecompress(), &tjDestroy);
  const auto* data = reinterpret_cast<const unsigned char*>(file.data());
  int width = 0, height = 0, sampling = 0, colors = 0;
  if (tjDecompressHeader3(tool.get(), data, file.size(), &width, &height, &sampling, &colors) != 0) return {};
  if (IsTooLarge(width, height)) return {};
  Bitmap bitmap(width, height, {}, 3);
  constexpr int FLAGS = TJFLAG_BOTTOMUP | TJFLAG_LIMITSCANS;  // thousands of empty scans would take minutes
  if (tjDecompress2(tool.get(), data, file.size(), bitmap._pixels.data(), width, 0, height, TJPF_RGB, FLAGS) != 0)
    return {};
  return bitmap;
}

std::vector<std::byte> Bitmap::EncodePng() const {
  if (IsEmpty()) return {};
  PngImage image;
  image.width = png_uint_32(_width);
  image.height = png_uint_32(_height);
  image.format = _channels == 3 ? PNG_FORMAT_RGB : PNG_FORMAT_RGBA;
  const int fromTheBottom = -_width * _channels;
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::vector<std::byte> out(size);
  if (!png_image_write_to_memory(&image, out.data(), &size, 0, _pixels.data(), fromTheBottom, nullptr)) return {};
  // `size` went in as the room in `out` and came back as the bytes written, so the unused tail
  // goes.
  out.resize(size);
  return out;
}

std::vector<std::byte> Bitmap::EncodeJpeg(int quality) const {
  if (IsEmpty()) return {};
  const JpegTool tool(tjInitCompress(), &tjDestroy);
  // The worst case for this size and sampling. TJFLAG_NOREALLOC below relies on it: the library
  // must write into the vector's memory and may not replace it.
  unsigned long size = tjBufSize(_width, _height, TJSAMP_420);
  std::vector<std::byte> out(size);
  auto* to = reinterpret_cast<unsigned char*>(out.data());
  if (tjCompress2(tool.get(), _pixels.data(), _width, 0, _height, _channels == 3 ? TJPF_RGB : TJPF_RGBA, &to, &size,
                  TJSAMP_420, std::clamp(quality, 1, 100), TJFLAG_BOTTOMUP | TJFLAG_NOREALLOC) != 0)
    return {};
  out.resize(size);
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
    float Share;  // weight of the second pixel in the mix
  };
  auto steps = [](int from, int to) {
    std::vector<Step> all(to);
    for (int i = 0; i < to; ++i) {
      // Matches pixel centres. From 2 pixels to 4, `at` is -0.25, 0.25, 0.75 and 1.25, clamped to
      // 0..1: the outer pixels copy an edge, the second takes a quarter of source pixel 1.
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
  // The minus signs bring pixel (x, y) of this picture to (0, 0) of the new one.
  out.Paste(*this, -x, -y);
  return out;
}

void Bitmap::Paste(const Bitmap& from, int x, int y) {
  // Clips to this picture. Five columns pasted at x = -2 give left 0 and right 3, and reading
  // starts at source column left - x = 2.
  int left = std::max(x, 0), right = std::min(x + from._width, _width);
  for (int row = std::max(y, 0); row < std::min(y + from._height, _height); ++row) {
    if (from._channels == _channels && left < right) {
      std::memcpy(&_pixels[(static_cast<size_t>(row) * _width + left) * _channels],
                  &from._pixels[(static_cast<size_t>(row - y) * from._width + left - x) * _channels],
                  static_cast<size_t>(right - left) * _channels);
    } else {
      // Goes through Rgba8 when the channels differ: 3 to 4 gives alpha 255, 4 to 3 drops alpha.
      // With nothing to copy it does not run.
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
