// Uploads furniture packs of the player.
#pragma once

#include "content/packs/FurnitureBundle.h"
#include "content/transfer/UploadSharedControllerBase.h"

namespace Qel::Quarvo {

// Holds only what differs for furniture. IsPackTemporary keeps its default, so the pack's folder
// stays on the disk after the upload.
class UploadFurnitureController final : public UploadSharedControllerBase<FurnitureBundle> {
 public:
  using UploadSharedControllerBase::UploadSharedControllerBase;

  void Upload(const std::shared_ptr<FurnitureBundle>& data, bool needSave,
              UploadStatePhaseCompleteDelegate onComplete) override;

 protected:
  RestRequest Initialize(const FurnitureBundle& data, int32_t size, Initialized done) override;
  RestRequest Complete(const std::string& id, const std::string& iconDigest, Completed done) override;
  // Compares the bare file name, whatever the folder. The base moves a match behind the rest: a,
  // picture, b are sent as a, b, picture.
  bool IsScreenshot(const Path& file) const override {
    return file.filename() == FurnitureBundleManifest::BundlePreviewFilePath;
  }
  bool UseLoadingScreen() const override { return false; }
  CancelStrategy StopUploadStrategy() const override { return CancelStrategy::StopUploadFurniture; }
};

}  // namespace Qel::Quarvo
