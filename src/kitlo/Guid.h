// A 16-byte id: entities, dropped items, blueprints, packs, way-points, quests. Random when made here.
#pragma once

#include <compare>
#include <cstdint>
#include <iosfwd>
#include <span>
#include <string>
#include <string_view>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

class Guid {
 public:
  static const Guid Empty;
  static constexpr size_t SIZE = 16;

  constexpr Guid() = default;
  // The bytes as ToByteArray gives them. Throws std::invalid_argument "Arg_GuidArrayCtor" unless there are 16.
  explicit Guid(std::span<const uint8_t> bytes);
  // Any of the text forms below. Throws std::invalid_argument with the fault ("Format_GuidInvLen", ...), or
  // std::overflow_error for a number with too many digits.
  explicit Guid(std::string_view text);

  static Guid NewGuid();
  static bool TryParse(std::string_view text, Guid& result);  // false and Empty on any fault

  void ToByteArray(uint8_t (&bytes)[SIZE]) const;  // the first three groups little-endian

  // One letter, either case: "D" 00112233-4455-6677-8899-aabbccddeeff, "N" without hyphens, "B" in braces,
  // "P" in parentheses, "X" {0x00112233,0x4455,0x6677,{0x88,...}}; empty means "D".
  std::string ToString(std::string_view format = "D") const;

  constexpr bool operator==(const Guid&) const = default;
  constexpr std::strong_ordering operator<=>(const Guid&) const = default;  // group by group, unsigned
  int CompareTo(const Guid& other) const;                                   // -1, 0 or 1
  int32_t GetHashCode() const;

 private:
  friend struct GuidParser;
  friend struct std::hash<Guid>;

  uint32_t _a = 0;
  uint16_t _b = 0, _c = 0;
  uint8_t _d = 0, _e = 0, _f = 0, _g = 0, _h = 0, _i = 0, _j = 0, _k = 0;
};

inline constexpr Guid Guid::Empty{};

std::ostream& operator<<(std::ostream& out, const Guid& value);

}  // namespace Qel::KitloCore

template <>
struct std::hash<Qel::KitloCore::Guid> {
  size_t operator()(const Qel::KitloCore::Guid& guid) const;
};
