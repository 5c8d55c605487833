#include "attic/world/SpawnManagerSerializer.h"

#include "helpers/paths/PathHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

std::filesystem::path SpawnManagerSerializer::RCSSpawnPath(const std::string&) const {
  const WorldData& world = _container.GameData()->WorldData;
  PathHelper::WorldExists(world.WorldId);
  return PathHelper::WorldFilePath("spwn.dat.rcs", world.WorldName, world.WorldId);
}

}  // namespace Qel::Quarvo
