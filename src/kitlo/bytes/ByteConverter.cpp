/*
 * Copies raw bytes and texts into and out of arrays at a given offset, with the range checked
 * before each copy.
 */
#include "kitlo/bytes/ByteConverter.h"

#include <algorithm>

#include "kitlo/Utils.h"

namespace Qel::KitloCore::ByteConverter {

int ToByteArray(std::span<const uint8_t> bytes, std::span<uint8_t> destination, size_t offset) {
  CheckRange(destination.size(), offset, bytes.size());
  std::copy(bytes.begin(), bytes.end(), destination.begin() + static_cast<ptrdiff_t>(offset));
  return static_cast<int>(bytes.size());
}

int ToByteArray(std::string_view text, std::span<uint8_t> destination, size_t offset) {
  return ToByteArray(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()), destination, offset);
}

int ToByteArrayWithSize(std::string_view text, std::span<uint8_t> destination, size_t offset) {
  // The size goes first, so when only the text does not fit, these 4 bytes are already written as
  // the exception leaves. "abc" returns 7.
  int count = ToByteArray(GetByteCount(text), destination, offset);
  return count + ToByteArray(text, destination, offset + 4);
}

int FromByteArray(std::span<const uint8_t> source, size_t offset, int length, std::string& text) {
  if (length < 0) throw std::out_of_range("negative length of a text");
  CheckRange(source.size(), offset, static_cast<size_t>(length));
  text = UTF8Decode(source.subspan(offset, static_cast<size_t>(length)));
  // The bytes consumed, not text.size(), which differs once a U+FFFD was put in.
  return length;
}

int FromByteArrayWithSize(std::span<const uint8_t> source, size_t offset, std::string& text) {
  int length = 0;
  FromByteArray(source, offset, length);
  text.clear();
  // A size of 0 or below reads as an empty text and consumes only itself.
  return length <= 0 ? 4 : 4 + FromByteArray(source, offset + 4, length, text);
}

}  // namespace Qel::KitloCore::ByteConverter
