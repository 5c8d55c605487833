// The furniture packs that players share through the online service. Main thread.
#pragma once

#include "content/packs/FurnitureBundle.h"
#include "content/shared/PregeneratedControllerBase.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ports/FurnitureBundleController.h"

namespace Qel::Quarvo {

class SharedFurnitureController final : public PregeneratedControllerBase<FurnitureBundle, SharedFurnitureInfo>,
                                        public FurnitureBundleController {
 public:
  using Base = PregeneratedControllerBase<FurnitureBundle, SharedFurnitureInfo>;

  explicit SharedFurnitureController(IServiceLocator& container);

  // --- FurnitureBundleController
  RestRequest GetList(int pageStartIndex, int pageEndIndex, const SortingData& sorting,
                      std::function<void(PackList, int64_t)> onComplete, std::function<void(int64_t)> onFail) override;
  Core::JobRef GetIconTexture(const PackPtr& pack, int width,
                              std::function<void(Engine::TexturePtr)> onLoaded) override;
  void Download(const PackPtr& pack, DownloadPriority priority,
                std::function<void(Quarvo::DownloadResult, PackPtr)> onComplete) override;
  void Upload(const PackPtr& pack, UploadStatePhaseCompleteDelegate onComplete) override;

  // --- IDataController, for furniture packs
  std::string GetIconDigest(const FurnitureBundle& data) const override { return data.IconDigest(); }
  std::string GetUniqueId(const FurnitureBundle& data) const override { return data.Token(); }
  std::string GetDataName(const FurnitureBundle& data) const override { return data.Name; }
  SharedFurnitureInfo GetDataInfo(const FurnitureBundle& data) const override { return data.SharedInfo; }
  ItemPtr UpdateDataOnDownloaded(const ItemPtr& data, const SharedFurnitureInfo& dataInfo, bool caching,
                                 const Path& folder) override;
  Path GetTempDataFilePath() const override { return PathHelper::GetFurnitureBundlesDataCachePath(); }

  // Makes packs of one page of the catalogue, in its order. With a search text, only those whose name contains it or
  // whose id it is.
  static PackList ToData(std::vector<SharedFurnitureInfo> infos, const SortingData& sorting);

 protected:
  RestRequest SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) override;
};

}  // namespace Qel::Quarvo
