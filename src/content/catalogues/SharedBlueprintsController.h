// The building plans that players share through the online service, and the archive with many of them. Main thread.
#pragma once

#include "blueprints/model/Blueprint.h"
#include "content/catalogues/PlansArchive.h"
#include "content/shared/PregeneratedControllerBase.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ports/PregeneratedBlueprintsController.h"

namespace Qel::Quarvo {

class SharedBlueprintsController final : public PregeneratedControllerBase<Blueprint, SharedBlueprintInfo>,
                                         public PregeneratedBlueprintsController {
 public:
  using Base = PregeneratedControllerBase<Blueprint, SharedBlueprintInfo>;

  explicit SharedBlueprintsController(IServiceLocator& container);
  ~SharedBlueprintsController() override;

  // --- PregeneratedBlueprintsController
  RestRequest GetList(int pageStartIndex, int pageEndIndex, const SortingData& sorting,
                      std::function<void(PlanList, int64_t)> onComplete, std::function<void(int64_t)> onFail) override;
  Core::JobRef GetIconTexture(const Blueprint& plan, int width,
                              std::function<void(Engine::TexturePtr)> onLoaded) override;
  void Download(const Blueprint& plan, bool caching, std::function<void(Quarvo::DownloadResult, PlanPtr)> onComplete,
                const std::string& requestId = {}, const Path& dataPath = {}) override;
  bool IsDownloading(const Blueprint& plan) const override { return DownloadController->IsWaitingOrRunning(plan); }
  void StopDownloading() override { Base::StopDownloading(); }
  RestRequest UnlockBlueprint(const std::string& category, std::function<void(PlanPtr)> onUnlocked) override;

  // Downloads one of `plans` into the cache, for plans that are only looked at. Fails when it is there already.
  void DownloadCachedBlueprint(const PlanList& plans, const SharedBlueprintInfo& info,
                               std::function<void(Quarvo::DownloadResult, PlanPtr)> onComplete);
  ICacheInfo& CacheInfo() override { return _archive.Info; }

  // --- IDataController, for building plans
  std::string GetIconDigest(const Blueprint& data) const override { return data.IconDigest; }
  std::string GetUniqueId(const Blueprint& data) const override { return data.SharedInfo.UniqeId; }
  std::string GetDataName(const Blueprint& data) const override { return data.Name(); }
  SharedBlueprintInfo GetDataInfo(const Blueprint& data) const override { return data.SharedInfo; }
  ItemPtr UpdateDataOnDownloaded(const ItemPtr& data, const SharedBlueprintInfo& dataInfo, bool caching,
                                 const Path& folder) override;
  Path GetTempDataFilePath() const override { return PathHelper::GetPregeneratedBlueprintsCachePath(); }

  static PlanPtr Convert(const SharedBlueprintInfo& info, std::string_view category);
  static PlanList ToData(std::vector<SharedBlueprintInfo> infos, const SortingData& sorting);

 protected:
  RestRequest SendRequest(const UserRequest& request, Listed onComplete, NotListed onFail) override;
  void OnApplicationClosed() override;

 private:
  void OnEjectedGame();

  PlansArchive _archive;
  RestRequest _unlockBlueprintRequest, _blueprintsRequest;
  Core::Subscriptions _ejected;
};

}  // namespace Qel::Quarvo
