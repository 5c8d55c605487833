#include "entities/movement/Ladders.h"

#include <algorithm>
#include <cmath>

#include "entities/movement/Wishes.h"
#include "helpers/values/Conversions.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

using Engine::Normalize;
using Engine::Vec3;

namespace {

bool IsTowards(Direction wall, Vec3 way) {
  switch (wall) {
    case Direction::South:
      return way.z < 0;
    case Direction::East:
      return way.x > 0;
    case Direction::North:
      return way.z > 0;
    case Direction::West:
      return way.x < 0;
    default:
      return false;
  }
}

// Whether he climbs by what hangs on that wall. A player does if he moves more towards it than along it, and keeps to
// it then: nobody looks straight at a ladder. Else he gets off, as into a tunnel beside it.
bool Climbs(bool isPlayer, Direction wall, Vec3& way) {
  if (!IsTowards(wall, way)) return false;
  if (!isPlayer) return true;
  const bool isAlongX = wall == Direction::South || wall == Direction::North;
  float& along = isAlongX ? way.x : way.z;
  if (std::abs(along) >= std::abs(isAlongX ? way.z : way.x)) return false;
  along = 0;
  return true;
}

bool IsLadder(const VoxelPtr& cell) { return RungAt(cell).ItemId() == ItemId::Ladder; }

// Whether a ladder begins in that cell, and no shut trapdoor lies on it. The last rung may be missing: whoever builds a
// ladder from below climbs out before he could set it.
bool IsHole(const VoxelPtr& cell) {
  const VoxelPtr above = cell.GetUp();
  const bool isShort = cell.BlockData() == BlockDatas::AirBlock && IsLadder(cell.GetDown());
  return (isShort || IsLadder(cell)) && !IsLadder(above) && !above.IsCollider();
}

bool IsInTheWay(const VoxelPtr& cell) {
  bool isShut = false;  // a door, a gate or a trapdoor
  if (BlockHelper::IsCustomCollider(cell, cell.BlockData(), isShut)) return isShut;
  return cell.IsCollider() && cell.BlockData().Height() > 0.5f;  // what is lower is a floor
}

// Whether a floor lies on that side, with room for him above it. His head may still be beside the ceiling: then he
// presses against the wall until he is low enough. Or the floor is a step above him, since nobody sees his feet pass
// it; but he does not get back to the one from which he has come.
bool IsOpen(const VoxelPtr& feet, Direction way) {
  const auto isFree = [](const VoxelPtr& cell) {
    return !IsInTheWay(cell) && !IsInTheWay(cell.GetUp()) && (cell.IsCollider() || cell.GetDown().IsCollider());
  };
  const VoxelPtr side = feet.GetToDirection(ToV3i(way));
  return isFree(side) || (IsLadder(feet.GetUp()) && isFree(side.GetUp()));
}

}  // namespace

BlockData RungAt(VoxelPtr cell) {
  const BlockData block = cell.BlockData();
  if (block.ItemId() == ItemId::Ladder || block.ItemId() == ItemId::Vines) return block;
  const bool isOpenHatch = BlockHelper::IsTrapdoor(block) && (block.AdditionalData() & 1) != 0;
  const BlockData below = cell.GetDown().BlockData();
  return isOpenHatch && below.ItemId() == ItemId::Ladder ? below : BlockDatas::AirBlock;
}

bool HoldsLadder(const Surroundings& around, Vec3& way) {
  const auto isHeld = [&](BlockData rung) {
    return rung.ItemId() == ItemId::Ladder && Climbs(true, rung.OverlayDirection(), way);
  };
  return isHeld(around.Head.BlockData()) || isHeld(around.Head.GetDown().BlockData());
}

// Whoever walks over the hole in which a ladder begins would be across before he falls. So he is led to its middle, and
// goes down until he lets go, jumps or turns aside to a floor; at the foot he may walk out. Whoever has just come up
// walks over it as he likes.
void UseHole(const Wishes& wishes, BodyState& body, Vec3& way, Place pos) {
  constexpr double NEAR = 0.35;  // blocks: whoever would pass the middle farther away walks on along the rim
  const VoxelPtr& feet = wishes.Around.Feet;
  const bool isInside = IsLadder(feet);
  VoxelPtr below = feet.GetDown();
  if (!isInside && !IsHole(below)) {  // a long frame may lead him across the hole
    const auto cellOf = [](Place place) { return Vector3i(std::floor(place.x + 0.5), 0, std::floor(place.z + 0.5)); };
    below.GoToDirection(cellOf(pos + Place(way)) - cellOf(pos));
  }
  const bool isAbove = !isInside && IsHole(below);
  const bool hasLetGo = wishes.Data.Input == Vec3(0) || body.State == StateKind::Jump || body.State == StateKind::Soar;
  if ((body.Ladder == LadderUse::GoesDown && hasLetGo) || !(isInside || isAbove)) body.Ladder = LadderUse::None;
  if (isInside && body.Ladder == LadderUse::None) body.Ladder = LadderUse::Climbs;

  const Vector3i cell = below.WorldPos();
  const Place toMiddle(cell.x - pos.x, 0, cell.z - pos.z);
  if (isAbove && body.Ladder == LadderUse::None && body.State == StateKind::OnGround &&
      body.Speed != SpeedKind::Sneaking) {
    const Place ahead = Normalize(way);
    const double along = glm::dot(toMiddle, ahead), aside = glm::length(toMiddle - ahead * along);
    const auto isFloor = [&](Vector3i side) { return below.GetToDirection(side).IsCollider(); };
    if (along > 0 && aside < NEAR && std::ranges::all_of(Vector3i::Directions4, isFloor)) {
      body.Ladder = LadderUse::GoesDown;
      body.IntoHole = ahead;
    }
  }
  const bool isAtFoot = isInside && body.PrevVelocity.y >= 0;
  if (body.Ladder != LadderUse::GoesDown || isAtFoot) return;
  // Nobody walks quite straight into a hole: whoever then looks around a little has soon turned by 45 degrees, and yet
  // goes on to the same side.
  constexpr float COS_45 = 0.7071f;
  const Direction side = BlockHelper::GetDirectionFromVector(way);
  const bool hasTurned =
      glm::dot(Normalize(way), body.IntoHole) < COS_45 && side != BlockHelper::GetDirectionFromVector(body.IntoHole);
  if (isInside && hasTurned && IsOpen(feet, side)) return;
  const double left = glm::length(toMiddle), most = glm::length(way);
  way = Vec3(left > most ? toMiddle * (most / left) : toMiddle);
}

void Climb(const Wishes& wishes, BodyState& body, Vec3& way, Place pos) {
  constexpr double HIGHEST = 0.998;  // in the last rung; a little more, and he would let go of it and fall
  const BlockData rung = wishes.Is.IsPlayer ? RungAt(wishes.Around.Feet) : wishes.Around.Feet.BlockData();
  if (rung.ItemId() != ItemId::Ladder && rung.ItemId() != ItemId::Vines) {
    body.State = StateKind::OnGround;
    return;
  }
  const BlockData next = wishes.Is.IsPlayer ? RungAt(wishes.Around.Feet.GetUp()) : rung;  // it may hang on another wall
  const auto isHeld = [&](BlockData by) {
    return by != BlockDatas::AirBlock && Climbs(wishes.Is.IsPlayer, by.OverlayDirection(), way);
  };
  if (int(rung.OverlayDirection()) < 4) {
    const bool isUp = body.Ladder != LadderUse::GoesDown && (isHeld(rung) || isHeld(next));
    way.y = (isUp ? 1 : -0.5f) * wishes.Delta * wishes.Base.ClimbingSpeed;
  }
  if (next == BlockDatas::AirBlock) way.y = std::min(way.y, float(wishes.Around.Feet.LocalY() + HIGHEST - pos.y));
  if (body.Speed == SpeedKind::Sneaking && wishes.Data.VerticalInput == 0 && way.y < 0) way.y = 0;
}

AABBRaycastResult AtNextRung(const AABBRaycastResult& hit, VoxelPtr feet) {
  const BlockData last = feet.BlockData();
  if (last.ItemId() != ItemId::Ladder || hit.SurroundingBlock.BlockData().IsBlueprint()) return hit;
  VoxelPtr next = feet;
  while (next.BlockData().ItemId() == ItemId::Ladder) next.GoUp();
  const Vector3i end = next.WorldPos(), aimed = hit.SurroundingBlock.Position();
  const auto isAbove = [&](Vector3i cell) { return cell.x == end.x && cell.z == end.z && cell.y > end.y; };
  const bool isAtUpperPart = isAbove(aimed);  // of a ladder with a gap
  if (!isAtUpperPart && !isAbove(aimed + ToV3i(hit.Normal))) return hit;
  const VoxelPtr wall = next.GetToDirection(ToV3i(last.OverlayDirection()));
  return {.SurroundingBlock = {wall.WorldPos(), wall.BlockData(), true, false},
          .Normal = -ToV3(last.OverlayDirection()),
          .Point = hit.Point,
          .Distance = hit.Distance};
}

}  // namespace Qel::Quarvo
