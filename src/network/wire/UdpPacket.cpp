/*
 * Moves one position through a growing byte buffer. Writing goes through Room(), which enlarges
 * the buffer when needed; reading goes through Rest(), which offers just the bytes that exist.
 * Texts and byte arrays are an int32 length followed by their bytes. After writing, Seek() has to
 * set the position back before the same packet can be read.
 */
#include "network/wire/UdpPacket.h"

#include <algorithm>

namespace Qel::Quarvo {

using KitloCore::ByteReader;

UdpPacket::UdpPacket(int32_t length) {
  if (length <= 0) throw std::invalid_argument("length");
  _data.resize(size_t(length));
}

void UdpPacket::Seek(int32_t offset, SeekOrigin origin) {
  int64_t target = 0;
  switch (origin) {
    case SeekOrigin::Begin:
      target = offset;
      break;
    case SeekOrigin::Current:
      // Added in 64 bits, so that a large offset can't overflow before the check below.
      target = int64_t(_offset) + offset;
      break;
    case SeekOrigin::End:
      target = Length();
      break;
    default:
      throw std::out_of_range("origin");
  }
  if (target < 0) throw std::out_of_range("offset");
  // May lie beyond the end: the next write fills the gap with zeros, and a read finds no bytes.
  _offset = size_t(target);
}

// The pointer holds until the next call, as growing may move the buffer. Within the buffer, old
// bytes are overwritten and the length stays.
uint8_t* UdpPacket::Room(size_t count) {
  if (_data.size() < _offset + count) _data.resize(_offset + count);  // std::vector grows in larger steps by itself
  _offset += count;
  return _data.data() + _offset - count;
}

// A subspan that starts beyond the end is undefined behaviour, hence the limit.
ByteReader UdpPacket::Rest() const { return ByteReader(std::span(_data).subspan(std::min(_offset, _data.size()))); }

std::span<const uint8_t> UdpPacket::Take(size_t count) {
  auto bytes = Rest().ReadBytes(count);
  // Comes after the read, so one that throws leaves the position unchanged.
  _offset += count;
  return bytes;
}

size_t UdpPacket::ReadCount(size_t elementSize) {
  int32_t count = ReadInt32();
  return Rest().CheckCount(count, elementSize);
}

void UdpPacket::WriteValue(std::string_view text) {
  WriteValue(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
}

void UdpPacket::WriteValue(std::span<const uint8_t> bytes) {
  // "abc" takes 7 bytes: 4 for the length 3, then the letters.
  Write(int32_t(bytes.size()));
  std::ranges::copy(bytes, Room(bytes.size()));
}

void UdpPacket::ReadValue(std::string& text) {
  size_t length = ReadCount(1);
  text = Rest().ReadText(length);
  _offset += length;
}

void UdpPacket::ReadValue(std::vector<uint8_t>& bytes) {
  auto view = Take(ReadCount(1));
  bytes.assign(view.begin(), view.end());
}

const std::vector<uint8_t>& UdpPacket::ReadAlldata() {
  _offset = _data.size();
  return _data;
}

void UdpPacket::WriteAllData(std::vector<uint8_t> data) {
  _data = std::move(data);
  // Later writes append to the data.
  _offset = _data.size();
}

void UdpPacket::WriteAllData(std::span<const uint8_t> data, size_t offset, size_t length) {
  // Must come before subspan(), which checks nothing itself.
  KitloCore::ByteConverter::CheckRange(data.size(), offset, length);
  auto part = data.subspan(offset, length);
  WriteAllData(std::vector<uint8_t>(part.begin(), part.end()));
}

}  // namespace Qel::Quarvo
