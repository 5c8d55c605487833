// Collects a record or a whole file; grows as needed. Every value has the form that ByteReader expects.
//
//   ByteWriter out;
//   size_t length = out.Reserve<int32_t>();
//   out(data.WorldName, data.Time, data.SpawnPosition);
//   out.Patch(length, int32_t(out.Size() - length - 4));
//
// The type of a value decides how many bytes it takes: say out.Write<int16_t>(count) where it is not plain to see.
#pragma once

#include <vector>

#include "kitlo/bytes/ByteConverter.h"

namespace Qel::KitloCore {

class ByteWriter {
 public:
  explicit ByteWriter(size_t capacity = 0) : _buffer(capacity) {}
  explicit ByteWriter(std::vector<uint8_t> buffer) : _buffer(std::move(buffer)) {}  // reuses its memory

  size_t Size() const { return _size; }
  std::span<const uint8_t> Bytes() const { return {_buffer.data(), _size}; }
  std::vector<uint8_t> Take();  // leaves the writer empty
  void Clear() { _size = 0; }   // keeps the memory

  template <PlainValue T>
  void Write(const T& value) {
    ByteConverter::Store(Grow(sizeof(T)), value);
  }
  void Write(std::string_view text) {  // an int32 byte count, then the text
    Write(static_cast<int32_t>(text.size()));
    WriteText(text);
  }
  template <class T>
  requires std::is_arithmetic_v<T> || std::is_enum_v<T>
  void WriteLittle(T value) {  // low byte first
    std::memcpy(Grow(sizeof(T)), &value, sizeof(T));
  }
  template <class... T>
  void operator()(const T&... values) {
    (Write(values), ...);
  }

  void WriteText(std::string_view text) { Append(text.data(), text.size()); }  // without a count
  void WriteBytes(std::span<const uint8_t> bytes) { Append(bytes.data(), bytes.size()); }
  void WriteZeros(size_t count) { std::memset(Grow(count), 0, count); }
  std::span<uint8_t> WriteSpace(size_t count) { return {Grow(count), count}; }  // to be filled before the next call

  template <PlainValue T>
  size_t Reserve() {  // room for a value that is known later
    WriteZeros(sizeof(T));
    return _size - sizeof(T);
  }
  template <PlainValue T>
  void Patch(size_t at, const T& value) {
    ByteConverter::ToByteArray(value, std::span(_buffer.data(), _size), at);
  }

 private:
  uint8_t* Grow(size_t count) {
    if (_buffer.size() - _size < count) [[unlikely]]
      MakeRoom(count);
    _size += count;
    return _buffer.data() + _size - count;
  }
  void MakeRoom(size_t count);
  void Append(const void* bytes, size_t count) {
    if (count > 0) std::memcpy(Grow(count), bytes, count);
  }

  std::vector<uint8_t> _buffer;  // longer than what is written
  size_t _size = 0;
};

}  // namespace Qel::KitloCore
