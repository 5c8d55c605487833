// Enumerations that know the names of their members. Any thread.
//
//   QEL_ENUM(SlabType, int32_t, None = 0, Up = 1, Down = 2)
//   NameOf(SlabType::Up)            "Up"; empty when the number is no member
//   ToString(SlabType(9))           "9"
//   FromName<SlabType>("Down")      SlabType::Down; nothing when there is no such name
//   for (SlabType type : ValuesOf<SlabType>())
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

class EnumNames {
 public:
  explicit EnumNames(std::string_view members);  // "A = 1, B = 2"; the text must live for ever

  std::string_view Name(int64_t value) const;
  std::optional<int64_t> Value(std::string_view name) const;
  const std::vector<int64_t>& Values() const { return _values; }  // in order of declaration

 private:
  struct Entry {
    int64_t Value;
    std::string_view Name;
  };
  std::vector<Entry> _byValue;
  std::vector<int64_t> _values;
};

template <class E>
std::string_view NameOf(E value) {
  return NamesOf(value).Name(static_cast<int64_t>(value));
}

template <class E>
requires requires(E value) { NamesOf(value); }
std::string ToString(E value) {
  std::string_view name = NameOf(value);
  return name.empty() ? std::to_string(static_cast<int64_t>(value)) : std::string(name);
}

template <class E>
std::optional<E> FromName(std::string_view name) {
  if (auto value = NamesOf(E()).Value(name)) return static_cast<E>(*value);
  return {};
}

template <class E>
std::vector<E> ValuesOf() {
  std::vector<E> values;
  for (int64_t value : NamesOf(E()).Values()) values.push_back(static_cast<E>(value));
  return values;
}

}  // namespace Qel::KitloCore

#define QEL_ENUM(Type, Width, ...)                                \
  enum class Type : Width { __VA_ARGS__ };                        \
  inline const ::Qel::KitloCore::EnumNames& NamesOf(Type) {       \
    static const ::Qel::KitloCore::EnumNames names(#__VA_ARGS__); \
    return names;                                                 \
  }

// For enumerations whose members are bits.
#define QEL_ENUM_FLAGS(Type)                                                                     \
  constexpr Type operator|(Type a, Type b) { return Type(std::uint32_t(a) | std::uint32_t(b)); } \
  constexpr Type operator&(Type a, Type b) { return Type(std::uint32_t(a) & std::uint32_t(b)); } \
  constexpr bool HasAny(Type set, Type bits) { return (set & bits) != Type(0); }
