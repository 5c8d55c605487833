// Puts values into the marks of a text: "{0}", "{1}", "{1:D2}" for at least two digits. A mark without a value stands
// as it is, and so does what a value itself contains. Any thread.
#pragma once

#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>

namespace Qel::Quarvo {

class TextValue {
 public:
  TextValue(std::string_view text) : _text(text) {}
  TextValue(const char* text) : _text(text) {}
  TextValue(const std::string& text) : _text(text) {}
  TextValue(std::integral auto number) : _text(std::to_string(number)), _isNumber(true) {}

  std::string Show(int digits) const;

 private:
  std::string _text;
  bool _isNumber = false;
};

std::string FillText(std::string_view text, std::initializer_list<TextValue> values);

}  // namespace Qel::Quarvo
