#pragma once
#include <string_view>

namespace Qel::Engine {

inline std::string_view Trim(std::string_view text) {  // without the white space at both ends; points into the text
  constexpr std::string_view SPACE = " \t\r\n\v\f";
  const size_t first = text.find_first_not_of(SPACE);
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(SPACE) - first + 1);
}

}  // namespace Qel::Engine
