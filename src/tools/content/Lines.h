// Source files of pictures and tables: words in lines; what follows a # is a remark.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Qel::Quarvo {

struct Line {
  int Number;
  std::string Text;                     // without its comment
  std::vector<std::string_view> Words;  // of the text that was read
};

std::vector<Line> ReadLines(std::string_view text);  // without empty ones; the text must outlive them

int ReadNumber(std::string_view word);  // std::runtime_error when it is none

}  // namespace Qel::Quarvo
