// A sort whose order of equal elements always comes out the same. Sorts in place.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace Qel::Quarvo {

template <class T, class IsBefore>
std::vector<T>& ShellSort(std::vector<T>& data, IsBefore isBefore) {
  auto count = static_cast<int>(data.size());
  int gap = 1;
  for (int steps = static_cast<int>(std::log(std::max(count, 1)) / std::log(3.0)) - 1; steps > 1; steps--)
    gap = 3 * gap + 1;
  for (; gap > 0; gap /= 3)
    for (int start = 0; start < gap; start++)
      for (int i = start + gap; i < count; i += gap)
        for (int j = i; j >= gap && isBefore(data[j], data[j - gap]); j -= gap) std::swap(data[j], data[j - gap]);
  return data;
}

}  // namespace Qel::Quarvo
