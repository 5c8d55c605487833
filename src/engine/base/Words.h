// Small helpers for texts: their words, the white space around them, and small letters. A `string_view` that is given
// back points into the text.
#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

namespace Qel::Engine {

inline constexpr std::string_view WHITE_SPACE = " \t\r\n\v\f";

inline std::string_view Trim(std::string_view text) {
  const size_t first = text.find_first_not_of(WHITE_SPACE);
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(WHITE_SPACE) - first + 1);
}
inline bool IsBlank(std::string_view text) { return Trim(text).empty(); }

inline std::vector<std::string_view> Words(std::string_view text) {
  std::vector<std::string_view> words;
  for (size_t at = 0; (at = text.find_first_not_of(WHITE_SPACE, at)) != text.npos;) {
    size_t end = std::min(text.find_first_of(WHITE_SPACE, at), text.size());
    words.push_back(text.substr(at, end - at));
    at = end;
  }
  return words;
}

// Of A to Z alone: for names and keys. What the player reads or types is folded by ToPlainCapitals().
constexpr char ToLower(char letter) { return letter >= 'A' && letter <= 'Z' ? char(letter - 'A' + 'a') : letter; }
inline std::string ToLower(std::string_view text) {
  std::string lower(text);
  for (char& letter : lower) letter = ToLower(letter);
  return lower;
}
inline bool IsSameIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return ToLower(x) == ToLower(y); });
}

}  // namespace Qel::Engine
