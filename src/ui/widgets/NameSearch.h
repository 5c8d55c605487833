// Finds things by name as players type it. Any thread.
#pragma once

#include <cstddef>
#include <vector>

#include "engine/text/UpperCase.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

// The places of all names that fit, best first, and else in their order. These are the names that hold the text. Only
// where there are none do single words count, in any order, with other endings and other blanks: "DOOR OAK", "OAK
// DOORS" and "OAKDOOR" find "OAK DOOR".
std::vector<size_t> FindNames(const std::vector<const Engine::SearchText*>& names, const Engine::SearchText& typed,
                              KitloCore::SystemLanguage language);

// The same for things that have names. Without a text, all of them.
template <class T, class F>
std::vector<T> FindByName(const std::vector<T>& all, const Engine::SearchText& typed,
                          KitloCore::SystemLanguage language, F&& nameOf) {
  if (typed.Plain.empty()) return all;
  std::vector<const Engine::SearchText*> names;
  for (const T& each : all) names.push_back(&nameOf(each));
  std::vector<T> found;
  for (const size_t place : FindNames(names, typed, language)) found.push_back(all[place]);
  return found;
}

}  // namespace Qel::Quarvo
