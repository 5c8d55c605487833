// Cleans the text that players and servers have written before others see it. It becomes one line of whole letters,
// without signs that control a text or turn the direction of reading, and with four marks on a letter at most. Markup
// stays what it is: PlainInRichText. Any thread.
#pragma once

#include <string>
#include <string_view>

namespace Qel::Engine {

constexpr int MOST_LETTERS_OF_LINE = 100, MOST_LETTERS_OF_NAME = 25;

std::string CleanText(std::string_view written, int mostLetters);  // empty when there is nothing to be seen
inline std::string CleanName(std::string_view written) { return CleanText(written, MOST_LETTERS_OF_NAME); }

}  // namespace Qel::Engine
