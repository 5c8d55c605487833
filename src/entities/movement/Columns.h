// What a column of blocks allows a body: where it would stand in it, what hangs above it, or that it is a wall.
// Movement knows no meshes, only such columns. Heights are those of movement: block j reaches from j to j + 1. Main
// thread.
#pragma once

#include "entities/movement/BlockCollisions.h"
#include "entities/movement/MovementData.h"
#include "world/VoxelPtr.h"
#include "world/query/VoxelCaster.h"

namespace Qel::Quarvo {

struct ColumnHeight {
  static constexpr double WALL = 512;
  double Height = WALL;

  bool IsWall() const { return Height == WALL; }
};

// How high fences, walls and closed gates are for a body.
enum class FenceRule : uint8_t {
  HalfHigher,  // than they look, unless something rests on them: nobody jumps over them
  AsTheyLook,  // for what is shot or thrown
  Walls,       // for livestock, even if it stands a block above them, as on a slope or a hay bale
};

struct Columns {
  static constexpr double NO_CEILING = 2000;

  const BlockCollisions& Collisions;
  float AgentHeight, Radius;
  float MaxStepUp = 0;
  FenceRule Fences = FenceRule::HalfHigher;

  // The height of the ground above the floor of that cell, which is the one below the feet: 0 to 2.
  double FindGroundHeight(VoxelPtr ptr, Place pos) const;
  // The height of the first obstacle above a body that stands there, above the same floor. What carries it is none.
  double FindCeilingHeight(VoxelPtr ptr, Place pos) const;
  // Where the body would stand in that column, from the floor of the world. `direction`: where the column lies, seen
  // from the body. Doors and open trapdoors in it push the body aside.
  ColumnHeight ComputeColumnConstrains(VoxelPtr ptr, Place& pos, Dir9 direction, double ceiling) const;

 private:
  struct Panels;

  bool IsBareFence(const VoxelPtr& ptr) const;                              // closed, and nothing rests on it
  double SupportOf(BlockData block, const VoxelPtr& ptr, Place pos) const;  // from its own floor; below 0: none
  double UndersideOf(BlockData block) const;                                // the same; NO_CEILING: none
};

}  // namespace Qel::Quarvo
