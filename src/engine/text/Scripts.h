// What writing systems ask of a line: where it may end, and which parts of it are read from right to left. `text` is
// one paragraph, without line breaks; the results are by byte. Main thread.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

namespace Qel::Engine {

struct Reading {
  bool FromRight = false;       // the first letter with a direction decides for the paragraph
  std::vector<uint8_t> Levels;  // bidirectional levels: odd ones run from right to left. Empty: all from left to right
};
Reading ReadingOf(std::string_view text);

// Whether a line may end behind that byte: after spaces, between Chinese letters but not before a comma, and between
// Thai words. Korean words stay whole.
std::vector<bool> LineEnds(std::string_view text);

bool IsMark(char32_t letter);       // a combining mark, which belongs to the letter before it
bool IsSeparator(char32_t letter);  // a space of any width, or one that ends a line or paragraph; no control character

}  // namespace Qel::Engine
