/*
 * Keeps unchangeable bytes as a list of segments, each a range of a shared array, so that slicing
 * and joining only build new lists. Bytes are copied when they leave through ToArray, CopyTo or
 * WriteTo. Comparison and hashing read through the Enumerator, which hides where one segment ends
 * and the next begins. All of it relies on _count being the sum of the segments' counts.
 */
#include "network/relay/ByteString.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace Qel::Quarvo::Relay {

namespace {

std::span<const uint8_t> View(const ByteString::Segment& segment) {
  return std::span(*segment.Bytes).subspan(static_cast<size_t>(segment.Offset), static_cast<size_t>(segment.Count));
}

}  // namespace

const ByteString ByteString::Empty({std::make_shared<const std::vector<uint8_t>>(), 0, 0});

ByteString ByteString::FromBytes(Array array) {
  // Read before the array is moved away. A null array counts 0 here, and the overload below then
  // throws.
  const int count = array ? static_cast<int>(array->size()) : 0;
  return FromBytes(std::move(array), 0, count);
}

ByteString ByteString::FromBytes(Array array, int offset, int count) {
  if (!array) throw std::invalid_argument("array");
  const int length = static_cast<int>(array->size());
  // Offset 0 passes even for an empty array, but with 5 bytes, offset 5 throws even if the count
  // is 0.
  if (offset < 0 || (offset != 0 && offset >= length))
    throw std::out_of_range("Provided offset [" + std::to_string(offset) + "] is outside bounds of an array");
  if (count < 0 || length - offset < count)
    throw std::invalid_argument("Provided length of array to copy [" + std::to_string(count) +
                                "] doesn't fit array length [" + std::to_string(length) + "] and offset [" +
                                std::to_string(offset) + "].");
  return count == 0 ? Empty : ByteString({std::move(array), offset, count});
}

std::pair<size_t, int> ByteString::GetBufferFittingIndex(int index) const {
  int rest = index;
  // Takes off the count of each segment passed: with segments of 3 and 4 bytes, index 5 leaves 2
  // and gives {1, 2}.
  for (size_t i = 0; i < _buffers.size(); ++i) {
    if (rest < _buffers[i].Count || index == 0) return {i, rest};
    rest -= _buffers[i].Count;
  }
  throw std::out_of_range("Requested index [" + std::to_string(index) +
                          "] is outside of the bounds of current ByteString.");
}

ByteString ByteString::Slice(int index, int count) const {
  int start = std::max(index, 0);
  // A start past the end becomes the last byte: of 5 bytes, Slice(9, 2) starts at 4 and takes 1. A
  // negative index becomes 0 without shortening the count.
  if (start >= _count) start = std::max(0, _count - 1);
  const int taken = std::min(_count - start, count);
  if (taken < 1) return Empty;
  if (start == 0 && taken == _count) return *this;

  std::vector<Segment> segments;
  auto [segment, place] = GetBufferFittingIndex(start);
  // Only the first segment is entered at `place`, later ones at 0: Slice(2, 3) over segments of 3
  // and 4 bytes takes 1 byte, then 2.
  for (int missing = taken; missing > 0; ++segment, place = 0) {
    const Segment& from = _buffers[segment];
    segments.push_back({from.Bytes, from.Offset + place, std::min(from.Count - place, missing)});
    missing -= segments.back().Count;
  }
  return {std::move(segments), taken};
}

ByteString ByteString::Concat(const ByteString& other) const {
  if (other.IsEmpty()) return *this;
  if (IsEmpty()) return other;
  std::vector<Segment> segments = _buffers;
  segments.insert(segments.end(), other._buffers.begin(), other._buffers.end());
  return {std::move(segments), _count + other._count};
}

std::vector<uint8_t> ByteString::ToArray() const {
  std::vector<uint8_t> all;
  all.reserve(static_cast<size_t>(_count));
  for (const Segment& segment : _buffers) all.insert(all.end(), View(segment).begin(), View(segment).end());
  return all;
}

int ByteString::CopyTo(std::span<uint8_t> buffer, int index, int count) const {
  const int length = static_cast<int>(buffer.size());
  if (index < 0 || index >= length)
    throw std::out_of_range("Provided index is outside the bounds of the buffer to copy to.");
  if (count < 0 || length - index < count)
    throw std::invalid_argument("Provided number of bytes to copy won't fit into provided buffer");
  const int copied = std::min(count, _count);
  auto to = buffer.begin() + index;
  for (int left = copied; const Segment& segment : _buffers) {
    const int part = std::min(left, segment.Count);
    to = std::copy_n(View(segment).begin(), part, to);
    left -= part;
  }
  return copied;
}

void ByteString::WriteTo(std::ostream& stream) const {
  for (const Segment& segment : _buffers)
    stream.write(reinterpret_cast<const char*>(View(segment).data()), segment.Count);
}

bool ByteString::operator==(const ByteString& other) const {
  if (this == &other) return true;
  if (_count != other._count) return false;
  // The counts are equal here, so this enumerator cannot run out before the loop ends.
  Enumerator theirs = other.begin();
  for (uint8_t byte : *this) {
    if (byte != *theirs) return false;
    ++theirs;
  }
  return true;
}

// Hashes bytes, not segments, so that strings equal under operator== get the same hash. The bytes
// 1, 2 give 1, then 397 ^ 2 = 399.
int32_t ByteString::GetHashCode() const {
  uint32_t hash = 0;
  for (uint8_t byte : *this) hash = (hash * 397) ^ byte;
  return static_cast<int32_t>(hash);
}

// Leaves the enumerator on a byte or behind the last segment, which is what end() tests for. The
// size is checked first, because Current() would index past the vector.
void ByteString::Enumerator::SkipEmpty() {
  for (; _segment < _string->_buffers.size() && _at >= Current().Count; _at = 0) ++_segment;
}

}  // namespace Qel::Quarvo::Relay
