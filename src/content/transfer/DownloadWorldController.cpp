/*
 * Adapts the common download to worlds: it names their folder, sorts furniture files into a folder
 * of their own and writes the converted world at the end. It also shows an advertisement when a
 * download has been accepted, and drops the cached data of a world that has been replaced.
 */
#include "content/transfer/DownloadWorldController.h"

#include "kitlo/Utils.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

std::filesystem::path DownloadWorldController::GetDataPath(const GameData& data, bool) const {
  return PathHelper::WorldPath({}, data.WorldData.WorldId);
}

std::filesystem::path DownloadWorldController::GetDataFilePath(const std::string& pakFileName,
                                                               const std::string& fileName, const GameData&,
                                                               bool) const {
  // A file from a pack named "dataf1", say, goes to the furniture folder, one from any other pack
  // directly into the world's.
  return pakFileName.starts_with("dataf") ? PathHelper::GetFurniturePath({}) / fileName : Path(fileName);
}

bool DownloadWorldController::Download(ItemPtr data, const SharedWorldInfo& dataInfo, Completed onComplete,
                                       DownloadOptions options) {
  // Read before data is moved into the base call, which leaves it null. A null item is let through
  // here for the base class to refuse.
  const bool isMap = data && KitloCore::IsMinigameWorld(data->WorldData.MultiplayerType);
  if (!DownloadControllerBase::Download(std::move(data), dataInfo, std::move(onComplete), options)) return false;
  if (isMap) return true;
  // The first accepted download of a world that is no minigame only sets the flag; later ones show
  // the advertisement.
  BoolPrefComponent& isKnown = PrefsManager::I().FirstDownload;
  if (isKnown.Get())
    Container.AdvertisingController()->ShowInterstitial(false);
  else
    isKnown.Set(true);
  return true;
}

std::shared_ptr<DownloadWorldController::CompletedTask> DownloadWorldController::DownloadCompleted(
    ItemPtr data, const SharedWorldInfo& dataInfo, Completed onComplete, bool caching) {
  auto tell = [this, onComplete = std::move(onComplete)](DownloadResult result, const ItemPtr& world) {
    // Comes before onComplete, so that the caller does not meet the old cached data. Without a
    // world there is nothing to invalidate.
    if (world) Container.DataCache()->Invalidate(world->WorldData.WorldId);
    if (onComplete) onComplete(result, world);
  };
  return std::make_shared<DowloadWorldCompletedTask>(DownloadControllerClient, std::move(data), dataInfo,
                                                     std::move(tell), caching);
}

void DowloadWorldCompletedTask::Execute(const Path& folder) {
  // Convert throws rather than return null, so the world can be dereferenced below.
  _gameData = Convert(folder);
  WorldHelper::SerializeWorld(*_gameData, folder, this);
}

}  // namespace Qel::Quarvo
