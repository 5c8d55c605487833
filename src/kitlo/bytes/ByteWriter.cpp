/*
 * Grows the buffer ahead of the written size and cuts it back when the bytes are handed over.
 */
#include "kitlo/bytes/ByteWriter.h"

#include <algorithm>
#include <utility>

namespace Qel::KitloCore {

void ByteWriter::MakeRoom(size_t count) {
  // At least doubling keeps the copying per written byte low: a full buffer of 64 becomes 128.
  _buffer.resize(std::max({_size + count, _buffer.size() * 2, _buffer.capacity(), size_t{64}}));
}

std::vector<uint8_t> ByteWriter::Take() {
  _buffer.resize(std::exchange(_size, 0));
  return std::exchange(_buffer, {});
}

}  // namespace Qel::KitloCore
