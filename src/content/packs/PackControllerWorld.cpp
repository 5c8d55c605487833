/*
 * Packs a world by loading its saved state, packing its files, and adding its furniture as a
 * second set of parts in the same folder. The loaded copy supplies the name for the description
 * and, for the editor, is saved again with the mark. That saving is left to the main thread, while
 * the packing goes on here.
 */
#include "content/packs/PackControllerWorld.h"

#include "core/jobs/ThreadProcessorExtentions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"

namespace Qel::Quarvo {

namespace {

constexpr const char *PACKED_WORLD = "3", *FURNITURE = "dataf";

}  // namespace

std::filesystem::path PackControllerWorld::GetDataDirectoryPath(const GameData& data, bool) const {
  return PathHelper::WorldPath({}, data.WorldData.WorldId);
}

InfoData PackControllerWorld::Pack(const GameData& data, bool forEditor, bool caching) {
  const auto saved = std::make_shared<GameData>();
  _container.SaveManager()->DeserializeWorld(data.WorldData.WorldName, data.WorldData.WorldId, *saved, false);
  saved->WorldData.SharedInfo = {};
  saved->WorldData.SharedInfo.UniqeId = PACKED_WORLD;
  // The job may run after this method has returned, so it shares ownership of `saved`. The
  // container is only referenced and must outlive the job.
  if (forEditor)
    Core::ScheduleToMainThread([&container = _container, saved] { container.SaveManager()->SerializeWorld(*saved); });

  const Path target = GetPakDirectoryPath(data, caching);
  InfoData info = PackInternal(data, caching, target);
  const Path furniture = PathHelper::GetFurnitureSavePath(data.WorldData.WorldId);
  // The furniture must follow PackInternal, which empties the target. Its parts, "dataf1" and so
  // on, lie beside "data1" without a clash, and their bytes add to the size.
  if (Engine::Files::Exists(furniture)) info.Size += PackHelper::PackFiles(furniture, target, FURNITURE);
  info.WorldName = saved->WorldData.WorldName;
  info.PregenId = PACKED_WORLD;
  PackHelper::WriteInfo(target, info);
  return info;
}

}  // namespace Qel::Quarvo
