// What leans on other blocks, and what becomes of it when they go: sand falls, plants break off, torches, ladders and
// pictures come down. Part of the build service. Main thread.
#pragma once

#include <optional>

#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IServiceLocator;
class VoxelPtr;

class Support {
 public:
  explicit Support(IServiceLocator& container) : _container(container) {}

  // Starts the fall of the stack at `place` that nothing holds any more; true when one has started. `checkVines`: also
  // breaks what hung on the block below, which has just gone.
  bool CheckFallingBlock(const BlockDataPosition& place, bool checkVines);
  static bool VinesHasTrunk(const BlockDataPosition& place, bool upIsFalling, bool checkUpper);
  static void CheckLantern(const BlockDataPosition& place);  // of which the block has gone

 private:
  void DestroyAdheredBlock(const BlockDataPosition& place, std::optional<int> fallingDownHeight);
  void BreakWhatHungOn(const BlockDataPosition& gone, std::optional<int> fallingDownHeight);

  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
