// Values and lists as short texts, for log lines and descriptions. Any thread.
//
//   ToStr(5, "|")                    |5|
//   ToStr(std::optional<int>())      null
//   ToStr(std::vector{1, 2})         [ '1', '2' ]; a pointer to no list at all: []
#pragma once

#include <concepts>
#include <filesystem>
#include <ranges>
#include <sstream>
#include <string>
#include <string_view>
#include <type_traits>

#include "kitlo/enums/Enum.h"

namespace Qel::Core {

// Turns a value into text through the first branch of ToStr that fits its type, chosen at compile
// time. Pointers, optionals and list elements call ToStr again with the same wrapper, so nested
// values are handled to any depth. ListLike leaves out strings and paths, which are ranges too but
// should read as one text.
template <class T>
concept ListLike = std::ranges::input_range<const T> && !std::convertible_to<const T&, std::string_view> &&
                   !std::is_same_v<T, std::filesystem::path>;

// The order of the branches matters: a char pointer can be dereferenced too, and would print a
// single character if the string branch did not come first.
template <class T>
std::string ToStr(const T& value, std::string_view wrapperIfNotNull = {}) {
  const auto wrapped = [&](std::string_view text) {
    return std::string(wrapperIfNotNull).append(text).append(wrapperIfNotNull);
  };
  if constexpr (std::is_same_v<T, bool>) {
    return wrapped(value ? "True" : "False");
  } else if constexpr (std::is_same_v<T, std::filesystem::path>) {
    // Only the last part: "a/b.txt" gives "b.txt".
    return wrapped(value.filename().string());
  } else if constexpr (std::convertible_to<const T&, std::string_view>) {
    // A null char pointer must be caught before it becomes a string_view, which would read through
    // it.
    if constexpr (std::is_pointer_v<T>)
      if (!value) return "null";
    return wrapped(value);
  } else if constexpr (!std::is_array_v<T> &&
                       requires { value ? *value : *value; }) {  // a pointer or an optional value
    // The wrapper goes to the value inside; the texts for a missing one stay bare.
    if (value) return ToStr(*value, wrapperIfNotNull);
    return ListLike<std::remove_cvref_t<decltype(*value)>> ? "[]" : "null";
  } else if constexpr (requires { value.ToString(); }) {
    return wrapped(value.ToString());
  } else if constexpr (std::is_enum_v<T>) {
    return wrapped(KitloCore::ToString(value));
  } else if constexpr (ListLike<T>) {
    std::string text;
    // With "|" as wrapper, 1 and 2 give [ '|1|', '|2|' ].
    for (const auto& item : value) text.append(text.empty() ? "'" : ", '").append(ToStr(item, wrapperIfNotNull)) += "'";
    return "[ " + text + " ]";
  } else {
    // The type needs a stream operator. A uint8_t comes out as a character, not as a number.
    std::ostringstream text;
    text << value;
    return wrapped(text.str());
  }
}

}  // namespace Qel::Core
