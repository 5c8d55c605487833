// An archive with many building plans, fetched when the service has another one, so that players see plans at once.
// Where there is no service, the last archive serves, or the one that came with the game. Main thread.
#pragma once

#include <filesystem>
#include <functional>

#include "content/shared/CacheInfo.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "services/downloads/DownloadHelper.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PlansArchive {
 public:
  explicit PlansArchive(IServiceLocator& container) : _container(container) {}
  ~PlansArchive() { Stop(); }

  void Start();                    // once: asks the service
  void Stop() { _abort.Raise(); }  // a download; what is here already serves then
  CacheInfo Info;

 private:
  Engine::Routine Resolve();
  Engine::Routine Fetch();
  Engine::Routine Apply();

  IServiceLocator& _container;
  SignalHandler _abort;
  Engine::Life _life;
};

// All files of an archive, into that folder. Throws when they would lie outside, or take much more room than it does.
void UnpackPlans(const std::filesystem::path& archive, const std::filesystem::path& folder,
                 const std::string& password);

}  // namespace Qel::Quarvo
