// All that one moving body remembers from frame to frame; a plain value, so that a move can be taken back.
#pragma once

#include "entities/movement/MovementData.h"
#include "world/VoxelPtr.h"
#include "world/query/VoxelCaster.h"

namespace Qel::Quarvo {

// Remembers a cell by its place, since columns are used again elsewhere.
struct CellPlace {
  Vector3i Pos;
  bool HasValue = false;

  CellPlace() = default;
  CellPlace(const VoxelPtr& ptr) : Pos(ptr.WorldPos()), HasValue(ptr.HasValue()) {}
  VoxelPtr In(IWorld& world, DimensionType dimension) const {
    return HasValue ? VoxelPtr(world, dimension, Pos) : VoxelPtr();
  }
};

enum class LadderUse : uint8_t {
  None,
  Climbs,    // and has not left its column since
  GoesDown,  // has walked into the hole in which it begins, and has not let go since
};

struct BodyState {
  StateKind State = StateKind::OnGround;
  SpeedKind Speed = SpeedKind::Walk;
  HandsState Hands = HandsState::Other;
  SurfaceKind Surface = SurfaceKind::Usual;
  bool SoulSand = false;      // stands, or last stood, on soul sand or slime
  bool JumpPressed = false;   // the input is held
  bool LiquidMoveUp = false;  // rises to the surface
  LadderUse Ladder = LadderUse::None;
  Engine::Vec3 IntoHole{0};  // the direction in which it has walked into the hole of a ladder

  float FallSpeed = 0;  // blocks a second; negative while it rises
  Engine::Vec3 PrevVelocity{0};
  Engine::Vec3 DesiredMove{0};  // blocks a second, eased: the cinematic mode
  Engine::Vec3 LastForward{0, 0, 1};

  CellPlace Ground, Feet, Head, LastMain;
  Dir9 LastDirection = Dir9::Zero;

  double FallTop = 0;  // where the fall under way began
};

}  // namespace Qel::Quarvo
