#include "entities/movement/Wishes.h"

#include <algorithm>
#include <cmath>

#include "entities/movement/Ladders.h"

namespace Qel::Quarvo {

using Engine::Normalize;
using Engine::Vec3;

namespace {

constexpr float GRAVITY = 20;                 // blocks a second squared, and the fastest fall in blocks a second
constexpr float WATER_RESISTANCE = 50;        // slows down whoever sinks
constexpr float DRIFT = 0.66f;                // blocks a second: sinking and rising in liquids
constexpr float SWIM_UP = 3.2f;               // with the jump input held
constexpr float ICE_LOSS = 6, ICE_GAIN = 60;  // blocks a second, each second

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
  if (Is.IsPlayer) UseHole(*this, body, v, pos);
  if (body.State == StateKind::Swimming) Swim(body, v, pos);
  if (body.State == StateKind::Climb) Climb(*this, body, v, pos);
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
  if (!isSubmerged && Is.IsPlayer && HoldsLadder(Around, v)) {
    body.FallSpeed = 0;
    v.y = Delta * Base.ClimbingSpeed;
    return;
  }
  isSubmerged ? SwimSubmerged(body, v) : SwimAtSurface(body, v, pos);
  DriftWithCurrent(v);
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

}  // namespace Qel::Quarvo
