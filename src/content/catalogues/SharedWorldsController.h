// The worlds that players share through the online service. Main thread.
#pragma once

#include <span>

#include "content/shared/PregeneratedControllerBase.h"
#include "helpers/paths/PathHelper.h"
#include "shell/GameData.h"

namespace Qel::Quarvo {

// Has two faces: callers use it as PregeneratedWorldsController, while the base class and its
// helpers ask it about single worlds through the IDataController methods. Both bases have methods
// of the same names, so the overrides below pass calls from one to the other.
class SharedWorldsController final : public PregeneratedControllerBase<GameData, SharedWorldInfo>,
                                     public PregeneratedWorldsController {
 public:
  using Base = PregeneratedControllerBase<GameData, SharedWorldInfo>;

  explicit SharedWorldsController(IServiceLocator& container);

  // --- PregeneratedWorldsController
  RestRequest GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer, const SortingData& sorting,
                      std::function<void(WorldList, int64_t)> onComplete, std::function<void(int64_t)> onFail) override;
  Core::JobRef GetIconTexture(const GameData& world, int width,
                              std::function<void(Engine::TexturePtr)> onLoaded) override;
  void ClearIconCache() override {
    // The pointer is null until the constructor's body has set it; before that there is nothing to
    // clear.
    if (IconController) IconController->ClearIconCache();
  }
  void Download(const GameData& world, std::function<void(Quarvo::DownloadResult, WorldPtr)> onComplete) override;
  // The qualifier is needed here and in the two similar methods below: without it the method would
  // call itself without end.
  bool StopDownloading() override { return Base::StopDownloading(); }
  bool StopUnpacking() override { return Base::StopUnpacking(); }
  void Upload(const WorldPtr& world, bool needSave, UploadStatePhaseCompleteDelegate onComplete) override;
  void StopUploading() override { Base::StopUploading(); }

  // --- IDataController, for worlds
  std::string GetIconDigest(const GameData& data) const override { return data.WorldData.IconDigest; }
  // There is no fallback to a local name as in FurnitureBundle::Token, so the result is as empty
  // as UniqeId is.
  std::string GetUniqueId(const GameData& data) const override { return data.WorldData.SharedInfo.UniqeId; }
  std::string GetDataName(const GameData& data) const override { return data.WorldData.WorldName; }
  // Returns a copy cut down to the service's part; SharingType and the other client fields are
  // lost.
  SharedWorldInfo GetDataInfo(const GameData& data) const override { return data.WorldData.SharedInfo; }
  ItemPtr UpdateDataOnDownloaded(const ItemPtr& data, const SharedWorldInfo& dataInfo, bool caching,
                                 const Path& folder) override;
  Path GetTempDataFilePath() const override { return PathHelper::GetPregeneratedWorldCachePath(); }

  // Makes worlds of one page of the catalogue, in its order. With a search text, only those whose name contains it or
  // whose id it is.
  static WorldList ToData(std::vector<SharedWorldInfo> infos, bool isMultiplayer, const SortingData& sorting);

 protected:
  // The base class's list request ends up here; filtering and sorting are left to ToData once the
  // answer comes.
  RestRequest SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) override;
};

}  // namespace Qel::Quarvo
