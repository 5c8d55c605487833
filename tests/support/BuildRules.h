// Rules of placing and digging that do nothing, for tests of what calls them. They override what they need.
#pragma once

#include <stdexcept>

#include "shell/ports/IBuildManager.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

// Lets a test hand over building rules and override just the calls it cares about. Placing,
// digging and neighbour updates leave the world as it is, and the questions get fixed answers that
// do not depend on the block or place.
struct BuildRules : IBuildManager {
  // Has to return a reference but owns no controller, so it throws, and a test that gets here by
  // mistake fails at once.
  Quarvo::PaintingController& PaintingController() override { throw std::logic_error("no paintings here"); }
  void ProcessDestroy(const BlockDataPosition&, IPlayerController*, bool, EvolvedBlocks&, bool, bool) override {}
  void ProcessDestroy(BlockData, DimensionType, Vector3i, IPlayerController*, bool, EvolvedBlocks&, bool,
                      bool) override {}
  void ProcessDestroy(const BlockDataPosition&, BlockData, IPlayerController*, bool, EvolvedBlocks&, bool,
                      bool) override {}
  NetBuildResult Build(const AABBRaycastResult&, IPlayerController*, Engine::Vec3, ItemId, uint8_t, bool,
                       const std::shared_ptr<Item>&, bool) override {
    // An empty result with each field at its default; no block is placed.
    return {};
  }
  void Dig(DimensionType, Vector3i, IPlayerController*, bool) override {}
  void Dig(EvolvedBlocks&, DimensionType, Vector3i, IPlayerController*, bool, bool) override {}
  void CheckGroundPtr(const VoxelPtr&) override {}
  bool CheckFallingBlock(const BlockDataPosition&, bool) override { return false; }
  bool CheckFallingBlock(DimensionType, Vector3i, bool) override { return false; }
  // Unlike the other checks this one says yes, so callers take the vines as held.
  bool VinesHasTrunk(const BlockDataPosition&, bool, bool) override { return true; }
  bool Use(DimensionType, Vector3i, IPlayerController*, Engine::Vec3, IServiceLocator&) override { return false; }
  void CheckAndRemoveFire(DimensionType, Vector3i) override {}
  void RemoveFence(DimensionType, Vector3i) override {}
  void RemoveNeighborsFenceConnections(DimensionType, Vector3i) override {}
  void RemovePainting(const BlockDataPosition&, BlockData) override {}
  void TryUpdateNeighbors(Vector3i, Chunk&, BlockData, BlockData, EvolvedBlocks&, bool, bool) override {}
};

}  // namespace Qel::Quarvo
