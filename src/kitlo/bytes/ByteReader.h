// Reads the records of files, messages and downloads. Nothing in them is trusted: whatever does not fit into the bytes
// that are left throws RecordError, before anything is allocated for it.
//
//   ByteReader in(bytes);
//   int version = in.Read<int32_t>();
//   in(data.WorldName, data.Time, data.SpawnPosition);   // the same list writes with a ByteWriter
//   for (size_t i = in.ReadCount(12); i > 0; --i) list.push_back(in.Read<Vector3i>());
//
// A view: the bytes must outlive the reader. Copies are cheap and read on from the same place.
#pragma once

#include "kitlo/bytes/ByteConverter.h"

namespace Qel::KitloCore {

class RecordError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class ByteReader {
 public:
  ByteReader() = default;
  explicit ByteReader(std::span<const uint8_t> bytes) : _bytes(bytes) {}

  size_t Position() const { return _at; }
  size_t Left() const { return _bytes.size() - _at; }

  template <PlainValue T>
  T Read() {
    return ByteConverter::Load<T>(Take(sizeof(T)));
  }
  template <std::same_as<std::string> T>
  T Read() {  // an int32 byte count, then the text; a count below 1 is the empty text
    int32_t length = Read<int32_t>();
    return ReadText(length > 0 ? static_cast<size_t>(length) : 0);
  }
  template <class T>
  requires std::is_arithmetic_v<T> || std::is_enum_v<T> T ReadLittle() {  // low byte first
    T value;
    std::memcpy(&value, Take(sizeof(T)), sizeof(T));
    return value;
  }
  template <class... T>
  void operator()(T&... values) {
    ((values = Read<T>()), ...);
  }

  std::string ReadText(size_t length);                                               // UTF-8 without a count
  std::span<const uint8_t> ReadBytes(size_t count) { return {Take(count), count}; }  // a view of the source
  void ReadInto(std::span<uint8_t> destination);
  ByteReader ReadPart(size_t length) { return ByteReader(ReadBytes(length)); }  // for records that carry their length
  void Skip(size_t count) { Take(count); }

  // An int32 count of elements of at least `elementSize` bytes; throws unless that many can follow.
  size_t ReadCount(size_t elementSize) { return CheckCount(Read<int32_t>(), elementSize); }
  size_t CheckCount(int64_t count, size_t elementSize) const;  // for counts of other widths

 private:
  const uint8_t* Take(size_t count) {
    if (Left() < count) [[unlikely]]
      FailShort(count);
    _at += count;
    return _bytes.data() + _at - count;
  }
  [[noreturn]] void FailShort(size_t count) const;

  std::span<const uint8_t> _bytes;
  size_t _at = 0;
};

}  // namespace Qel::KitloCore
