// An archive with many building plans, fetched when the service has a new one, so that players see plans at once. Where
// there is no service, the last archive serves, or the one that came with the game. Main thread.
#pragma once

#include <filesystem>
#include <functional>

#include "content/shared/CacheInfo.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "services/downloads/DownloadHelper.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PlansArchive {
 public:
  explicit PlansArchive(IServiceLocator& container) : _container(container) {}
  ~PlansArchive();

  void Start();                                 // once: asks the service for the archive
  void Stop() { _abortDownloadCache.Raise(); }  // ends a download; the archive that is here serves then
  CacheInfo Info;

 private:
  Engine::Routine Resolve();
  Engine::Routine CacheInfoResponse(CacheInfoViewModel said);
  Engine::Routine CacheInfoResponseError();
  Engine::Routine DownloadCache();
  Engine::Routine DownloadFromStreamingAssetsEnumerator();
  Engine::Routine KeepArchive(std::filesystem::path file);
  Engine::Routine ApplyNewCacheInfo();
  void OnApplyCacheFinished() const;

  IServiceLocator& _container;
  SignalHandler _abortDownloadCache;
  RestRequest _cacheInfoRequest;
  Engine::Life _life;
};

// Unpacks all files of an archive into that folder. Throws when they would lie outside of it, or take much more room
// than the archive does.
void UnpackPlans(const std::filesystem::path& archive, const std::filesystem::path& folder,
                 const std::string& password);

}  // namespace Qel::Quarvo
