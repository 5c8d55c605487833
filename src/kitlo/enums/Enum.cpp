/*
 * Turns the text of a member list into two tables, one in order of declaration and one sorted by
 * number. Numbers are then found by binary search, names by going through the entries one by one.
 * The names are views into the text given to the constructor.
 */
#include "kitlo/enums/Enum.h"

#include <algorithm>
#include <charconv>

namespace Qel::KitloCore {

EnumNames::EnumNames(std::string_view members) {
  while (!members.empty()) {
    std::string_view member = members.substr(0, members.find(','));
    // The last member has no comma after it, so the cut is limited to what is left.
    members.remove_prefix(std::min(member.size() + 1, members.size()));
    member.remove_prefix(std::min(member.find_first_not_of(' '), member.size()));
    // As in C++, a member without a number follows the one before it: "A = 4, B" makes B 5.
    int64_t value = _values.empty() ? 0 : _values.back() + 1;
    if (size_t equals = member.find(" = "); equals != member.npos) {
      // Members need plain decimal numbers, with a minus sign if negative: from_chars stops at the
      // x of 0x10 and would give 0.
      std::from_chars(member.data() + equals + 3, member.data() + member.size(), value);
      member = member.substr(0, equals);
    }
    _values.push_back(value);
    _byValue.push_back({value, member});
  }
  // Name takes the first entry with a number, so the stable sort lets the member declared first
  // win among equals.
  std::ranges::stable_sort(_byValue, {}, &Entry::Value);
}

std::string_view EnumNames::Name(int64_t value) const {
  auto entry = std::ranges::lower_bound(_byValue, value, {}, &Entry::Value);
  return entry != _byValue.end() && entry->Value == value ? entry->Name : std::string_view();
}

std::optional<int64_t> EnumNames::Value(std::string_view name) const {
  auto entry = std::ranges::find(_byValue, name, &Entry::Name);
  if (entry == _byValue.end()) return {};
  return entry->Value;
}

}  // namespace Qel::KitloCore
