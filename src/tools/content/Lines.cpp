#include "tools/content/Lines.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

namespace Qel::Quarvo {

std::vector<std::string_view> SplitWords(std::string_view text) {
  std::vector<std::string_view> words;
  for (size_t at = 0; (at = text.find_first_not_of(" \t\r", at)) != text.npos;) {
    const size_t end = std::min(text.find_first_of(" \t\r", at), text.size());
    words.push_back(text.substr(at, end - at));
    at = end;
  }
  return words;
}

std::vector<Line> ReadLines(std::string_view text) {
  std::vector<Line> lines;
  for (int number = 1; !text.empty(); ++number) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    line = line.substr(0, line.find('#'));
    if (std::vector<std::string_view> words = SplitWords(line); !words.empty())
      lines.push_back({number, std::string(line), std::move(words)});
  }
  return lines;
}

int ReadNumber(std::string_view word) {
  int number = 0;
  auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  if (word.empty() || error != std::errc() || end != word.data() + word.size())
    throw std::runtime_error("No number: " + std::string(word));
  return number;
}

}  // namespace Qel::Quarvo
