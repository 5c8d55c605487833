// The blocks that matter to a moving body, as cursors. Good for one frame.
#pragma once

#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

struct Surroundings {
  VoxelPtr Ground;    // carries the body, or would
  VoxelPtr Feet;      // its soles are in it
  VoxelPtr Head;      // its top is in it
  VoxelPtr LastMain;  // the block below the feet, at the last probe

  VoxelPtr AboveGround() const { return Ground.GetUp(); }
};

inline bool IsLiquid(const VoxelPtr& ptr) {
  const ItemId id = ptr.BlockData().ItemId();
  return id == ItemId::Flowing_Water || id == ItemId::Flowing_Lava;
}

// Which way a liquid carries what is in it, of length 1; zero where it stands still or its streams meet.
Engine::Vec3 CurrentOf(BlockData liquid);

}  // namespace Qel::Quarvo
