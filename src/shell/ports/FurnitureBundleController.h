// The catalogue of the furniture packs that players share, and the way from there to this device. Main thread.
#pragma once

#include "shell/ports/PregeneratedWorldsController.h"

namespace Qel::Quarvo {

struct FurnitureBundle;

class FurnitureBundleController {
 public:
  using PackPtr = std::shared_ptr<FurnitureBundle>;
  using PackList = std::vector<PackPtr>;

  virtual ~FurnitureBundleController() = default;

  // Packs without their models. Pages count from 1, and both of them are included. A known answer comes inside the
  // call.
  virtual RestRequest GetList(int pageStartIndex, int pageEndIndex, const SortingData& sorting,
                              std::function<void(PackList packs, int64_t status)> onComplete,
                              std::function<void(int64_t status)> onFail) = 0;
  // The picture of a pack, at most `width` pixels wide. Null: it has none. Cancel the job with whatever shows it.
  virtual Core::JobRef GetIconTexture(const PackPtr& pack, int width,
                                      std::function<void(Engine::TexturePtr)> onLoaded) = 0;
  // Downloads a pack into the folder of its id. `onComplete` gets the pack as it lies there then, without its models.
  virtual void Download(const PackPtr& pack, DownloadPriority priority,
                        std::function<void(DownloadResult, PackPtr)> onComplete) = 0;
  virtual void Upload(const PackPtr& pack, UploadStatePhaseCompleteDelegate onComplete) = 0;
};

}  // namespace Qel::Quarvo
