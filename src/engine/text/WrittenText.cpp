/*
 * Filters text in one pass: each letter is decoded, written again to see whether its bytes were
 * whole, and then kept, turned into a space or dropped. The tables of ranges decide which.
 * CleanText() keeps its whole state in locals, so one call does not affect another.
 */
#include "engine/text/WrittenText.h"

#include <algorithm>

#include "engine/base/Utf8.h"
#include "engine/text/Scripts.h"

namespace Qel::Engine {

namespace {

constexpr int MOST_MARKS = 4;

struct LetterRange {
  char32_t First, Last;
  bool Has(char32_t letter) const { return First <= letter && letter <= Last; }
};

// Tabs and ends of lines and paragraphs.
constexpr LetterRange GAPS[] = {{'\t', '\r'}, {0x85, 0x85}, {0x2028, 0x2029}};
// Controls, directions of reading, marks of byte order, parts of damaged letters, notes and tags.
constexpr LetterRange CONTROLS[] = {{0, 0x1F},        {0x7F, 0x9F},       {0x61C, 0x61C},          {0x200E, 0x200F},
                                    {0x202A, 0x202E}, {0x2066, 0x206F},   {0xD800, 0xDFFF},        {0xFEFF, 0xFEFF},
                                    {0xFFF9, 0xFFFB}, {0xE0000, 0xE0FFF}, {0x110000, ~char32_t(0)}};
constexpr LetterRange BLANKS[] = {{' ', ' '},       {0xA0, 0xA0},     {0xAD, 0xAD},     {0x115F, 0x1160},
                                  {0x1680, 0x1680}, {0x2000, 0x200D}, {0x202F, 0x202F}, {0x205F, 0x2060},
                                  {0x2800, 0x2800}, {0x3000, 0x3000}, {0x3164, 0x3164}, {0xFFA0, 0xFFA0}};

template <size_t N>
bool IsOneOf(const LetterRange (&all)[N], char32_t letter) {
  return std::ranges::any_of(all, [&](const LetterRange& some) { return some.Has(letter); });
}

}  // namespace

std::string CleanText(std::string_view written, int mostLetters) {
  std::string clean, letterBytes;
  size_t end = 0;  // behind the last letter that can be seen
  int count = 0, marks = 0;
  for (size_t at = 0; at < written.size() && count < mostLetters;) {
    const size_t begin = at;
    char32_t letter = TakeLetter(written, at);
    letterBytes.clear();
    AddLetter(letterBytes, letter);
    // A letter whose bytes differ once it is written again was no proper UTF-8.
    const bool isDamaged = letterBytes != written.substr(begin, at - begin);
    // Must come before the test for controls, which would drop tabs and ends of lines and so join
    // the words around them.
    if (IsOneOf(GAPS, letter)) letter = ' ';
    if (isDamaged || IsOneOf(CONTROLS, letter)) continue;
    // Controls have been left out by now and do not reset the count: marks on both sides of one
    // add up.
    marks = IsMark(letter) ? marks + 1 : 0;
    const bool isBlank = IsOneOf(BLANKS, letter);
    if (marks > MOST_MARKS || (isBlank && end == 0)) continue;
    AddLetter(clean, letter);
    ++count;
    if (!isBlank) end = clean.size();
  }
  // Cuts blanks at the end: "ab" with two spaces and a limit of 3 is "ab " up to here and ends as
  // "ab".
  clean.resize(end);
  return clean;
}

}  // namespace Qel::Engine
