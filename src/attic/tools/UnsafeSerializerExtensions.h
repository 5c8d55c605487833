// Whole arrays to and from bytes as they lie in memory, low byte first. What does not fit throws std::out_of_range that
// names the side at fault, and nothing is copied. Offsets and lengths count bytes; an array is filled from its start.
#pragma once

#include <span>

#include "native/BlockData.h"

namespace Qel::Quarvo::UnsafeSerializerExtensions {

constexpr size_t GetBlocksArraySize(size_t count) { return count * sizeof(Native::BlockData); }
constexpr size_t GetLightsArraySize(size_t count) { return count * sizeof(Native::LightData); }

using Source = std::span<const uint8_t>;
using Destination = std::span<uint8_t>;

void CopyFromBlocksArray(std::span<const Native::BlockData> source, Destination destination, size_t offset);
void CopyFromLightsArray(std::span<const Native::LightData> source, Destination destination, size_t offset);
void CopyFromInt16Array(std::span<const int16_t> source, Destination destination, size_t offset);
void CopyFromInt32ToArray(std::span<const int32_t> source, Destination destination, size_t offset);

void CopyArrayToBlocks(Source source, std::span<Native::BlockData> destination, size_t offset, size_t length);
void CopyArrayToLights(Source source, std::span<Native::LightData> destination, size_t offset, size_t length);
void CopyArrayToInt16(Source source, std::span<int16_t> destination, size_t offset, size_t length);
void CopyArrayToInt32(Source source, std::span<int32_t> destination, size_t offset, size_t length);

}  // namespace Qel::Quarvo::UnsafeSerializerExtensions
