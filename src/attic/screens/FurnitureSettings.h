// What a screen with the settings of a furniture pack is opened with.
#pragma once

#include "content/packs/FurnitureBundle.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {

struct FurnitureSettings : PanelOptions {
  BannerSettingsPanelMode FurnitureSettingsPanelMode = BannerSettingsPanelMode::Create;
  FurnitureBundlePtr Furniture;  // to edit
};

}  // namespace Qel::Quarvo
