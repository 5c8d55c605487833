// Finds names that fit a typed search, and how well they do. Names and words in capitals, by ToUpperCase().
#pragma once

#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Qel::Quarvo {

enum class NameMatch { Whole, Word, Beginning, Inside, None };  // best first: "CHEST" finds chests before chestplates

inline NameMatch MatchName(std::string_view name, std::string_view wanted) {
  if (name == wanted) return NameMatch::Whole;
  const auto isEdge = [name](size_t at) {  // whether a word begins or ends there
    return at >= name.size() || (static_cast<unsigned char>(name[at]) < 0x80 && !std::isalnum(name[at]));
  };
  NameMatch best = NameMatch::None;
  for (size_t at = name.find(wanted); at != name.npos; at = name.find(wanted, at + 1)) {
    const bool begins = at == 0 || isEdge(at - 1), ends = isEdge(at + wanted.size());
    best = std::min(best, begins && ends ? NameMatch::Word : begins ? NameMatch::Beginning : NameMatch::Inside);
    if (wanted.empty()) break;
  }
  return best;
}

// All things whose names fit, best first, and else in their order.
template <class T, class F>
std::vector<T> FindByName(const std::vector<T>& all, std::string_view wanted, F&& nameOf) {
  if (wanted.empty()) return all;
  std::vector<std::pair<NameMatch, const T*>> matches;
  for (const T& each : all)
    if (const NameMatch match = MatchName(nameOf(each), wanted); match != NameMatch::None)
      matches.emplace_back(match, &each);
  std::ranges::stable_sort(matches, {}, &std::pair<NameMatch, const T*>::first);
  std::vector<T> found;
  found.reserve(matches.size());
  for (const auto& [match, each] : matches) found.push_back(*each);
  return found;
}

}  // namespace Qel::Quarvo
