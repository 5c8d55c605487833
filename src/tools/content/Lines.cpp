/*
 * Splits a text into lines of words, cuts off remarks and drops lines with nothing left, while
 * numbers still count every line of the source. The words are views into the caller's text, not
 * into the copy in Line::Text.
 */
#include "tools/content/Lines.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Quarvo {

std::vector<Line> ReadLines(std::string_view text) {
  std::vector<Line> lines;
  for (int number = 1; !text.empty(); ++number) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack a newline, so the step past it is held to what is left.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    line = line.substr(0, line.find('#'));
    if (std::vector<std::string_view> words = Engine::Words(line); !words.empty())
      lines.push_back({number, std::string(line), std::move(words)});
  }
  return lines;
}

int ReadNumber(std::string_view word) {
  const std::optional<int> number = Engine::ReadNumber<int>(word);
  if (!number) throw std::runtime_error("No number: " + std::string(word));
  return *number;
}

}  // namespace Qel::Quarvo
