// A set of members of an enumeration with values 0 to 31, as one number.
#pragma once

#include <cstdint>
#include <initializer_list>

namespace Qel::Quarvo {

template <class E>
class EnumSet {
 public:
  constexpr EnumSet() = default;
  constexpr EnumSet(std::initializer_list<E> members) {
    for (E member : members) _bits |= Bit(member);
  }
  constexpr bool Contains(E member) const { return (_bits & Bit(member)) != 0; }
  constexpr bool IsEmpty() const { return _bits == 0; }
  constexpr bool operator==(const EnumSet&) const = default;

 private:
  static constexpr uint32_t Bit(E member) { return uint32_t(member) < 32 ? 1u << uint32_t(member) : 0; }

  uint32_t _bits = 0;
};

}  // namespace Qel::Quarvo
