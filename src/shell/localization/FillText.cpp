/*
 * Copies a text piece by piece and puts a value in place of a mark whose index it has; Show turns
 * that value into characters.
 */
#include "shell/localization/FillText.h"

#include <algorithm>
#include <optional>

#include "engine/base/Numbers.h"

namespace Qel::Quarvo {

std::string TextValue::Show(int digits) const {
  if (!_isNumber) return _text;
  const size_t sign = _text.starts_with('-') ? 1 : 0, have = _text.size() - sign;
  std::string padded = _text;
  // Zeros go behind the sign, which doesn't count as a digit: -5 with two digits is -05.
  if (have < size_t(digits)) padded.insert(sign, size_t(digits) - have, '0');
  return padded;
}

std::string FillText(std::string_view text, std::initializer_list<TextValue> values) {
  std::string filled;
  while (!text.empty()) {
    const size_t open = std::min(text.find('{'), text.size()), close = text.find('}', open);
    filled += text.substr(0, open);
    text.remove_prefix(open);
    if (text.empty()) break;
    if (close == text.npos) return filled += text;
    const std::string_view mark = text.substr(0, close - open + 1), inside = mark.substr(1, mark.size() - 2);
    const size_t colon = std::min(inside.find(":D"), inside.size());
    const std::optional<int> index = Engine::ReadNumber<int>(inside.substr(0, colon));
    const std::optional<int> digits = colon < inside.size() ? Engine::ReadNumber<int>(inside.substr(colon + 2)) : 0;
    if (index && digits && *index >= 0 && size_t(*index) < values.size()) {
      // The cap keeps a mark such as {0:D999999} from swelling the text.
      filled += values.begin()[*index].Show(std::min(*digits, 20));
      text.remove_prefix(mark.size());
    } else {
      // Steps over the brace alone, so a mark further in is still found: with one value, "{a{0}"
      // keeps "{a" and fills the rest.
      filled += '{';
      text.remove_prefix(1);
    }
  }
  return filled;
}

}  // namespace Qel::Quarvo
