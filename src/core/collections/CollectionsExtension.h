// Random order and random picks, for any list. One thread.
#pragma once

#include <iterator>
#include <utility>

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

}  // namespace Qel::Core
