// Letters (code points) in UTF-8. What is damaged gives wrong letters, but never reads beyond the text.
#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

namespace Qel::Engine {

inline bool IsInsideLetter(char byte) { return (byte & 0xC0) == 0x80; }  // a UTF-8 continuation byte

// The letter at `at`, which moves behind it.
inline char32_t TakeLetter(std::string_view text, size_t& at) {
  const auto first = static_cast<uint8_t>(text[at++]);
  if (first < 0x80) return first;
  const size_t end = std::min(at + (first < 0xE0 ? 1 : first < 0xF0 ? 2 : 3), text.size());
  char32_t letter = first & (first < 0xE0 ? 0x1F : first < 0xF0 ? 0x0F : 0x07);
  for (; at < end && IsInsideLetter(text[at]); ++at) letter = letter << 6 | (text[at] & 0x3F);
  return letter;
}

inline void AddLetter(std::string& text, char32_t letter) {
  const auto add = [&](char32_t lead, int shift) {
    text += char(lead | letter >> shift);
    while (shift > 0) text += char(0x80 | (letter >> (shift -= 6) & 0x3F));
  };
  letter < 0x80 ? add(0, 0) : letter < 0x800 ? add(0xC0, 6) : letter < 0x10000 ? add(0xE0, 12) : add(0xF0, 18);
}

inline int CountLetters(std::string_view text) {
  return static_cast<int>(std::count_if(text.begin(), text.end(), [](char byte) { return !IsInsideLetter(byte); }));
}
inline std::string_view FirstLetters(std::string_view text, int most) {
  for (size_t at = 0; at < text.size(); ++at)
    if (!IsInsideLetter(text[at]) && most-- == 0) return text.substr(0, at);
  return text;
}

}  // namespace Qel::Engine
