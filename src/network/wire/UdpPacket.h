// A buffer for everything that players send each other through the relay: events, fields of states, tokens. Reading and
// writing share one position. Values are encoded as in kitlo/bytes/ByteConverter.h.
//
//   UdpPacket packet;
//   packet.Write(name, position, isFlying);
//   packet.Seek(0, SeekOrigin::Begin);
//   packet.Read(name, position, isFlying);
//
// Received packets are not trusted: reading beyond the end throws RecordError before any memory is allocated. One
// thread at a time.
#pragma once

#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/bytes/ByteReader.h"

namespace Qel::Quarvo {

using KitloCore::Guid;

enum class SeekOrigin : int32_t { Begin = 0, Current = 1, End = 2 };

class UdpPacket {
 public:
  UdpPacket() : _data(4) {}
  explicit UdpPacket(int32_t length);  // length 0 throws std::invalid_argument "length"
  explicit UdpPacket(std::vector<uint8_t> data) : _data(std::move(data)) {}

  // The length of the buffer, which may be greater than what was written.
  int32_t Length() const { return int32_t(_data.size()); }
  size_t Position() const { return _offset; }
  void Seek(int32_t offset, SeekOrigin origin);  // with SeekOrigin::End `offset` is ignored

  template <class... T>
  void Write(const T&... values) {
    (WriteValue(values), ...);
  }
  template <class... T>
  void Read(T&... values) {
    (ReadValue(values), ...);
  }
  template <class T>
  T Read() {
    T value{};
    ReadValue(value);
    return value;
  }

  void WriteByte(uint8_t value) { Write(value); }
  void WriteBool(bool value) { Write(value); }
  void WriteInt16(int16_t value) { Write(value); }
  void WriteInt32(int32_t value) { Write(value); }
  void WriteInt64(int64_t value) { Write(value); }
  void WriteFloat(float value) { Write(value); }
  void WriteString(std::string_view value) { Write(value); }
  void WriteBytes(std::span<const uint8_t> value) { Write(value); }
  void WriteKitloGuid(const Guid& value) { Write(value); }

  uint8_t ReadByte() { return Read<uint8_t>(); }
  bool ReadBool() { return Read<bool>(); }
  int16_t ReadInt16() { return Read<int16_t>(); }
  int32_t ReadInt32() { return Read<int32_t>(); }
  int64_t ReadInt64() { return Read<int64_t>(); }
  float ReadFloat() { return Read<float>(); }
  std::string ReadString() { return Read<std::string>(); }
  std::vector<uint8_t> ReadBytes() { return Read<std::vector<uint8_t>>(); }
  Guid ReadKitloGuid() { return Read<Guid>(); }
  // Reads an int32 count of elements with at least `elementSize` bytes each. Throws if the packet is too short for that
  // many.
  size_t ReadCount(size_t elementSize);

  const std::vector<uint8_t>& ReadAlldata();  // the whole buffer; sets the position to its end
  void WriteAllData(std::vector<uint8_t> data);
  void WriteAllData(std::span<const uint8_t> data, size_t offset, size_t length);
  std::vector<uint8_t> Take() { return std::move(_data); }  // moves the buffer out; the packet can't be used then

 private:
  template <KitloCore::PlainValue T>
  void WriteValue(const T& value) {
    KitloCore::ByteConverter::Store(Room(sizeof(T)), value);
  }
  void WriteValue(std::string_view text);
  void WriteValue(const std::string& text) { WriteValue(std::string_view(text)); }
  void WriteValue(std::span<const uint8_t> bytes);
  void WriteValue(const std::vector<uint8_t>& bytes) { WriteValue(std::span(bytes)); }
  void WriteValue(Engine::Vec3 v) { Write(v.x, v.y, v.z); }

  template <KitloCore::PlainValue T>
  void ReadValue(T& value) {
    value = KitloCore::ByteConverter::Load<T>(Take(sizeof(T)).data());
  }
  void ReadValue(std::string& text);
  void ReadValue(std::vector<uint8_t>& bytes);
  void ReadValue(Engine::Vec3& v) { Read(v.x, v.y, v.z); }

  uint8_t* Room(size_t count);                  // room for writing; moves the position behind it
  std::span<const uint8_t> Take(size_t count);  // bytes for reading; moves the position behind them
  KitloCore::ByteReader Rest() const;

  std::vector<uint8_t> _data;
  size_t _offset = 0;
};

}  // namespace Qel::Quarvo
