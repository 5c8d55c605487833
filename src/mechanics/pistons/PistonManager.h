// All pistons. A move takes a while, in which its blocks are nowhere: the manager finishes all moves before a save, and
// those that reach into a column before it unloads. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "mechanics/pistons/PistonEngine.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class Chunk;

class PistonManager final : public TileEntityTable {
 public:
  explicit PistonManager(IServiceLocator& container);

  void FinishMoves();
  PistonEngine* GetPiston(DimensionType dimension, Vector3i worldPos) {  // null: none
    return static_cast<PistonEngine*>(GetEntity(dimension, worldPos));
  }

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;

 private:
  void OnInjectedGame();
  void OnChunkLeaving(Chunk& chunk);

  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
