// Everything that follows from removing a block: contents and loot drop, its other half is removed, blocks that hung on
// it fall, and neighbours change their shape. Part of the build service. Main thread.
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

  // Puts out fires around a place that have neither ground nor anything to burn.
  static void CheckAndRemoveFire(const BlockDataPosition& place);
  void RemoveFenceBlock(const BlockDataPosition& place);
  static void RemoveNeighborsFenceConnections(const BlockDataPosition& place);

 private:
  struct Step;  // the arguments of one ProcessDestroy

  void SpillAndDrop(const Step& step);
  void DropItself(const Step& step);
  void DestroyPiston(const Step& step);
  void ReshapeNeighbours(const Step& step);
  void FinishPlayersDig(const Step& step);
  static void RemoveFire(const BlockDataPosition& fire);  // unless it stands on ground, or something beside it burns
  static void RemoveMelonOrPumpkin(const BlockDataPosition& fruit, ItemId id);
  bool ReplaceIce(const Step& step);

  IServiceLocator& _container;
  Support& _support;
};

// Drops the contents of a block, such as a chest.
void SpillContents(ITileEntity& entity, DimensionType dimension, Vector3i worldPos, IServiceLocator& container);

}  // namespace Qel::Quarvo
