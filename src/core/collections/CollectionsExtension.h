// What lists lack: random order and random picks, a look at the top of a stack, one list out of rows. One thread.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "core/RandomManager.h"

namespace Qel::Core {

template <class List>
List& Shuffle(List& list) {
  for (int i = static_cast<int>(std::size(list)); i > 1; i--) {
    using std::swap;
    swap(list[RandomManager::Next(i)], list[i - 1]);
  }
  return list;
}

// Any element of a list, array or set that is not empty.
template <class List>
auto& GetRandom(List& list) {
  return *std::next(std::begin(list), RandomManager::Next(static_cast<int>(std::size(list))));
}

// The last element of a list that serves as a stack; nothing when it is empty.
template <class Stack>
std::optional<typename Stack::value_type> TryPeek(const Stack& stack) {
  return stack.empty() ? std::nullopt : std::optional(stack.back());
}
template <class Stack>
std::optional<typename Stack::value_type> TryPop(Stack& stack) {
  if (stack.empty()) return std::nullopt;
  std::optional top(std::move(stack.back()));
  stack.pop_back();
  return top;
}

// Lists that may be missing: equal when both are, or when their elements are, in the same order.
template <class List, class Other>
bool DoElementsEqual(const List* list, const Other* other) {
  return list && other ? std::ranges::equal(*list, *other) : !list && !other;
}

// The rows of a table, one after the other.
template <class Rows>
auto ToOneDimArray(const Rows& rows) {
  std::vector<typename Rows::value_type::value_type> all;
  for (const auto& row : rows) all.insert(all.end(), std::begin(row), std::end(row));
  return all;
}

// Numbers as bytes. std::out_of_range for one that is none.
template <class Numbers>
std::vector<uint8_t> ToByteArray(const Numbers& numbers) {
  std::vector<uint8_t> bytes;
  for (const auto number : numbers) {
    if (number < 0 || number > 255) throw std::out_of_range("Not a byte: " + std::to_string(number));
    bytes.push_back(static_cast<uint8_t>(number));
  }
  return bytes;
}

// Calls all callbacks of a list but the empty ones. One that throws ends that.
template <class Actions, class... A>
void RaiseActions(const Actions& actions, const A&... a) {
  for (const auto& action : actions)
    if (action) action(a...);
}

}  // namespace Qel::Core
