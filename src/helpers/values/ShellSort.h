// A sort whose order of equal elements always comes out the same. Sorts in place.
#pragma once

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>
#include <vector>

namespace Qel::Quarvo {

// Over how many places elements move in each pass, the last pass first: 1, 4, 13...
inline std::vector<int> GenerateIntervals(int count) {
  std::vector<int> gaps;
  if (count >= 2) gaps.push_back(1);
  for (int left = static_cast<int>(std::log(std::max(count, 1)) / std::log(3.0)) - 1; left > 1; left--)
    gaps.push_back(3 * gaps.back() + 1);
  return gaps;
}

template <class T, class IsBefore>
std::vector<T>& ShellSort(std::vector<T>& data, IsBefore isBefore) {
  auto count = static_cast<int>(data.size());
  for (int gap : GenerateIntervals(count) | std::views::reverse)
    for (int start = 0; start < gap; start++)
      for (int i = start + gap; i < count; i += gap)
        for (int j = i; j >= gap && isBefore(data[j], data[j - gap]); j -= gap) std::swap(data[j], data[j - gap]);
  return data;
}

}  // namespace Qel::Quarvo
