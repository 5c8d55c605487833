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
  BlockData Stream() const;  // the liquid that carries a swimmer
};

inline bool IsLiquid(const VoxelPtr& ptr) {
  const ItemId id = ptr.BlockData().ItemId();
  return id == ItemId::Flowing_Water || id == ItemId::Flowing_Lava;
}

// Which way a liquid carries what is in it, of length 1; zero where it stands still or its streams meet.
Engine::Vec3 CurrentOf(BlockData liquid);

// The height of the surface above a cell of liquid, or of the one below that cell.
double SurfaceAbove(VoxelPtr liquid);

}  // namespace Qel::Quarvo
