// How the console reads what is typed. Any thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Quarvo {

// The name of a block as players type it: one word in lower case, without spaces, underscores and brackets.
inline std::string ToTypedName(std::string name) {
  std::erase_if(name, [](char c) { return c == ' ' || c == '_' || c == '(' || c == ')'; });
  return Engine::ToLower(name);
}

template <class T>
std::optional<T> ReadWhole(std::string_view word) {  // with or without a sign
  if (word.starts_with("+") && !word.starts_with("+-")) word.remove_prefix(1);
  return Engine::ReadNumber<T>(word);
}

}  // namespace Qel::Quarvo
