// All blocks that fall: they leave their cells, and land, break or stop where the rules say. Main thread.
//
// A fall holds the cells that it passes, and releases exactly those. Falls are finished before a save, and before a
// column that they touch unloads.
#pragma once

#include <memory>
#include <span>

#include "engine/base/Event.h"
#include "native/BlockData.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IServiceLocator;

class FallingManager {
 public:
  explicit FallingManager(IServiceLocator& container);
  ~FallingManager();
  void OnInjectedGame();

  Engine::Event<Vector3i, Vector3i, BlockData> OnFallingBlockWPChange;  // from one cell into the next

  // A stack of blocks that lose their hold together, from the bottom up.
  void ProcessFallingBlocks(std::span<const BlockData> blocks, std::span<const BlockDataPosition> positions);
  void FinishFalling();  // all at once

 private:
  struct Falls;

  IServiceLocator& _container;
  std::unique_ptr<Falls> _falls;
};

// What happens where a falling block meets another. Any thread.
namespace FBI {
bool IsStopsFalling(BlockData fallingBlock, BlockData blockUnder, BlockData blockOnSamePosition);
bool AllowFallThrough(BlockData fallingBlock, BlockData groundedBlock);
bool DropsFallingBlock(BlockData fallingBlock, BlockData groundedBlock);   // it breaks and drops
bool DropsGroundedBlock(BlockData fallingBlock, BlockData groundedBlock);  // the one below gives way
bool DestroysFallingThroughBlock(BlockData fallingBlock, BlockData blockOnSamePosition);
}  // namespace FBI

}  // namespace Qel::Quarvo
