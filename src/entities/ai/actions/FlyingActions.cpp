/*
 * Steers birds, fish and eagles while they roam, and birds while they flee. Birds and eagles
 * mostly get a path with a single point, Update moves them towards it, and MoveTick lays the next
 * one when it is reached or they are stuck. Birds chain short flights, eagles step from corner to
 * corner of a ring around _center, and fish rest between their moves. World events reach the eagle
 * through two handlers: one sets a flag that is read at the next step, the other gives a waiting
 * eagle a new centre.
 */
#include "entities/ai/actions/FlyingActions.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "blocks/BlockTraitsTable.h"
#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/movement/MovementController.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "world/BlockChangedData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float GLIDE = 0.075f;  // share of a turn that is made in each frame
constexpr int HIGHEST = 124;     // up to here a free cell is looked for
constexpr int STUCK_BIRD = 5;    // ticks
constexpr Vec3 UPWARDS{0, 1, 0};

bool IsOverLava(const LivingCreature& creature) {
  return creature.InLava() ||
         creature.MovementController()->FeetPtr().GetDown().BlockData().ItemId() == ItemId::Flowing_Lava;
}

Vector3i AwayFromLava(const LivingCreature& creature) {  // a place ahead of it and higher up
  return FloorToV3i(creature.Position() + 5.0f * (creature.Forward() + UPWARDS));
}

// Raises `place` to the first free cell from there on up. False: there is none, or nothing is loaded.
bool RiseToRoom(const LivingCreature& creature, Vector3i& place) {
  IWorld& world = *creature.Container().World();
  if (!IsStable(world.GetChunk(creature.Dimension(), place))) return false;
  auto isBlocked = [&] { return VoxelPtr(world, creature.Dimension(), place).IsCollider(); };
  while (place.y <= HIGHEST && isBlocked()) ++place.y;
  // Tested once more, since the loop also ends at the height limit, where the last cell may be
  // solid. Even on false, `place` may have been raised.
  return !isBlocked();
}

// The end of a path is reached in its cell, and near it unless the creature looks straight away from it.
bool IsPathEndReached(const LivingCreature& creature, Vector3i end) {
  constexpr float NEAR = 4, TURNED = 15;  // blocks, degrees
  const float distance = Vector3i::SqrDistance(creature.VoxelPosition(), end);
  if (distance < 1) return true;
  if (distance > NEAR * NEAR) return false;
  const Engine::Quat away = Engine::LookRotation(creature.Position() - ToV3(end), UPWARDS);
  // `away` is the view from the end towards the creature and beyond. A bird 3 blocks off has
  // arrived if it looks 90 degrees to the side, but not if it looks within 15 degrees of straight
  // away.
  return Engine::AngleBetween(creature.Rotation(), away) > TURNED;
}

}  // namespace

// --- Birds

void RoamBirdCreatureAction::Reset() {
  RoamCreatureAction::Reset();
  _flyRotationY = 0;
  _stuckInFlight = {};
}

CreatureAction::TickResult RoamBirdCreatureAction::Tick() {
  const LivingCreature& bird = Creature();
  const ItemId feet = bird.MovementController()->FeetPtr().BlockData().ItemId();
  const bool isWet = !bird.IsInBoat() && (feet == ItemId::Flowing_Water || bird.InWater());
  if (!isWet && feet != ItemId::Flowing_Lava && !bird.InLava()) return RoamCreatureAction::Tick();
  // The energy is filled first, because the Set of the action played next asks CanFlying.
  _controller->SetMaxEnergy();
  CreatureActions::Play<RunAwayBirdCreatureAction>(*_controller, UPWARDS - Engine::Normalize(bird.Forward()));
  return TickResult::Yield;
}

void RoamBirdCreatureAction::StartMove() {
  _state = State::Move;
  LivingCreature& bird = Creature();
  Chunk* chunk = bird.MovementController()->FeetPtr().Chunk();
  if (!chunk) return FindEndPointAndFly(true);
  if (_controller->CanFlying()) return FindEndPointAndFly(false);
  Vector3i dry;
  if (!chunk->FindPositionWithoutWater(bird.VoxelPosition(), dry))
    return FindEndPointAndFly(!_stuckInFlight.Check(bird.VoxelPosition(), STUCK_BIRD));
  Path.SetOnePointPath(bird, Pathfinder::GetRandomNearTarget(*bird.Container().World(), dry, bird));
}

void RoamBirdCreatureAction::FindEndPointAndFly(bool forward) {
  Vector3i target;
  if (StartFly(target, forward))
    Path.SetOnePointPath(Creature(), target);
  else
    Path.CreateNewRandomNearTarget(Creature());
}

bool RoamBirdCreatureAction::StartFly(Vector3i& target, bool forward) {
  constexpr float FLIGHT = 3;  // blocks
  const LivingCreature& bird = Creature();
  _controller->EnableFly(true);
  // The turn is kept until Reset, which bends a chain of flights into a curve: at 15 degrees, 24
  // flights make a full circle. A draw of 0 counts as not chosen, so the next flight may draw
  // again.
  if (std::abs(_flyRotationY) < 0.001f) _flyRotationY = forward ? 0 : float(Core::RandomManager::Next(-15, 16));
  const Vector3i from = bird.VoxelPosition();
  target = ToV3i(ToV3(from) + FLIGHT * (Engine::AxisAngle(_flyRotationY, UPWARDS) * bird.Forward()));
  const Chunk* chunk = bird.Container().World()->GetChunk(bird.Dimension(), target);
  if (!IsStable(chunk)) return false;
  target.y = chunk->GetHeight(target.x & 15, target.z & 15) + Core::RandomManager::Next(3, 8);
  if (!RiseToRoom(bird, target)) return false;
  // Over lower land it keeps its height: with land at 64 and a draw of 5 the target would be 69,
  // but a bird at 80 stays at 80.
  target.y = std::max(target.y, from.y);
  return true;
}

void RoamBirdCreatureAction::MoveTick() {
  const LivingCreature& bird = Creature();
  if (Path.WaitingForPath() ||
      (!_stuckInFlight.Check(bird.VoxelPosition(), STUCK_BIRD) && !IsPathEndReached(bird, Path.FinalPosition())))
    return;
  // With ground or liquid under its feet, flight is switched off first. StartMove switches it on
  // again if the bird is to fly; otherwise the bird can walk.
  if (bird.MovementController()->FeetPtr().GetDown().BlockData().ItemId() != ItemId::Air) _controller->EnableFly(false);
  StartMove();
}

void RoamBirdCreatureAction::Update() { _state == State::Move ? MoveUpdate() : IdleUpdate(); }

void RoamBirdCreatureAction::MoveUpdate() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), false, false, GLIDE);
}

void RunAwayBirdCreatureAction::Set(CreatureBrains& brains, Vec3 direction) {
  LivingCreature& bird = *brains.Creature();
  Vector3i target = FloorToV3i(bird.Position() + SafetyDistance * Engine::Normalize(direction));
  brains.EnableFly(true);
  if (IsStable(bird.Container().World()->GetChunk(bird.Dimension(), target))) {
    const bool canFly = brains.CanFlying();
    if (canFly) target.y += Core::RandomManager::Next(3, 6);
    // A copy, because RiseToRoom moves its argument even when it fails.
    Vector3i free = target;
    if (RiseToRoom(bird, free)) {
      target = free;
      brains.EnableFly(canFly);
    }
  }
  Path.SetOnePointPath(bird, target);
}

void RunAwayBirdCreatureAction::Enter() { _stuck = {Creature().VoxelPosition(), MaxStuckTicks}; }

CreatureAction::TickResult RunAwayBirdCreatureAction::Tick() {
  // Repeated in each tick, since Set may have switched flight off.
  _controller->EnableFly(true);
  return IsOverPathEnd() || _stuck.Check(Creature().VoxelPosition(), MaxStuckTicks) ? TickResult::Break
                                                                                    : TickResult::Yield;
}

void RunAwayBirdCreatureAction::Update() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), true, false, 1);
}

// --- Fish

void RoamFishCreatureAction::Enter() {
  const LivingCreature& fish = Creature();
  if (IsStable(fish.Container().World()->GetChunk(fish.Dimension(), fish.VoxelPosition()))) StartMove();
}

CreatureAction::TickResult RoamFishCreatureAction::Tick() {
  if (IsOverLava(Creature())) Path.SetOnePointPath(Creature(), AwayFromLava(Creature()));
  return RoamCreatureAction::Tick();
}

void RoamFishCreatureAction::MoveTick() {
  if (Path.WaitingForPath()) return;
  if (Engine::SquaredLength(Creature().Position() - ToV3(Path.FinalPosition())) < 1) {
    // An arrival is counted and followed by a rest through StartIdle. A stuck fish, below, drops
    // to Idle without either.
    ++_movesCount;
    StartIdle();
  } else if (UpdateStuckState()) {
    _state = State::Idle;
  }
}

int RoamFishCreatureAction::GenerateIdleWaitTicks() { return Core::RandomManager::Next(2, 15); }

void RoamFishCreatureAction::Update() { _state == State::Move ? MoveUpdate() : IdleUpdate(); }

void RoamFishCreatureAction::MoveUpdate() {  // on land it does not steer
  if (Creature().MovementController()->FeetPtr().BlockData().ItemId() == ItemId::Flowing_Water)
    RoamCreatureAction::MoveUpdate();
}

// --- Eagles

void RoamEagleCreatureAction::Enter() {
  LivingCreature& eagle = Creature();
  IWorld& world = *eagle.Container().World();
  // Subscribed before the early return below: an eagle over land that is not loaded waits for
  // OnChunkRenderer to give it a centre. Exit clears both subscriptions.
  _subscriptions.Add<&RoamEagleCreatureAction::OnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&RoamEagleCreatureAction::OnChunkRenderer>(world.OnChunkRenderer, this);
  _controller->EnableFly(true);
  _dexter = Core::RandomManager::Next(2) == 1;
  _hasCenter = false;
  _state = State::Idle;
  if (!IsStable(world.GetChunk(eagle.Dimension(), eagle.VoxelPosition()))) return;
  SetCenter();
  Path.SetOnePointPath(eagle, _center);
}

CreatureAction::TickResult RoamEagleCreatureAction::Tick() {
  const LivingCreature& eagle = Creature();
  if (!eagle.IsInBoat() && eagle.InWater() &&
      eagle.MovementController()->HeadPtr().GetUp().BlockData().ItemId() != ItemId::Air) {
    CreatureActions::PlayGoFromHazard(*_controller, HazardKind::Water);
    return TickResult::Yield;
  }
  if (IsOverLava(eagle)) Path.SetOnePointPath(Creature(), AwayFromLava(eagle));
  RoamCreatureAction::Tick();
  // The base tick may have started another action, whose choice of flight must not be overruled.
  if (IsActive()) _controller->EnableFly(true);
  return TickResult::Yield;
}

void RoamEagleCreatureAction::MoveTick() {
  if (Path.WaitingForPath()) return;
  if (IsAtCorner()) return StartMove();
  if (!UpdateStuckState()) return;
  if (_hasCenter)
    TurnBack();
  else
    _state = State::Idle;
}

// Away from a wall, and out from under a roof.
void RoamEagleCreatureAction::TurnBack() {
  constexpr float WAY = 7;  // blocks
  // A turn of at least 90 degrees to either side, so it does not head forward again. With 180
  // degrees and a sink of 6 it goes 7 blocks back and 6 down.
  const Engine::Quat turn = Engine::AxisAngle(float(Core::RandomManager::Next(90, 271)), UPWARDS);
  const Vector3i sinks(0, Core::RandomManager::Next(0, 7), 0);
  Path.SetOnePointPath(Creature(), Creature().VoxelPosition() + ToV3i(WAY * (turn * Creature().Forward())) - sinks);
}

void RoamEagleCreatureAction::StartMove() {
  _state = State::Move;
  Vector3i target;
  if (StartFly(target))
    Path.SetOnePointPath(Creature(), target);
  else
    TurnBack();
}

bool RoamEagleCreatureAction::IsTimeForAnotherCenter() {
  const LivingCreature& eagle = Creature();
  if (!_hasCenter || !IsStable(eagle.Container().World()->GetChunk(eagle.Dimension(), _center))) return true;
  // Asking uses the flag up, and the line below counts a step, so call this once per step.
  // _timeToChange starts at 0, so the first count already reaches it, and a period of 100 to 199
  // steps is drawn.
  if (std::exchange(_needUpdate, false)) return true;
  if (++_lastCenterChange < _timeToChange) return false;
  _lastCenterChange = 0;
  _timeToChange = Core::RandomManager::Next(MinChangeCenterTime, MaxChangeCenterTime);
  return true;
}

// It is beside the end of its path, or has just passed it.
bool RoamEagleCreatureAction::IsAtCorner() const {
  constexpr float NEAR = 4, BESIDE = 1;  // blocks
  Vec3 way = ToV3(Path.FinalPosition()) - Creature().Position();
  way.y = 0;
  // An end 3 blocks straight ahead is not passed yet, as 3 is not below 1. One that lies 0.5 ahead
  // and 2 to the side is: 4.25 < 16 and 0.5 < 1.
  return Engine::SquaredLength(way) < NEAR * NEAR && glm::dot(way, Creature().Forward()) < BESIDE;
}

// One step from the last corner to the next one on its ring. The eagle itself cuts corners, so its own place would lead
// inwards.
bool RoamEagleCreatureAction::StartFly(Vector3i& target) {
  const LivingCreature& eagle = Creature();
  // SetCenter may set _state to Idle here, in the middle of StartMove, if land around the centre
  // is not loaded; a target is worked out all the same.
  if (IsTimeForAnotherCenter()) SetCenter();
  const Vector3i from = eagle.VoxelPosition(), corner = IsAtCorner() ? Path.FinalPosition() : from;
  Vec3 out = ToV3(corner - _center);
  out.y = 0;
  // Right above or below the centre there is no direction outwards, and a zero vector cannot be
  // normalized.
  if (out == Vec3(0)) out = eagle.Forward();
  // Aims at the point of the ring that lies one turn onwards. From a corner on the ring that is
  // one Step away; from elsewhere, steps of 3 blocks lead gradually onto it.
  const Vec3 way = _radius * (_rotation * Engine::Normalize(out)) - out;
  target = corner + ToV3i(Step * Engine::Normalize(way));
  target.y = from.y + (_center.y > from.y);  // it never sinks
  return RiseToRoom(eagle, target);
}

void RoamEagleCreatureAction::Randomize() {
  _radius = float(Core::RandomManager::Next(8, 16));
  // The angle whose chord on the ring is Step long: for a radius of 8, 2 * asin(3 / 16) is about
  // 21.6 degrees. A radius below Step / 2 would leave asin without a result.
  const float turn = 2 * std::asin(Step / (2 * _radius)) * Engine::RADIANS_TO_DEGREES;
  _rotation = Engine::AxisAngle(_dexter ? turn : -turn, UPWARDS);
  _height = Core::RandomManager::Next(8, 24);
}

std::array<Chunk*, 9> RoamEagleCreatureAction::Neighbors(Vector3i place) const {
  static constexpr Vector2i ORDER[] = {{0, 0}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}};
  std::array<Chunk*, 9> found;
  for (size_t i = 0; i < found.size(); ++i)
    found[i] = Creature().Container().World()->GetChunk(Creature().Dimension(),
                                                        place + Vector3i(ORDER[i].x * 16, 0, ORDER[i].z * 16));
  return found;
}

void RoamEagleCreatureAction::SetCenter() {
  Randomize();
  _state = State::Idle;
  // Shift searches around _center and needs the _height from Randomize, so both are set before it.
  // If it finds no column, the eagle's own place remains.
  _center = Creature().VoxelPosition();
  Shift();
  if (_hasCenter && std::ranges::all_of(Neighbors(_center), [](const Chunk* c) { return IsStable(c); }))
    _state = State::Move;
}

// Chooses a new centre: a column whose top is about as high as the eagle flies, else the one that comes nearest to
// that.
void RoamEagleCreatureAction::Shift() {
  const int height = Creature().VoxelPosition().y;
  const Chunk* chosen = nullptr;
  int fitting = 0, best = std::numeric_limits<int>::max();
  for (const Chunk* chunk : Neighbors(_center)) {
    if (!IsStable(chunk)) continue;
    const int difference = std::abs(chunk->GetMaxHeight() - height);
    // At height 90 with a _height of 10, tops from 80 to 100 fit. The first fitting column
    // replaces the nearest one found so far, as Next(1) can only give 0.
    if (difference <= _height) {
      if (Core::RandomManager::Next(++fitting) == 0) chosen = chunk;  // random: all fitting columns are equally likely
    } else if (fitting == 0 && difference <= best) {
      best = difference;
      chosen = chunk;
    }
  }
  _hasCenter = chosen;
  if (!chosen) return;
  const int cell = Core::RandomManager::Next(256), x = cell / 16, z = cell % 16;
  const int land = std::max(chosen->GetMaxHeight(), chosen->GetLiquidHeight(x, z));  // a deep sea counts by its surface
  _center = Vector3i(x, _height + land, z) + chosen->WorldPos().Pos;
}

void RoamEagleCreatureAction::OnBlockChanged(const BlockChangedData& changes) {
  if (_state == State::Idle || _needUpdate) return;
  for (const BlockChangedDataItem& change : changes) {
    if (IsCollider(change.OldData) == IsCollider(change.NewData)) continue;  // grass that withers is as solid as before
    // & ~15 gives the corner of a column, also below zero: -3 becomes -16. A distance of up to 16
    // then covers the centre's column and its eight neighbours.
    const Vector3i way = Vector3i(change.WorldBlockPos.x & ~15, 0, change.WorldBlockPos.z & ~15) -
                         Vector3i(_center.x & ~15, 0, _center.z & ~15);
    if (change.Dimension == Creature().Dimension() && std::max(std::abs(way.x), std::abs(way.z)) <= 16)
      _needUpdate = true;
  }
}

void RoamEagleCreatureAction::OnChunkRenderer(Chunk&) {
  // Each column that arrives repeats the search, until SetCenter finds all nine around the centre
  // loaded and leaves Idle.
  if (_state == State::Idle) SetCenter();
}

void RoamEagleCreatureAction::Update() { _state == State::Move ? MoveUpdate() : IdleUpdate(); }

void RoamEagleCreatureAction::MoveUpdate() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), false, false, GLIDE);
}

}  // namespace Qel::Quarvo
