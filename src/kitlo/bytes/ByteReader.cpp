/*
 * Carries out the bulk reads and the two refusals of the reader, both of which throw RecordError
 * without moving the read position.
 */
#include "kitlo/bytes/ByteReader.h"

#include "kitlo/Utils.h"

namespace Qel::KitloCore {

std::string ByteReader::ReadText(size_t length) { return UTF8Decode(ReadBytes(length)); }

void ByteReader::ReadInto(std::span<uint8_t> destination) {
  // memcpy must not be given a null pointer even for zero bytes, and an empty span may hold one.
  if (!destination.empty()) std::memcpy(destination.data(), Take(destination.size()), destination.size());
}

size_t ByteReader::CheckCount(int64_t count, size_t elementSize) const {
  // Dividing the bytes left avoids the overflow that count * elementSize could have: with 30 left
  // and elements of 12, 2 pass and 3 throw. An element size of 0 refuses only negative counts.
  if (count < 0 || (elementSize > 0 && static_cast<uint64_t>(count) > Left() / elementSize)) {
    throw RecordError(std::to_string(count) + " elements cannot stand in " + std::to_string(Left()) + " bytes");
  }
  return static_cast<size_t>(count);
}

void ByteReader::FailShort(size_t count) const {
  throw RecordError("record ends " + std::to_string(count - Left()) + " bytes short at byte " + std::to_string(_at));
}

}  // namespace Qel::KitloCore
