// Colours in records: r, g, b and a as floats. Each function returns the number of bytes; past the end of the array it
// throws std::out_of_range and changes nothing.
#pragma once

#include "engine/base/Color.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Quarvo::ByteConverterExtensions {

inline constexpr int COLOR_SIZE = 16;  // bytes

int SerializeColor(KitloCore::ByteWriter& out, const Engine::Color& color);
int SerializeColor(std::span<uint8_t> destination, size_t offset, const Engine::Color& color);
int DeserializeColor(std::span<const uint8_t> source, size_t offset, Engine::Color& color);

}  // namespace Qel::Quarvo::ByteConverterExtensions
