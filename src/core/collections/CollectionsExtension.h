#pragma once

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

}  // namespace Qel::Core
