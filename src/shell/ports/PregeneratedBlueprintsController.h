// The catalogue of the building plans that players share, and the way from there to this device. Main thread.
#pragma once

#include <filesystem>

#include "shell/ports/PregeneratedWorldsController.h"

namespace Qel::Quarvo {

class Blueprint;

class PregeneratedBlueprintsController {
 public:
  using PlanPtr = std::shared_ptr<Blueprint>;
  using PlanList = std::vector<PlanPtr>;

  virtual ~PregeneratedBlueprintsController() = default;

  // Plans without their blocks. Pages count from 1, and both of them are included. A known answer comes inside the
  // call.
  virtual RestRequest GetList(int pageStartIndex, int pageEndIndex, const SortingData& sorting,
                              std::function<void(PlanList plans, int64_t status)> onComplete,
                              std::function<void(int64_t status)> onFail) = 0;
  // The picture of a plan, at most `width` pixels wide. Null: it has none. Cancel the job with whatever shows it.
  virtual Core::JobRef GetIconTexture(const Blueprint& plan, int width,
                                      std::function<void(Engine::TexturePtr)> onLoaded) = 0;
  // Downloads a plan into the folder of its id; `caching`: among those that are only looked at. `onComplete` gets the
  // plan as it lies there then, with its blocks. `requestId`: of a moderator's export, for which a cached plan is
  // fetched anew; what arrives then stays in the folder "pak" of `dataPath`.
  virtual void Download(const Blueprint& plan, bool caching, std::function<void(DownloadResult, PlanPtr)> onComplete,
                        const std::string& requestId = {}, const std::filesystem::path& dataPath = {}) = 0;
  // The download of this plan waits or is under way. Of several orders for the same plan only one is answered.
  virtual bool IsDownloading(const Blueprint& /*plan*/) const { return false; }
  virtual void StopDownloading() = 0;  // cancels plans ordered without `caching`; each still reports
  // Gets another plan of that category, as the reward for one that was built. No answer when there is none.
  virtual RestRequest UnlockBlueprint(const std::string& category, std::function<void(PlanPtr)> onUnlocked) = 0;
};

}  // namespace Qel::Quarvo
