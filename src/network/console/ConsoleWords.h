// How the console reads what is typed. Any thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/base/Numbers.h"

namespace Qel::Quarvo {

inline std::string ToLower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
  return lower;
}

// What separates the words of a name cannot be typed within one word.
inline std::string ToTypedName(std::string name) {
  std::erase_if(name, [](char c) { return c == ' ' || c == '_' || c == '(' || c == ')'; });
  return ToLower(name);
}

template <class T>
std::optional<T> ReadWhole(std::string_view word) {  // with or without a sign
  if (word.starts_with("+") && !word.starts_with("+-")) word.remove_prefix(1);
  return Engine::ReadNumber<T>(word);
}

}  // namespace Qel::Quarvo
