// The catalogue of the worlds that players share, and the way from there to this device. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "engine/gfx/Pointers.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "kitlo/enums/Enum.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class GameData;

struct SortingData {
  OrderByType OrderBy = OrderByType::None;
  std::string Category, SearchString;
};

QEL_ENUM(DownloadResult, int32_t, None = 0, Succeeded = 1, Failed = 2, Aborted = 3, FailedNotEnoughFreeSpace = 4)

// Lower numbers are downloaded first. None: Player or Caching, as the download is for one or the other.
QEL_ENUM(DownloadPriority, int32_t, None = 0, Player = 10, InfoViewer = 20, SelectedTabCaching = 50, Caching = 100)

// Called after each phase of an upload. The first failure is the last word; `preventShowMessage`: it needs none, since
// the player stopped it himself.
using UploadStatePhaseCompleteDelegate = std::function<void(KitloCore::UploadSharedWorldPhase phase, bool success,
                                                            bool preventShowMessage, const std::string& id)>;

class PregeneratedWorldsController {
 public:
  using WorldPtr = std::shared_ptr<GameData>;
  using WorldList = std::vector<WorldPtr>;

  virtual ~PregeneratedWorldsController() = default;

  // Pages count from 1, and both of them are included. A known answer comes inside the call.
  virtual RestRequest GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer, const SortingData& sorting,
                              std::function<void(WorldList worlds, int64_t status)> onComplete,
                              std::function<void(int64_t status)> onFail) = 0;
  // The picture of a world, at most `width` pixels wide. Null: it has none. Cancel the job with whatever shows it.
  virtual Core::JobRef GetIconTexture(const GameData& world, int width,
                                      std::function<void(Engine::TexturePtr)> onLoaded) = 0;
  virtual void ClearIconCache() = 0;  // forgets all pictures in memory; downloaded files stay
  // Downloads into the folder of `world`, which has an id of its own. `onComplete` gets the world as it stands there.
  virtual void Download(const GameData& world, std::function<void(DownloadResult, WorldPtr)> onComplete) = 0;
  virtual bool StopDownloading() { return false; }  // false: nothing can be stopped now
  virtual bool StopUnpacking() { return false; }

  // Shares a world. `needSave`: it is being played, and is saved first; the caller stops its clock.
  virtual void Upload(const WorldPtr& world, bool needSave, UploadStatePhaseCompleteDelegate onComplete) {
    static_cast<void>(world), static_cast<void>(needSave);
    if (onComplete) onComplete(KitloCore::UploadSharedWorldPhase::Initial, false, false, {});
  }
  virtual void StopUploading() {}
};

}  // namespace Qel::Quarvo
