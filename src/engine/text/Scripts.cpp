/*
 * Tells for the bytes of one paragraph where a line may end and in which direction the text runs.
 * ReadingOf decodes the UTF-8, lets FriBidi compute a level per letter and spreads it over that
 * letter's bytes. LineEnds takes the general rules of libunibreak first, then withdraws breaks
 * inside Korean words and adds those between Thai words, which libthai finds. Both skip the
 * decoding when no byte is high enough for the scripts they look for.
 */
#include "engine/text/Scripts.h"

#include <fribidi.h>
#include <hb.h>
#include <linebreak.h>
#include <thai/thbrk.h>
#include <thai/thwbrk.h>

#include <algorithm>
#include <memory>
#include <string>

#include "engine/base/Utf8.h"

namespace Qel::Engine {
namespace {

// Two lists of equal length: `Ends[i]` is the offset just behind letter i, so `Ends[i] - 1` is its
// last byte. "aé" gives the ends 1 and 3.
struct CodePoints {
  std::vector<char32_t> Codes;
  std::vector<size_t> Ends;  // bytes
};
CodePoints ToCodePoints(std::string_view text) {
  CodePoints letters;
  for (size_t at = 0; at < text.size();) {
    letters.Codes.push_back(TakeLetter(text, at));
    letters.Ends.push_back(at);
  }
  return letters;
}

bool IsThai(char32_t letter) { return letter >= 0x0E00 && letter < 0x0E80; }
bool IsKorean(char32_t letter) {
  return (letter >= 0xAC00 && letter < 0xD7A4) || (letter >= 0x1100 && letter < 0x1200);
}

// The range test relies on HarfBuzz numbering its five letter categories in a row, from lowercase
// to uppercase. The 0 that LineEnds passes behind the last letter is a control character and so
// not in a word.
bool IsInWord(char32_t letter) {
  const auto category = hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
  return category == HB_UNICODE_GENERAL_CATEGORY_DECIMAL_NUMBER || IsMark(letter) ||
         (category >= HB_UNICODE_GENERAL_CATEGORY_LOWERCASE_LETTER &&
          category <= HB_UNICODE_GENERAL_CATEGORY_UPPERCASE_LETTER);
}

// Finds where a line may end among the Thai letters from `first` to `end`: they have no spaces between words.
void BreakThai(const CodePoints& letters, size_t first, size_t end, std::vector<bool>& ends) {
  static const std::unique_ptr<ThBrk, decltype(&th_brk_delete)> words(th_brk_new(nullptr), th_brk_delete);
  // Without a dictionary the Thai run keeps the breaks that LineEnds already has.
  if (!words) return;
  std::vector<thwchar_t> thai(letters.Codes.begin() + ptrdiff_t(first), letters.Codes.begin() + ptrdiff_t(end));
  // libthai reads up to a terminating zero.
  thai.push_back(0);
  std::vector<int> begins(thai.size());
  const int count = th_brk_wc_find_breaks(words.get(), thai.data(), begins.data(), begins.size());
  // A found position is the index of a word's first letter within the run, so the break belongs to
  // the last byte of the letter before it. With `first` 2, position 3 marks the end of letter 4.
  // The edges of the run are left as they were.
  for (int i = 0; i < count; ++i)
    if (const size_t begin = first + size_t(begins[size_t(i)]); begin > first && begin < end)
      ends[letters.Ends[begin - 1] - 1] = true;
}

}  // namespace

// Enclosing marks have a category of their own and do not count.
bool IsMark(char32_t letter) {
  const auto category = hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
  return category == HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK ||
         category == HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK;
}

bool IsSeparator(char32_t letter) {
  const auto category = hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
  return category == HB_UNICODE_GENERAL_CATEGORY_SPACE_SEPARATOR ||
         category == HB_UNICODE_GENERAL_CATEGORY_LINE_SEPARATOR ||
         category == HB_UNICODE_GENERAL_CATEGORY_PARAGRAPH_SEPARATOR;
}

Reading ReadingOf(std::string_view text) {
  constexpr uint8_t HEBREW = 0xD6;  // first UTF-8 byte of Hebrew; no lower one begins a right-to-left letter
  Reading reading;
  if (std::ranges::all_of(text, [](char byte) { return uint8_t(byte) < HEBREW; })) return reading;
  const CodePoints letters = ToCodePoints(text);
  const auto count = FriBidiStrIndex(letters.Codes.size());
  const std::vector<FriBidiChar> codes(letters.Codes.begin(), letters.Codes.end());
  std::vector<FriBidiCharType> types(codes.size());
  std::vector<FriBidiBracketType> brackets(codes.size());
  std::vector<FriBidiLevel> levels(codes.size());
  fribidi_get_bidi_types(codes.data(), count, types.data());
  fribidi_get_bracket_types(codes.data(), count, types.data(), brackets.data());
  // Neutral on entry, so that FriBidi looks for the first letter with a direction and writes the
  // result back here.
  FriBidiParType direction = FRIBIDI_PAR_ON;
  // The result is the highest level plus one, or 0 on failure. At 1 or less nothing runs from the
  // right, and the empty levels say so.
  if (fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &direction, levels.data()) <= 1)
    return reading;
  reading.FromRight = FRIBIDI_IS_RTL(direction);
  // Each resize fills only the new bytes: ends 1 and 3 with levels 0 and 1 give 0, 1, 1.
  for (size_t i = 0; i < levels.size(); ++i) reading.Levels.resize(letters.Ends[i], uint8_t(levels[i]));
  return reading;
}

std::vector<bool> LineEnds(std::string_view text) {
  static const bool isReady = (init_linebreak(), true);
  (void)isReady;
  std::string found(text.size(), LINEBREAK_NOBREAK);
  set_linebreaks_utf8(reinterpret_cast<const utf8_t*>(text.data()), text.size(), nullptr, found.data());
  std::vector<bool> ends(text.size());
  // The result for a letter is at its last byte; bytes inside a letter, and breaks that are
  // forced, become false.
  for (size_t i = 0; i < text.size(); ++i) ends[i] = found[i] == LINEBREAK_ALLOWBREAK;
  // Thai and Korean letters take three bytes in UTF-8, and the first of three is at least 0xE0.
  if (std::ranges::all_of(text, [](char byte) { return uint8_t(byte) < 0xE0; })) return ends;

  const CodePoints letters = ToCodePoints(text);
  for (size_t i = 0; i < letters.Codes.size(); ++i) {
    const char32_t letter = letters.Codes[i], next = i + 1 < letters.Codes.size() ? letters.Codes[i + 1] : 0;
    // The general rules allow a break between two Korean syllables; here it is taken back, also
    // where a syllable meets a digit or a letter of another script.
    if ((IsKorean(letter) && IsInWord(next)) || (IsInWord(letter) && IsKorean(next))) ends[letters.Ends[i] - 1] = false;
    if (!IsThai(letter)) continue;
    const size_t first = i;
    while (i + 1 < letters.Codes.size() && IsThai(letters.Codes[i + 1])) ++i;
    BreakThai(letters, first, i + 1, ends);
  }
  return ends;
}

}  // namespace Qel::Engine
