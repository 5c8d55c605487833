// The parts of a text between white space. They point into that text.
#pragma once
#include <algorithm>
#include <string_view>
#include <vector>

namespace Qel::Engine {

inline std::vector<std::string_view> Words(std::string_view text) {
  constexpr std::string_view SPACE = " \t\r\n";
  std::vector<std::string_view> words;
  for (size_t at = 0; (at = text.find_first_not_of(SPACE, at)) != text.npos;) {
    size_t end = std::min(text.find_first_of(SPACE, at), text.size());
    words.push_back(text.substr(at, end - at));
    at = end;
  }
  return words;
}

}  // namespace Qel::Engine
