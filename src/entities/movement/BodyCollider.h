// The room that a moving body takes up: pushes it out of walls, lifts it onto steps, keeps it below ceilings and finds
// what carries it. It knows no speeds and states. Heights are those of movement: block j reaches from j to j + 1. Main
// thread.
#pragma once

#include "entities/movement/Columns.h"

namespace Qel::Quarvo {

class IWorld;

struct Footing {
  VoxelPtr Ground;     // what carries the body
  VoxelPtr Constrain;  // the block that stopped the body, or that it stepped onto
  double Highest = 0;  // height of the ground
  bool HitCeiling = false;
  bool HitWall = false;  // not set for square bodies
};

struct BodyCollider {
  // A body that touches a wall is put so far from it, and counts as touching the wall when it is nearer: so it rests
  // there.
  static constexpr double GAP = 0.01;

  BlockCollisions Collisions;
  float Height = 0, Radius = 0;
  bool IsSquare = false;  // wider than a block
  FenceRule Fences = FenceRule::HalfHigher;
  // Good during a call.
  IWorld* World = nullptr;
  DimensionType Dimension{};

  Columns MakeColumns(float maxStepUp) const;
  VoxelsQuad Cast(Place center, float radius) const;

  // Puts `position` where the body fits. A circle inside a block is lifted no higher than `startHeight`.
  Footing PushCircle(VoxelsQuad& quad, Place& position, float maxStepUp, double startHeight) const;
  // A square body meets every column below it.
  Footing PushSquare(const VoxelPtr& main, Place before, Place& position, float maxStepUp, bool isSneaking) const;

  bool IsHeldAt(Place position) const;                  // ground is near, below the middle of the body
  Place HoldAtEdge(Place from, Place to) const;         // who sneaks does not step over an edge, but slides along it
  bool HasRoom(Place position) const;                   // no block reaches into the body
  double SupportBelow(Place body, double climb) const;  // height of the ground that carries it; -1: none
};

}  // namespace Qel::Quarvo
