/*
 * Writes a colour as 16 bytes, its four floats in the order R, G, B, A, and reads it back in the
 * same order. The ByteWriter version reserves the space and hands it to the span version.
 */
#include "attic/tools/ByteConverterExtensions.h"

namespace Qel::Quarvo {

using namespace KitloCore::ByteConverter;

int ByteConverterExtensions::SerializeColor(KitloCore::ByteWriter& out, const Engine::Color& color) {
  return SerializeColor(out.WriteSpace(COLOR_SIZE), 0, color);
}

int ByteConverterExtensions::SerializeColor(std::span<uint8_t> destination, size_t offset, const Engine::Color& color) {
  // Checked before the first Store, so a failing call leaves no half-written colour.
  CheckRange(destination.size(), offset, COLOR_SIZE);
  uint8_t* to = destination.data() + offset;
  Store(to, color.R), Store(to + 4, color.G), Store(to + 8, color.B), Store(to + 12, color.A);
  return COLOR_SIZE;
}

int ByteConverterExtensions::DeserializeColor(std::span<const uint8_t> source, size_t offset, Engine::Color& color) {
  CheckRange(source.size(), offset, COLOR_SIZE);
  const uint8_t* from = source.data() + offset;
  color = {Load<float>(from), Load<float>(from + 4), Load<float>(from + 8), Load<float>(from + 12)};
  return COLOR_SIZE;
}

}  // namespace Qel::Quarvo
