/*
 * Decodes a TGA picture from memory, or from a file that is read whole first. The size and depth
 * come from the head, and the length is checked once before the pixels are read, so the loop needs
 * no checks of its own.
 */
#include "attic/drawing/TGALoader.h"

#include <stdexcept>

#include "engine/platform/Files.h"

namespace Qel::Quarvo::TGALoader {

Engine::Bitmap LoadTGA(std::span<const std::byte> file) {
  constexpr size_t HEAD = 18;
  if (file.size() < HEAD) throw std::runtime_error("The TGA picture ends early");
  auto byte = [&](size_t at) { return std::to_integer<uint8_t>(file[at]); };
  // Width and height are two bytes each, the low one first: 0x00 0x01 is 256.
  const int width = byte(12) | byte(13) << 8, height = byte(14) | byte(15) << 8, depth = byte(16);
  if (depth != 24 && depth != 32) throw std::runtime_error("TGA texture had non 32/24 bit depth.");
  const size_t step = depth / 8;
  // Counts whole pixels after the head. A 2 × 2 picture of 24 bits needs 12 bytes there, 30 in
  // all.
  if ((file.size() - HEAD) / step < size_t(width) * height) throw std::runtime_error("The TGA picture ends early");

  Engine::Bitmap picture(width, height);
  size_t at = HEAD;
  // The file stores blue, green, red and then alpha; with 24 bits alpha becomes 255.
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++, at += step)
      picture.Set(x, y, {byte(at + 2), byte(at + 1), byte(at), step == 4 ? byte(at + 3) : uint8_t{255}});
  return picture;
}

Engine::Bitmap LoadTGA(const std::filesystem::path& file) {
  const auto content = Engine::Files::Read(file);
  if (!content) throw std::runtime_error("There is no picture " + file.string());
  return LoadTGA(*content);
}

}  // namespace Qel::Quarvo::TGALoader
