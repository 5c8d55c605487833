// The rules of placing and digging blocks: whoever changes a block for a reason of the game does it here, so that
// contents spill, loot drops, neighbours join or fall, and everybody hears of it. Main thread.
//
// What is written goes into the world at once. Batches (`updated`) only gather what was changed, and their owner
// announces them with IWorld::RaiseUpdatedBlockEvents. A rule may enter itself, so keep no iterator into a batch.
// Nothing breaks or loses a connection because a neighbour is not loaded.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/records/NetRecords.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class EvolvedBlocks;
class IPlayerController;
class IServiceLocator;
class Item;
class PaintingController;
class VoxelPtr;
struct AABBRaycastResult;
struct BlockDataPosition;

class IBuildManager {
 public:
  virtual ~IBuildManager() = default;

  virtual Quarvo::PaintingController& PaintingController() = 0;

  // --- Removing a block with all that follows. `player` may be null. `setAir` false: the caller writes what comes
  // instead, and may have done so already. `drop`: the block itself drops its loot; what it holds spills in any case.
  // `ignoreCheckNeighbours`, here and in Dig, ignores nothing: true announces the loss of the block at once, too.
  virtual void ProcessDestroy(const BlockDataPosition& place, IPlayerController* player, bool setAir,
                              EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) = 0;
  virtual void ProcessDestroy(BlockData old, DimensionType dimension, Vector3i worldPos, IPlayerController* player,
                              bool setAir, EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) = 0;
  virtual void ProcessDestroy(const BlockDataPosition& place, BlockData old, IPlayerController* player, bool setAir,
                              EvolvedBlocks& updated, bool drop, bool ignoreCheckNeighbours) = 0;

  // --- What the player does with the item in his hand: place a block, or a boat, cart, stand, rocket or creature. He
  // pays only for what came. `checkOnly` changes nothing and shows nothing. It happens in the dimension where he is.
  virtual NetBuildResult Build(const AABBRaycastResult& hit, IPlayerController* player, Engine::Vec3 lookDirection,
                               ItemId itemId, uint8_t decorId, bool isBlock, const std::shared_ptr<Item>& item,
                               bool checkOnly) = 0;

  // --- Digging by a player, or by nobody. The first form announces what it did.
  virtual void Dig(DimensionType dimension, Vector3i worldPos, IPlayerController* player,
                   bool ignoreCheckNeighbours) = 0;
  virtual void Dig(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos, IPlayerController* player,
                   bool drop, bool ignoreCheckNeighbours) = 0;

  // --- Support
  virtual void CheckGroundPtr(
      const VoxelPtr& ptr) = 0;  // somebody has stepped there: loose ground gives way a bit later
  // Makes the block there fall when nothing holds it any more; true when it does. `checkVines`: also breaks what hung
  // on the block that was there.
  virtual bool CheckFallingBlock(const BlockDataPosition& place, bool checkVines) = 0;
  virtual bool CheckFallingBlock(DimensionType dimension, Vector3i worldPos, bool checkVines) = 0;
  // Whether a block that hangs on others is still held. `upIsFalling`: what is around it falls.
  virtual bool VinesHasTrunk(const BlockDataPosition& place, bool upIsFalling, bool checkUpper) = 0;

  virtual bool Use(DimensionType dimension, Vector3i worldPos, IPlayerController* player, Engine::Vec3 normal,
                   IServiceLocator& container) = 0;  // never does anything; see Block::Use

  // --- Cleaning up around a change
  virtual void CheckAndRemoveFire(DimensionType dimension, Vector3i worldPos) = 0;  // that has nothing left to burn
  virtual void RemoveFence(DimensionType dimension, Vector3i worldPos) = 0;         // with the leads tied to it
  virtual void RemoveNeighborsFenceConnections(DimensionType dimension, Vector3i worldPos) = 0;
  virtual void RemovePainting(const BlockDataPosition& place, BlockData part) = 0;  // the whole picture
  // Shapes fences, walls, panes and bars around a changed block anew and digs mushrooms that may not stay.
  virtual void TryUpdateNeighbors(Vector3i worldPos, Chunk& chunk, BlockData oldBlock, BlockData newBlock,
                                  EvolvedBlocks& updated, bool isAddUpdatedBlock, bool checkOnly) = 0;
};

}  // namespace Qel::Quarvo
