// The file in which older builds kept the creatures that had spawned. Only its path is still known. Main thread.
#pragma once

#include <filesystem>
#include <string>

namespace Qel::Quarvo {

class IServiceLocator;

class SpawnManagerSerializer {
 public:
  explicit SpawnManagerSerializer(IServiceLocator& container) : _container(container) {}

  // A path in the folder of the world being played, which is made when it is missing; the name does not matter.
  std::filesystem::path RCSSpawnPath(const std::string& worldName) const;

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
