// What removing a block means beyond writing air: contents spill, loot drops, the other half goes, what leaned on it
// comes down, neighbours change their shape. Part of the build service. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;
class IPlayerController;
class IServiceLocator;
class ITileEntity;
class Support;

class Destruction {
 public:
  Destruction(IServiceLocator& container, Support& support) : _container(container), _support(support) {}

  // See IBuildManager::ProcessDestroy.
  void ProcessDestroy(const BlockDataPosition& place, BlockData old, IPlayerController* player, bool setAir,
                      EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours);

  // Fires around a place that have nothing left to burn, and no ground.
  static void CheckAndRemoveFire(const BlockDataPosition& place);
  void RemoveFenceBlock(const BlockDataPosition& place);
  static void RemoveNeighborsFenceConnections(const BlockDataPosition& place);

 private:
  struct Step;  // one call

  void SpillAndDrop(const Step& step);
  void DropItself(const Step& step);
  void DestroyPiston(const Step& step);
  void ReshapeNeighbours(const Step& step);
  void FinishPlayersDig(const Step& step);
  static void RemoveFire(const BlockDataPosition& fire);  // unless something holds it
  static void RemoveMelonOrPumpkin(const BlockDataPosition& fruit, ItemId id);
  bool ReplaceIce(const Step& step);

  IServiceLocator& _container;
  Support& _support;
};

// All that it holds falls out.
void SpillContents(ITileEntity& entity, DimensionType dimension, Vector3i worldPos, IServiceLocator& container);

}  // namespace Qel::Quarvo
