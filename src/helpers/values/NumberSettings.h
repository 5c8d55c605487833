// How large numbers are shortened: in units of the first stage that is not above the number.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace Qel::Quarvo {

struct NumberSettings {
  struct Element {
    std::string_view Symbol;
    uint64_t IntBase;
  };

  std::span<const Element> BaseStages;  // the largest first
  int NumberLength;                     // significant digits

  static const NumberSettings Default, SizeInBytes;
};

namespace Detail {
inline constexpr NumberSettings::Element COUNTS[] = {{"M", 1000000}, {"k", 1000}};
inline constexpr NumberSettings::Element SIZES[] = {{"MB", 1048576}, {"KB", 1024}, {"B", 1}};
}  // namespace Detail

inline constexpr NumberSettings NumberSettings::Default{Detail::COUNTS, 3},
    NumberSettings::SizeInBytes{Detail::SIZES, 2};

}  // namespace Qel::Quarvo
