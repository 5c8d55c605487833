// What the screen of the editor of maps lists in its drop-downs. Main thread.
#pragma once

#include <string>
#include <vector>

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo::SetupMinigameHelper {

// The names of an enumeration's members, in order of declaration. They are read once for each enumeration.
template <class E>
const std::vector<std::string>& GetEnumNames() {
  static const std::vector<std::string> enumNamesCache = [] {
    std::vector<std::string> names;
    for (const E value : KitloCore::ValuesOf<E>()) names.push_back(KitloCore::ToString(value));
    return names;
  }();
  return enumNamesCache;
}

}  // namespace Qel::Quarvo::SetupMinigameHelper
