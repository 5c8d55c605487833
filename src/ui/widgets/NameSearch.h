// Finds things by name as players type it. Any thread.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/text/UpperCase.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

// One way to compare a typed text with names.
class NameSearch {
 public:
  using Rank = std::array<int, 4>;  // how well a name fits: the smaller, the better

  // In the order in which they are tried: names that hold the text come first. Only where there are none do single
  // words count, in any order, with other endings and other blanks: "DOOR OAK", "OAK DOORS" and "OAKDOOR" find "OAK
  // DOOR".
  static std::vector<NameSearch> Ways(const Engine::SearchText& wanted, KitloCore::SystemLanguage language);

  std::optional<Rank> Compare(const Engine::SearchText& name) const;  // nothing: the name does not fit
  bool IsListed(const Rank& rank, const Rank& best) const;            // whether a name is good enough beside the best

 private:
  NameSearch(Engine::SearchText wanted, KitloCore::SystemLanguage language, bool isLoose);
  std::optional<Rank> Find(const Engine::SearchText& name) const;
  std::optional<Rank> FindWords(const std::string& name) const;

  Engine::SearchText _wanted;
  std::vector<std::u32string> _words;
  std::u32string _joined;
  KitloCore::SystemLanguage _language;
  bool _isLoose;
};

// All things whose names fit, best first, and else in their order.
template <class T, class F>
std::vector<T> FindByName(const std::vector<T>& all, const Engine::SearchText& wanted,
                          KitloCore::SystemLanguage language, F&& nameOf) {
  if (wanted.Plain.empty()) return all;
  std::vector<std::pair<NameSearch::Rank, const T*>> fitting;
  std::vector<T> found;
  for (const NameSearch& search : NameSearch::Ways(wanted, language)) {
    for (const T& each : all)
      if (const auto rank = search.Compare(nameOf(each))) fitting.emplace_back(*rank, &each);
    std::ranges::stable_sort(fitting, {}, [](const auto& each) { return each.first; });
    for (const auto& [rank, thing] : fitting)
      if (search.IsListed(rank, fitting.front().first)) found.push_back(*thing);
    if (!found.empty()) break;
  }
  return found;
}

}  // namespace Qel::Quarvo
