// Finds names that fit a typed search, and how well they do. Names and words in capitals, by ToPlainCapitals().
#pragma once

#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>
#include <tuple>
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

// All things whose names fit, best first, and else in their order. Of those that fit alike, names that begin with what
// is wanted come first, and those that end in brackets last: "OAK PLANKS" before "DARK OAK PLANKS" and "OAK PLANKS
// (SLOPE)".
template <class T, class F>
std::vector<T> FindByName(const std::vector<T>& all, std::string_view wanted, F&& nameOf) {
  if (wanted.empty()) return all;
  struct Found {
    std::tuple<NameMatch, bool, bool> Rank;
    const T* Thing;
  };
  std::vector<Found> matches;
  for (const T& each : all) {
    const std::string_view name = nameOf(each);
    if (const NameMatch match = MatchName(name, wanted); match != NameMatch::None)
      matches.push_back({{match, !name.starts_with(wanted), name.ends_with(')')}, &each});
  }
  std::ranges::stable_sort(matches, {}, &Found::Rank);
  std::vector<T> found;
  found.reserve(matches.size());
  for (const Found& match : matches) found.push_back(*match.Thing);
  return found;
}

}  // namespace Qel::Quarvo
