#include "content/transfer/DownloadWorldController.h"

#include "kitlo/Utils.h"
#include "persistence/worlds/DataCache.h"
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
  return pakFileName.starts_with("dataf") ? PathHelper::GetFurniturePath({}) / fileName : Path(fileName);
}

bool DownloadWorldController::Download(ItemPtr data, const SharedWorldInfo& dataInfo, Completed onComplete,
                                       DownloadOptions options) {
  const bool isMap = data && KitloCore::IsMinigameWorld(data->WorldData.MultiplayerType);
  if (!DownloadControllerBase::Download(std::move(data), dataInfo, std::move(onComplete), options)) return false;
  if (isMap) return true;
  BoolPrefComponent& isKnown = PrefsManager::I().FirstDownload;
  if (isKnown.Get())
    Container.AdvertisingController()->ShowInterstitial(false);
  else
    isKnown.Set(true);
  return true;
}

void DownloadWorldController::DownloadCompleted(DownloadResult result, ItemPtr data, const Completed& onComplete) {
  if (data) Container.DataCache()->Invalidate(data->WorldData.WorldId);
  DownloadControllerBase::DownloadCompleted(result, std::move(data), onComplete);
}

}  // namespace Qel::Quarvo
