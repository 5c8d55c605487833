// Which blocks an x-ray view is to show. Main thread.
#pragma once

#include <algorithm>
#include <vector>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class XRaySettings {
 public:
  static XRaySettings& Instance() {
    static XRaySettings instance;
    return instance;
  }

  void AddItem(KitloCore::ItemId itemId) {
    if (std::ranges::find(ItemsToShow, itemId) == ItemsToShow.end()) ItemsToShow.push_back(itemId);
  }
  void RemoveItem(KitloCore::ItemId itemId) { std::erase(ItemsToShow, itemId); }

  std::vector<KitloCore::ItemId> ItemsToShow;  // each once
  bool Enabled = false;
};

}  // namespace Qel::Quarvo
