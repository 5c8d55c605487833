/*
 * Views typed arrays as raw bytes and passes them to two shared helpers, one for each direction.
 * The exported functions differ only in the element type, so the bounds checks and the copying
 * live in CopyFrom and CopyTo alone. Both helpers check before they write.
 */
#include "attic/tools/UnsafeSerializerExtensions.h"

#include <algorithm>
#include <stdexcept>

namespace Qel::Quarvo::UnsafeSerializerExtensions {

namespace {

void Validate(size_t size, size_t offset, size_t length, const char* complaint) {
  // Testing the offset first keeps size - offset from wrapping around, as both are unsigned. With
  // size 10, offset 8 and length 4 only 2 bytes are left, so it throws.
  if (offset > size || size - offset < length) throw std::out_of_range(complaint);
}

constexpr const char* NO_ROOM = "destination: Not enough size for copying data";

void CopyFrom(std::span<const std::byte> source, Destination destination, size_t offset) {
  Validate(destination.size(), offset, source.size(), NO_ROOM);
  std::ranges::copy(source, std::as_writable_bytes(destination.subspan(offset)).begin());
}

void CopyTo(Source source, std::span<std::byte> destination, size_t offset, size_t length) {
  // This must come before subspan, whose behaviour is undefined for a range outside the span. A
  // length that is no multiple of the element size passes, and the last element is then
  // overwritten only in part.
  Validate(source.size(), offset, length, "source: Not enough size of source array");
  Validate(destination.size(), 0, length, NO_ROOM);
  std::ranges::copy(std::as_bytes(source.subspan(offset, length)), destination.begin());
}

}  // namespace

void CopyFromBlocksArray(std::span<const Native::BlockData> source, Destination destination, size_t offset) {
  CopyFrom(std::as_bytes(source), destination, offset);
}
void CopyFromLightsArray(std::span<const Native::LightData> source, Destination destination, size_t offset) {
  CopyFrom(std::as_bytes(source), destination, offset);
}
void CopyFromInt16Array(std::span<const int16_t> source, Destination destination, size_t offset) {
  CopyFrom(std::as_bytes(source), destination, offset);
}
void CopyFromInt32ToArray(std::span<const int32_t> source, Destination destination, size_t offset) {
  CopyFrom(std::as_bytes(source), destination, offset);
}

void CopyArrayToBlocks(Source source, std::span<Native::BlockData> destination, size_t offset, size_t length) {
  CopyTo(source, std::as_writable_bytes(destination), offset, length);
}
void CopyArrayToLights(Source source, std::span<Native::LightData> destination, size_t offset, size_t length) {
  CopyTo(source, std::as_writable_bytes(destination), offset, length);
}
void CopyArrayToInt16(Source source, std::span<int16_t> destination, size_t offset, size_t length) {
  CopyTo(source, std::as_writable_bytes(destination), offset, length);
}
void CopyArrayToInt32(Source source, std::span<int32_t> destination, size_t offset, size_t length) {
  CopyTo(source, std::as_writable_bytes(destination), offset, length);
}

}  // namespace Qel::Quarvo::UnsafeSerializerExtensions
