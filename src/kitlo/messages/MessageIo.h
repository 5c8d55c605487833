// For the sources of this folder: the writer and the reader that one list of fields serves, and the head of a message.
//
// Body<Record>::Fields(io, record) lists the fields in the order of the bytes. In version 0 the records that know it
// have the low byte of every number first.
#pragma once

#include <chrono>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/messages/Message.h"

namespace Qel::KitloCore {

// Has the same operations as MessageReader, because Fields calls either one by the same names. A
// new operation needs both halves, with the same bytes in the same order.
class MessageWriter : public ByteWriter {
 public:
  static constexpr bool IS_READER = false;

  explicit MessageWriter(uint8_t version, bool lowFirst = false) : Version(version), LowFirst(lowFirst) {}

  const uint8_t Version;
  const bool LowFirst;

  void operator()(const auto&... values) { (Value(values), ...); }
  void AsByte(const auto& value) { Write(static_cast<uint8_t>(value)); }
  // Spends eight bytes on a small value and goes through Value, so the byte order of the message
  // applies.
  void AsLong(uint8_t value) { Value(int64_t{value}); }
  void Padding(size_t count) { WriteZeros(count); }
  // Writes no length; the reader takes all that is left, so nothing may follow.
  void TextToEnd(const std::string& text) { WriteText(text); }
  void CountedBytes(const std::vector<uint8_t>& bytes) {
    Value(static_cast<int32_t>(bytes.size()));
    WriteBytes(bytes);
  }
  void TwoTexts(const std::string& a, const std::string& b) {  // both counts stand in front
    (*this)(static_cast<int32_t>(a.size()), static_cast<int32_t>(b.size()));
    WriteText(a);
    WriteText(b);
  }
  // The element size matters only to the reader; it is accepted here so that one call fits both.
  void Each(const auto& list, size_t, auto element) {
    Value(static_cast<int32_t>(list.size()));
    for (const auto& value : list) element(value);
  }

 private:
  template <class T>
  void Value(const T& value) {
    // Types with their own Serialize come first and see this writer's Version. Only integers and
    // enums obey LowFirst; all other types go to Write whatever the order.
    if constexpr (requires { value.Serialize(*this); }) {
      value.Serialize(*this);
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
      LowFirst ? WriteLittle(value) : Write(value);
    } else {
      Write(value);
    }
  }
};

class MessageReader : public ByteReader {
 public:
  static constexpr bool IS_READER = true;

  explicit MessageReader(std::span<const uint8_t> bytes, uint8_t version, bool lowFirst = false)
      : ByteReader(bytes), Version(version), LowFirst(lowFirst) {}

  const uint8_t Version;
  const bool LowFirst;

  void operator()(auto&... values) { (Value(values), ...); }
  template <class T>
  void AsByte(T& value) {
    value = static_cast<T>(Read<uint8_t>());
  }
  void AsLong(uint8_t& value) {
    int64_t wide = 0;
    Value(wide);
    // Keeps the low byte: 300 would become 44.
    value = static_cast<uint8_t>(wide);
  }
  void Padding(size_t count) { Skip(count); }
  void TextToEnd(std::string& text) { text = ReadText(Left()); }
  void CountedBytes(std::vector<uint8_t>& bytes) {
    auto view = ReadBytes(Count(1));
    // Copies the bytes, so the record owns them after the input is gone.
    bytes.assign(view.begin(), view.end());
  }
  void TwoTexts(std::string& a, std::string& b) {
    // Both lengths have to be taken before the first text, as TwoTexts of the writer puts them.
    int32_t sizeOfA = 0, sizeOfB = 0;
    (*this)(sizeOfA, sizeOfB);
    a = ReadText(CheckCount(sizeOfA, 1));
    b = ReadText(CheckCount(sizeOfB, 1));
  }
  // `size`: the fewest bytes that an element has.
  template <class T>
  void Each(std::vector<T>& list, size_t size, auto element) {
    // Replaces the old content. Each element is created in place and then filled by the callback.
    list.clear();
    for (size_t left = Count(size); left > 0; --left) element(list.emplace_back());
  }
  template <class Map>
  void Each(Map& map, size_t size, auto element) {
    map.clear();
    for (size_t left = Count(size); left > 0; --left) {
      // Keys inside a map are constant, so an entry is filled outside and then moved in. A
      // repeated key is an error, since a written map cannot hold one.
      std::pair<typename Map::key_type, typename Map::mapped_type> entry;
      element(entry);
      if (!map.insert(std::move(entry)).second) throw RecordError("the same key twice");
    }
  }

 private:
  // Zero or a negative count means an empty list. A positive one passes CheckCount with the
  // smallest element size before any loop runs on it.
  size_t Count(size_t size) {
    int32_t count = 0;
    Value(count);
    return count > 0 ? CheckCount(count, size) : 0;
  }
  template <class T>
  void Value(T& value) {
    if constexpr (requires { value.Deserialize(*this); }) {
      value.Deserialize(*this);
    } else if constexpr (std::same_as<T, std::string>) {
      // The length of a text is read with Read and does not follow LowFirst.
      value = ReadText(CheckCount(Read<int32_t>(), 1));
    } else if constexpr ((std::is_integral_v<T> || std::is_enum_v<T>)&&!std::same_as<T, bool>) {
      value = LowFirst ? ReadLittle<T>() : Read<T>();
    } else {
      value = Read<T>();
    }
  }
};

// Fields receives io by reference, so decltype gives a reference type, which has to be stripped
// before its member can be named.
template <class Io>  // for `if constexpr (READS<decltype(io)>)`
constexpr bool READS = std::remove_cvref_t<Io>::IS_READER;

// Defaults that a Body inherits. A Body may hide a constant with its own of the same name, as
// SinceVersion0 does, because the lookup goes through Body<Record>.
struct SinceVersion1 {
  static constexpr int FIRST_WRITTEN = 1;  // below this version, nothing is written
  static constexpr int FIRST_READ = 0;     // below this version, only the version is read
  static constexpr bool HAS_VERSION_0 = false;
};
struct SinceVersion0 : SinceVersion1 {
  static constexpr int FIRST_WRITTEN = 0;
  static constexpr bool HAS_VERSION_0 = true;
};

// Declared only, so a record without a specialization fails to compile when its MessageOf is
// instantiated.
template <class Record>
struct Body;

template <class Record>
std::vector<uint8_t> MessageOf<Record>::Serialize(uint8_t version) const {
  if (version < Body<Record>::FIRST_WRITTEN) return {};
  using Ticks = std::chrono::duration<int64_t, std::ratio<1, 10'000'000>>;
  // The ticks from year 1 to 1970: 719162 days of 864000000000 ticks each. Added to the system
  // clock, they give the time that Timestamp expects.
  constexpr int64_t UNIX_EPOCH = 621355968000000000;
  auto now = std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch());

  MessageWriter out(version, Body<Record>::HAS_VERSION_0 && version == 0);
  // The version is a single byte and reads the same in either order, which lets a reader find it
  // before it knows the order. The Version and Timestamp stored in the record are not used.
  out(version, Record::TYPE, UNIX_EPOCH + now.count());
  Body<Record>::Fields(out, static_cast<const Record&>(*this));
  return out.Take();
}

template <class Record>
Record& MessageOf<Record>::Deserialize(std::span<const uint8_t> bytes) {
  auto& self = static_cast<Record&>(*this);
  // A separate reader peeks at the version, because the byte order must be known before the real
  // reader is built. That one starts again at byte 0.
  uint8_t version = ByteReader(bytes).Read<uint8_t>();
  if (version < Body<Record>::FIRST_READ) {
    this->Version = version;
    return self;
  }
  MessageReader in(bytes, version, Body<Record>::HAS_VERSION_0 && version == 0);
  // Fields that this version does not carry get their defaults instead of leftovers, and an
  // exception on the way leaves the target untouched.
  Record record;
  in(record.Version, record.MsgType, record.Timestamp);
  Body<Record>::Fields(in, record);
  return self = std::move(record);
}

}  // namespace Qel::KitloCore
