/*
 * Measures the folders of downloaded worlds in a background job of low priority and keeps the
 * results in a table behind a lock, from which readers take the last known size.
 */
#include "persistence/worlds/WorldsSizeCalc.h"

#include "core/DebugQel.h"
#include "core/jobs/IThreadProcessor.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

WorldsSizeCalc::WorldsSizeCalc(Core::IThreadProcessor& jobs, Lister downloadedWorlds)
    : _jobs(jobs), _downloadedWorlds(std::move(downloadedWorlds)) {
  RecalculateSizes();
}

void WorldsSizeCalc::RecalculateSizes() {
  // The job holds its own copies of the lister and of the pointer to the table, so it never
  // touches this object.
  _jobs.AddTask(
      [sizes = _sizes, list = _downloadedWorlds] {
        for (const SavedWorld& world : list()) {
          const auto folder = PathHelper::WorldPath({}, world.Id);
          try {
            const uint64_t size = PathHelper::GetFilesSize(folder);
            std::lock_guard lock(sizes->Lock);
            sizes->ByName[world.Name] = size;
          } catch (...) {  // the player may have deleted the world meanwhile
            if (Engine::Files::Exists(folder)) Core::DebugQel::LogCaught("error while calculating dir size");
          }
        }
      },
      Core::Priority::Low);
}

bool WorldsSizeCalc::TryGetSize(const std::string& worldName, uint64_t& size) const {
  std::lock_guard lock(_sizes->Lock);
  const auto known = _sizes->ByName.find(worldName);
  // Until a world has been counted, `size` stays as the caller left it.
  if (known == _sizes->ByName.end()) return false;
  size = known->second;
  return true;
}

}  // namespace Qel::Quarvo
