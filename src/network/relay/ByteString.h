// An unchangeable string of bytes. Joining and cutting copy no bytes: the parts refer to the same arrays.
#pragma once

#include <cstdint>
#include <memory>
#include <ostream>
#include <span>
#include <vector>

namespace Qel::Quarvo::Relay {

class ByteString {
 public:
  using Array = std::shared_ptr<const std::vector<uint8_t>>;
  struct Segment {
    Array Bytes;
    int Offset, Count;
  };

  static const ByteString Empty;

  // Refers to a part of the array. Throws std::invalid_argument or std::out_of_range if the array is too short.
  static ByteString FromBytes(Array array);
  static ByteString FromBytes(Array array, int offset, int count);

  ByteString(std::vector<Segment> buffers, int count) : _buffers(std::move(buffers)), _count(count) {}
  explicit ByteString(Segment segment) : _buffers{segment}, _count(segment.Count) {}

  int Count() const { return _count; }
  bool IsEmpty() const { return _count == 0; }

  // A part of the string. An `index` outside is moved to the nearest byte, and a `count` that is too large is reduced.
  ByteString Slice(int index) const { return Slice(index, _count - index); }
  ByteString Slice(int index, int count) const;
  ByteString Concat(const ByteString& other) const;

  std::vector<uint8_t> ToArray() const;
  int CopyTo(std::span<uint8_t> buffer, int index, int count) const;  // returns the number of copied bytes
  void WriteTo(std::ostream& stream) const;

  bool operator==(const ByteString& other) const;  // equal bytes; the segments do not matter
  int32_t GetHashCode() const;

  class Enumerator {  // for one pass: for (uint8_t byte : string)
   public:
    explicit Enumerator(const ByteString& string) : _string(&string) { SkipEmpty(); }
    uint8_t operator*() const { return (*Current().Bytes)[static_cast<size_t>(Current().Offset + _at)]; }
    Enumerator& operator++() {
      ++_at;
      SkipEmpty();
      return *this;
    }
    bool operator==(std::default_sentinel_t) const { return _segment == _string->_buffers.size(); }

   private:
    const Segment& Current() const { return _string->_buffers[_segment]; }
    void SkipEmpty();

    const ByteString* _string;
    size_t _segment = 0;
    int _at = 0;
  };
  Enumerator begin() const { return Enumerator(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::pair<size_t, int> GetBufferFittingIndex(int index) const;  // the segment, and the index in it

  std::vector<Segment> _buffers;
  int _count;
};

}  // namespace Qel::Quarvo::Relay
