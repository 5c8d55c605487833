#include "entities/movement/Wishes.h"

#include <algorithm>
#include <cmath>

#include "world/BlockHelper.h"

namespace Qel::Quarvo {

using Engine::Normalize;
using Engine::Vec3;

namespace {

constexpr float GRAVITY = 20;                 // blocks a second squared, and the fastest fall in blocks a second
constexpr float WATER_RESISTANCE = 50;        // slows down whoever sinks
constexpr float DRIFT = 0.66f;                // blocks a second: sinking and rising in liquids
constexpr float SWIM_UP = 3.2f;               // with the jump input held
constexpr float ICE_LOSS = 6, ICE_GAIN = 60;  // blocks a second, each second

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

}  // namespace

// The numbers of the game are those of 60 frames a second, where each frame falls by the speed at its end. That is what
// the last term adds; without it a jump would be higher on a faster machine.
double Fall(float& fallSpeed, float delta) {
  const float before = fallSpeed;
  const float untilFastest = std::max((GRAVITY - before) / GRAVITY, 0.0f);
  const float gaining = std::min(delta, untilFastest);
  fallSpeed = std::min(before + GRAVITY * gaining, std::max(before, GRAVITY));
  return (before + fallSpeed) * 0.5 * gaining + double(fallSpeed) * (delta - gaining) + (fallSpeed - before) / 120.0;
}

Vec3 CurrentOf(BlockData liquid) {
  const int flow = liquid.AdditionalData();  // bits: 1 South, 2 East, 4 North, 8 West
  const bool isOneWay = flow < 16 && (flow & 5) != 5 && (flow & 10) != 10;
  const auto axis = [&](int plus, int minus) { return float(bool(flow & plus)) - float(bool(flow & minus)); };
  return isOneWay ? Normalize(Vec3(axis(2, 8), 0, axis(4, 1))) : Vec3(0);
}

BlockData RungAt(VoxelPtr cell) {
  const BlockData block = cell.BlockData();
  if (block.ItemId() == ItemId::Ladder || block.ItemId() == ItemId::Vines) return block;
  const bool isOpenHatch = BlockHelper::IsTrapdoor(block) && (block.AdditionalData() & 1) != 0;
  const BlockData below = cell.GetDown().BlockData();
  return isOpenHatch && below.ItemId() == ItemId::Ladder ? below : BlockDatas::AirBlock;
}

BlockData Surroundings::Stream() const {
  BlockData flowing = Feet.BlockData();
  for (const VoxelPtr& next : {AboveGround(), Head})
    if (flowing.AdditionalData() == 0 && IsLiquid(next)) flowing = next.BlockData();
  return flowing;
}

double SurfaceAbove(VoxelPtr liquid) {
  float height = IsLiquid(liquid.GetDown()) ? liquid.GetDown().BlockData().Height() : 0;
  for (; IsLiquid(liquid); liquid.GoUp()) height = liquid.BlockData().Height();
  const int above = liquid.HasValue() ? liquid.LocalY() : 128;
  return above - 1 + height;
}

Vec3 Wishes::Get(BodyState& body, Place pos) const {
  const Vec3 direction = Data.Rotation * Vec3(Data.Input.x, Data.VerticalInput, Data.Input.y);
  Vec3 v = Normalize(direction) * Speed;
  if (Is.IsCinematic) {
    const float share = 1 - std::pow(0.98f, 60 * Delta);
    v = body.DesiredMove += (v * 1.5f - body.DesiredMove) * share;
  }
  if (body.Surface == SurfaceKind::Ice || Is.IsCinematic) Slide(body, v);
  v *= Delta;  // from a speed to the distance of this frame
  if (Is.IsPlayer) UseHole(body, v, pos);
  if (body.State == StateKind::Swimming) Swim(body, v, pos);
  if (body.State == StateKind::Climb) Climb(body, v, pos);
  return v;
}

void Wishes::Slide(const BodyState& body, Vec3& v) const {
  const float wished = glm::length(v), before = glm::length(body.PrevVelocity);
  if (wished < 1e-6f) {
    v = Normalize(body.PrevVelocity) * std::max(before - ICE_LOSS * Delta, 0.0f);
    return;
  }
  // In a frame of 60 a second, the old direction counts five times as much as the new one.
  const float old = std::pow(5 / 6.0f, 60 * Delta);
  v = Normalize(v * (1 - old) + body.PrevVelocity * old) * std::min(before + ICE_GAIN * Delta, wished);
}

void Wishes::Swim(BodyState& body, Vec3& v, Place pos) const {
  if (Is.CanFlyInWater) {
    if (!IsLiquid(Around.Head)) body.State = StateKind::Soar;
    return;
  }
  if (!IsLiquid(Around.Feet) && !IsLiquid(Around.AboveGround())) {
    body.State = StateKind::OnGround;
    return;
  }
  if (body.JumpPressed) body.FallSpeed = -SWIM_UP;
  const bool isSubmerged =
      IsLiquid(Around.Head) && AgentHeight + pos.y - Around.Head.LocalY() < Around.Head.BlockData().Height();
  if (!isSubmerged && HoldsLadder(v)) {
    body.FallSpeed = 0;
    v.y = Delta * Base.ClimbingSpeed;
    return;
  }
  isSubmerged ? SwimSubmerged(body, v) : SwimAtSurface(body, v, pos);
  DriftWithCurrent(v);
}

// Whether he climbs by what hangs on that wall. A player does if he moves more towards it than along it, and keeps to
// it then: nobody looks straight at a ladder. Else he gets off, as into a tunnel beside it.
bool Wishes::Climbs(Direction wall, Vec3& way) const {
  if (!IsTowards(wall, way)) return false;
  if (!Is.IsPlayer) return true;
  const bool isAlongX = wall == Direction::South || wall == Direction::North;
  float& along = isAlongX ? way.x : way.z;
  if (std::abs(along) >= std::abs(isAlongX ? way.z : way.x)) return false;
  along = 0;
  return true;
}

// Whether he pulls himself out of the water by a ladder that ends above it. A short one is soon below his head.
bool Wishes::HoldsLadder(Vec3& way) const {
  const auto isHeld = [&](BlockData rung) {
    return rung.ItemId() == ItemId::Ladder && Climbs(rung.OverlayDirection(), way);
  };
  return Is.IsPlayer && (isHeld(Around.Head.BlockData()) || isHeld(Around.Head.GetDown().BlockData()));
}

void Wishes::SwimSubmerged(BodyState& body, Vec3& v) const {
  if (body.FallSpeed > 0) {
    body.FallSpeed -= WATER_RESISTANCE * Delta;
    if (body.FallSpeed < 0)
      body.FallSpeed = 0;
    else
      v.y -= body.FallSpeed * Delta;
  } else {
    v.y -= body.FallSpeed * Delta;
    body.FallSpeed = 0;
  }
  const bool isForward = Data.Input.y > 0;
  if (Is.IsPlayer && isForward) {
    v = LookDirection() * (2 * Delta + glm::length(v));
    if (body.JumpPressed) v.y = std::max(v.y, SWIM_UP * Delta);  // the jump input lifts him wherever he looks
  } else if (Is.IsPlayer || Is.Sinks) {
    v.y -= DRIFT * Delta;
  } else {
    v.y += 2 * Delta;
  }
}

void Wishes::SwimAtSurface(BodyState& body, Vec3& v, Place pos) const {
  float forward = Data.Input.y;
  if (body.FallSpeed < 0) {
    body.FallSpeed = 0;
    forward += 0.0001f;
  }
  double surface = SurfaceAbove(Around.Feet);
  auto head = [&] { return AgentHeight + pos.y + v.y; };

  const double higher = Is.IsWitch ? 0.4 : 0;  // she floats with her shoulders out of the water
  const double startRising = 0.31 + higher, stopRising = 0.42 + higher, highest = 0.22 + higher;
  if (head() > surface + stopRising) body.LiquidMoveUp = false;  // its head is above the surface: it stops rising
  if (!body.LiquidMoveUp) {
    if (head() > surface + 0.42) {
      v.y -= float(Fall(body.FallSpeed, Delta));
    } else if (body.FallSpeed > 0) {
      body.FallSpeed = std::max(body.FallSpeed - GRAVITY * Delta, 0.0f);
    }
  }
  if (!body.JumpPressed && !Is.IsBoat) {
    if ((Is.IsPlayer && forward <= 0) || Is.IsHeavy) {
      v.y -= DRIFT * Delta;
      body.LiquidMoveUp = false;
    } else if (body.LiquidMoveUp) {
      body.FallSpeed = 0;
      v.y += DRIFT * Delta;
      if (head() > surface + stopRising) body.LiquidMoveUp = false;
    } else if (head() <= surface + startRising) {
      body.LiquidMoveUp = true;
      if (Is.IsPlayer && forward > 0)
        v += Normalize(v) * (DRIFT * Delta);
      else
        v.y += DRIFT * Delta;
    } else {
      v.y -= DRIFT * Delta;
    }
    return;
  }
  if (Is.IsPlayer) surface += 0.1;
  if (body.LiquidMoveUp) {
    body.FallSpeed = 0;
    const double room = surface + highest - head();
    v.y += float(std::min(double(DRIFT * Delta), room));
  } else {
    v.y -= DRIFT * Delta;
    if (head() <= surface + startRising) body.LiquidMoveUp = true;
  }
}

void Wishes::DriftWithCurrent(Vec3& v) const {
  const bool isLava = Around.Feet.BlockData().ItemId() == ItemId::Flowing_Lava;
  const float push = Delta * (isLava ? Base.FlowingLavaSpeed : Base.FlowingWaterSpeed);
  v += CurrentOf(Around.Stream()) * push;
}

// Whoever walks over the hole in which a ladder begins would be across before he falls. So he is led to its middle, and
// goes down until he lets go or jumps; at the foot he may walk out. Whoever has just come up walks over it as he likes.
void Wishes::UseHole(BodyState& body, Vec3& v, Place pos) const {
  constexpr double NEAR = 0.35;  // blocks: whoever would pass the middle farther away walks on along the rim
  const auto isLadder = [](const VoxelPtr& cell) { return RungAt(cell).ItemId() == ItemId::Ladder; };
  const VoxelPtr below = Around.Feet.GetDown();
  // Whoever builds one from below has stepped out before he sets the last rung.
  const bool isShort = below.BlockData() == BlockDatas::AirBlock && isLadder(below.GetDown());
  const bool isInside = isLadder(Around.Feet), isAbove = !isInside && (isShort || isLadder(below));
  const bool hasLetGo = Data.Input == Vec3(0) || body.State == StateKind::Jump || body.State == StateKind::Soar;
  if ((body.Ladder == LadderUse::GoesDown && hasLetGo) || !(isInside || isAbove)) body.Ladder = LadderUse::None;
  if (isInside && body.Ladder == LadderUse::None) body.Ladder = LadderUse::Climbs;

  const Vector3i cell = below.WorldPos();
  const Place toMiddle(cell.x - pos.x, 0, cell.z - pos.z);
  if (isAbove && body.Ladder == LadderUse::None && body.State == StateKind::OnGround &&
      body.Speed != SpeedKind::Sneaking) {
    const Place ahead = Normalize(v);
    const double along = glm::dot(toMiddle, ahead), aside = glm::length(toMiddle - ahead * along);
    const auto isFloor = [&](Vector3i side) { return below.GetToDirection(side).IsCollider(); };
    if (along > 0 && aside < NEAR && std::ranges::all_of(Vector3i::Directions4, isFloor))
      body.Ladder = LadderUse::GoesDown;
  }
  const bool isAtFoot = isInside && body.PrevVelocity.y >= 0;
  if (body.Ladder != LadderUse::GoesDown || isAtFoot) return;
  const double way = glm::length(toMiddle), most = glm::length(v);
  v = Vec3(way > most ? toMiddle * (most / way) : toMiddle);
}

void Wishes::Climb(BodyState& body, Vec3& v, Place pos) const {
  constexpr double HIGHEST = 0.998;  // in the last rung; a little more, and he would let go of it and fall
  const BlockData rung = Is.IsPlayer ? RungAt(Around.Feet) : Around.Feet.BlockData();
  if (rung.ItemId() != ItemId::Ladder && rung.ItemId() != ItemId::Vines) {
    body.State = StateKind::OnGround;
    return;
  }
  const BlockData next = Is.IsPlayer ? RungAt(Around.Feet.GetUp()) : rung;  // it may hang on another wall
  const auto isHeld = [&](BlockData by) { return by != BlockDatas::AirBlock && Climbs(by.OverlayDirection(), v); };
  if (int(rung.OverlayDirection()) < 4) {
    const bool isUp = body.Ladder != LadderUse::GoesDown && (isHeld(rung) || isHeld(next));
    v.y = (isUp ? 1 : -0.5f) * Delta * Base.ClimbingSpeed;
  }
  if (next == BlockDatas::AirBlock) v.y = std::min(v.y, float(Around.Feet.LocalY() + HIGHEST - pos.y));
  if (body.Speed == SpeedKind::Sneaking && Data.VerticalInput == 0 && v.y < 0) v.y = 0;
}

}  // namespace Qel::Quarvo
