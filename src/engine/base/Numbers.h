// The one way to read a number from a text, the same in every language of the machine. Any thread.
#pragma once
#include <charconv>
#include <cmath>
#include <concepts>
#include <optional>
#include <string_view>

namespace Qel::Engine {

// The number that a text consists of; nothing when there is anything else in it, or when it does not fit.
// "inf" and "nan" are no numbers.
template <class T>
std::optional<T> ReadNumber(std::string_view text) {
  T value{};
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  if constexpr (std::floating_point<T>) {
    if (!std::isfinite(value)) return {};
  }
  return value;
}

}  // namespace Qel::Engine
