// Downloads furniture packs into the folder of the player's packs.
#pragma once

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/transfer/DownloadControllerBase.h"

namespace Qel::Quarvo {

// A pack that has arrived is whole: nothing is written but its record.
class DowloadFurnitureCompletedTask final : public DownloadCompletedTask<FurnitureBundle, SharedFurnitureInfo> {
 public:
  using DownloadCompletedTask::DownloadCompletedTask;
  // Convert throws if the client returns no pack, and that ends the download.
  void Execute(const Path& folder) override { Result = Convert(folder); }
};

// As IsPacked is false, the base class sets no Unpack function, and the files stay as they were
// fetched. That is also why StopUnpackingStrategy keeps its default, None.
class DownloadFurnitureController final : public DownloadControllerBase<FurnitureBundle, SharedFurnitureInfo> {
 public:
  using DownloadControllerBase::DownloadControllerBase;

 protected:
  // The pack's token alone decides the folder, so a cached pack and one of the player's own would
  // share it.
  Path GetDataPath(const FurnitureBundle& data, bool /*caching*/) const override {
    return FurnitureBundleManager::GetFurnitureBundlePath(data.Token());
  }
  bool IsPacked() const override { return false; }
  // The new folder replaces an older one of the same pack.
  bool KeepsOldFolder() const override { return false; }
  UIElement GetDowloadingMessage() const override { return UIElement::DownloadingFurniture; }
  bool UseLoadingScreen() const override { return false; }
  CancelStrategy StopDownloadStrategy() const override { return CancelStrategy::StopDownloadFurniture; }
  std::shared_ptr<CompletedTask> DownloadCompleted(ItemPtr data, const SharedFurnitureInfo& dataInfo,
                                                   Completed onComplete, bool caching) override {
    // The task takes its own copy of dataInfo, which therefore need not outlive the call.
    return std::make_shared<DowloadFurnitureCompletedTask>(DownloadControllerClient, std::move(data), dataInfo,
                                                           std::move(onComplete), caching);
  }
};

}  // namespace Qel::Quarvo
