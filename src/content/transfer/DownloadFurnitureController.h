// Downloads furniture packs into the folder of the player's packs.
#pragma once

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/transfer/DownloadControllerBase.h"

namespace Qel::Quarvo {

class DownloadFurnitureController final : public DownloadControllerBase<FurnitureBundle, SharedFurnitureInfo> {
 public:
  using DownloadControllerBase::DownloadControllerBase;

 protected:
  Path GetDataPath(const FurnitureBundle& data, bool /*caching*/) const override {
    return FurnitureBundleManager::GetFurnitureBundlePath(data.Token());
  }
  bool IsPacked() const override { return false; }
  bool KeepsOldFolder() const override { return false; }
  UIElement GetDowloadingMessage() const override { return UIElement::DownloadingFurniture; }
  bool UseLoadingScreen() const override { return false; }
  CancelStrategy StopDownloadStrategy() const override { return CancelStrategy::StopDownloadFurniture; }
};

}  // namespace Qel::Quarvo
