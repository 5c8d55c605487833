// Finds blocks that have lost their hold when others were removed: sand falls, plants break off, and torches, ladders
// and pictures drop. Part of the build service. Main thread.
#pragma once

#include <optional>

#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IServiceLocator;
class VoxelPtr;

class Support {
 public:
  explicit Support(IServiceLocator& container) : _container(container) {}

  // Lets the blocks at and above `place` fall if nothing carries them; true: they fall. `checkVines`: also drops what
  // hung on the block below, which was just removed.
  bool CheckFallingBlock(const BlockDataPosition& place, bool checkVines);
  static bool VinesHasTrunk(const BlockDataPosition& place, bool upIsFalling, bool checkUpper);

 private:
  void CheckLantern(const BlockDataPosition& gone);
  void DestroyAdheredBlock(const BlockDataPosition& place, std::optional<int> fallingDownHeight);
  void BreakWhatHungOn(const BlockDataPosition& gone, std::optional<int> fallingDownHeight);

  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
