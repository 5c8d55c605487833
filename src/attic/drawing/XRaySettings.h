// Which blocks an x-ray view is to show. Main thread.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class XRaySettings {
 public:
  // Where its asset lies among the content of the project.
  static constexpr std::string_view FolderPath = "XRaySettings/Resources/", FileName = "XRaySettings.asset";

  // Read from the asset "XRaySettings" when it is first asked for. Without one nothing is in it.
  static XRaySettings& Instance();

  void AddItem(KitloCore::ItemId itemId);
  void RemoveItem(KitloCore::ItemId itemId);

  std::vector<KitloCore::ItemId> ItemsToShow;  // each once
  bool Enabled = false;

 private:
  static inline std::unique_ptr<XRaySettings> _instance;
};

}  // namespace Qel::Quarvo
