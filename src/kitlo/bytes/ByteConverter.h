// How a value becomes bytes, in every file and message of the game: integers, enumerations and the parts of integer
// vectors with the high byte first, floats and doubles with the low byte first, a bool as 1 or 0 (and only 1 reads as
// true), a text as its byte count (int32) and UTF-8.
//
// Records are written with ByteWriter and read with ByteReader; the functions at the end work on an array and an
// offset and return the number of bytes. Reading or writing past the end throws std::out_of_range.
#pragma once

#include <bit>
#include <concepts>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>

#include "kitlo/Guid.h"
#include "kitlo/math/Vector3f.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {

template <class T>
concept PlainValue = std::is_arithmetic_v<T> || std::is_enum_v<T> || std::same_as<T, Vector3i> ||
    std::same_as<T, Vector2i> || std::same_as<T, Vector3f> || std::same_as<T, Guid>;

namespace ByteConverter {

static_assert(std::endian::native == std::endian::little);

template <class T>
constexpr T SwapBytes(T value) {
  if constexpr (sizeof(T) == 2) return static_cast<T>(__builtin_bswap16(static_cast<uint16_t>(value)));
  if constexpr (sizeof(T) == 4) return static_cast<T>(__builtin_bswap32(static_cast<uint32_t>(value)));
  if constexpr (sizeof(T) == 8) return static_cast<T>(__builtin_bswap64(static_cast<uint64_t>(value)));
  return value;
}

// The byte form of every plain value is as long as the value in memory.
template <PlainValue T>
inline void Store(uint8_t* to, const T& value) {
  if constexpr (std::same_as<T, Vector3i>) {
    Store(to, value.x), Store(to + 4, value.y), Store(to + 8, value.z);
  } else if constexpr (std::same_as<T, Vector2i>) {
    Store(to, value.x), Store(to + 4, value.z);
  } else if constexpr (std::is_enum_v<T>) {
    Store(to, static_cast<std::underlying_type_t<T>>(value));
  } else if constexpr (std::is_integral_v<T>) {
    T swapped = SwapBytes(value);
    std::memcpy(to, &swapped, sizeof(T));
  } else {
    std::memcpy(to, &value, sizeof(T));
  }
}

template <PlainValue T>
inline T Load(const uint8_t* from) {
  if constexpr (std::same_as<T, bool>) {
    return *from == 1;
  } else if constexpr (std::same_as<T, Vector3i>) {
    return {Load<int32_t>(from), Load<int32_t>(from + 4), Load<int32_t>(from + 8)};
  } else if constexpr (std::same_as<T, Vector2i>) {
    return {Load<int32_t>(from), Load<int32_t>(from + 4)};
  } else if constexpr (std::is_enum_v<T>) {
    return static_cast<T>(Load<std::underlying_type_t<T>>(from));
  } else {
    T value;
    std::memcpy(static_cast<void*>(&value), from, sizeof(T));
    return std::is_integral_v<T> ? SwapBytes(value) : value;
  }
}

inline void CheckRange(size_t size, size_t offset, size_t count) {
  if (offset > size || size - offset < count) throw std::out_of_range("bytes past the end of the array");
}

template <PlainValue T>
int ToByteArray(const T& source, std::span<uint8_t> destination, size_t offset) {
  CheckRange(destination.size(), offset, sizeof(T));
  Store(destination.data() + offset, source);
  return sizeof(T);
}

template <PlainValue T>
int FromByteArray(std::span<const uint8_t> source, size_t offset, T& value) {
  CheckRange(source.size(), offset, sizeof(T));
  value = Load<T>(source.data() + offset);
  return sizeof(T);
}

int ToByteArray(std::string_view text, std::span<uint8_t> destination, size_t offset);  // the text alone
int ToByteArray(std::span<const uint8_t> bytes, std::span<uint8_t> destination, size_t offset);
int ToByteArrayWithSize(std::string_view text, std::span<uint8_t> destination, size_t offset);
int FromByteArray(std::span<const uint8_t> source, size_t offset, int length, std::string& text);
int FromByteArrayWithSize(std::span<const uint8_t> source, size_t offset, std::string& text);
inline int GetByteCount(std::string_view text) { return static_cast<int>(text.size()); }

}  // namespace ByteConverter
}  // namespace Qel::KitloCore
