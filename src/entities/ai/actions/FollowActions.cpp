#include "entities/ai/actions/FollowActions.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/paths/LeePathfinder.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "world/query/VoxelCaster.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// The height at which the creature would land there. In water it lands softly at any depth.
float LandingHeight(const LivingCreature& creature, Vec3 place) {
  constexpr float FLANK = 0.3f;  // blocks
  VoxelsQuad under;
  VoxelCaster::CirclecastSmall(place, FLANK, under, *creature.Container().World(), creature.Dimension());
  int highest = 0;
  for (VoxelPtr* cell : {&under.Main, &under.Horizontal, &under.Vertical, &under.Diagonal}) {
    if (!cell->HasValue()) continue;
    if (cell->IsCollider()) cell->GoUp();
    while (cell->HasValue() && !IsLiquid(*cell) && !cell->GetDown().IsCollider()) cell->GoDown();
    if (!cell->HasValue() || IsLiquid(*cell)) return place.y;
    highest = std::max(highest, cell->LocalY());
  }
  return float(highest);
}

// The deepest fall that does no harm. The half block is for a start from a slab.
float SafeFall(const LivingCreature& creature) { return float(creature.Info().SafeFallingDistance) + 0.5f; }

// Whether one of the next steps leads over an edge from which it falls deeper.
bool LeadsOverCliff(const LivingCreature& creature, Vec3 step) {
  constexpr int STEPS = 3;
  Vec3 place = creature.Position();
  for (int i = 0; i < STEPS; ++i) {
    place += step;
    const float height = LandingHeight(creature, place);
    if (place.y - height > SafeFall(creature)) return true;
    place.y = height;
  }
  return false;
}

}  // namespace

// --- Whoever it is

void FollowCreatureAction::Reset() {
  _isBeforeFlames = _isBeforeCliff = false;
  _stuck.Count = 0;
  _ground = 0;
}

bool FollowCreatureAction::IsStuck() {
  constexpr int MOST = 40;  // ticks
  Vector3i place = Creature().VoxelPosition();
  if (Creature().InLiquid()) place.y = 0;  // it bobs up and down before a wall
  return _stuck.Check(place, MOST);
}

// To somebody who is too far away for a search it goes half of the way first.
void FollowCreatureAction::FindRoute(LivingCreature& leader) {
  LivingCreature& creature = Creature();
  const Vector3i from = creature.VoxelPosition(), way = leader.VoxelPosition() - from;
  if (way.sqrMagnitude() <= LeePathfinder::MAX_PATH_LENGTH_SQR) return Path.CreateNewPathAsync(creature, leader, false);
  IWorld& world = *creature.Container().World();
  Path.CreateNewPathAsync(creature, Pathfinder::GetRandomNearTarget(world, from + way / 2, creature));
}

void FollowCreatureAction::LeaveRouteAtItsEnd(LivingCreature& leader) {
  if (Path.HasPath() && Path.NoNextPoint() && IsOverPathEnd()) Path.SetOnePointPath(Creature(), leader.VoxelPosition());
}

// It searches a way around a cliff once, and jumps if there is none. On a steep slope it does not fly on while it
// falls, and so lands on each step.
bool FollowCreatureAction::MustWaitAtCliff(LivingCreature& leader, Vec3 way) {
  constexpr float STEP = 0.5f;  // blocks
  LivingCreature& creature = Creature();
  const Vec3 step = STEP * Engine::Normalize(Vec3(way.x, 0, way.z)), place = creature.Position();
  if (!creature.IsGrounded() && !creature.InLiquid()) {
    const float lowest = _ground - SafeFall(creature);
    return LandingHeight(creature, place) >= lowest && LandingHeight(creature, place + step) < lowest;
  }
  _ground = place.y;
  if (_isBeforeCliff && Path.WaitingForPath()) return true;
  const bool wasBeforeCliff = std::exchange(_isBeforeCliff, Path.NoNextPoint() && LeadsOverCliff(creature, step));
  if (!_isBeforeCliff || wasBeforeCliff) return false;
  FindRoute(leader);
  return true;
}

std::optional<Vec3> FollowCreatureAction::NextStep(LivingCreature& leader) {
  LivingCreature& creature = Creature();
  const Vec3 place = creature.Position();
  const auto burns = [&](Vec3 way) {
    constexpr float SIGHT = 1.5f;  // blocks
    return LeadsIntoFlames(creature, place + way * std::min(1.0f, SIGHT / Engine::Length(way)));
  };
  const Vec3 way = (Path.HasPath() ? ToV3(Path.GetFollowPoint()) : leader.Position()) - place;
  Vec3 step = CorrectVelocityWithLocalAvoidance(way, &leader);
  if (step != way && burns(step)) step = way;
  // The points of a route were safe when it was found.
  if (Path.NoNextPoint() ? burns(step) : Path.IsNextPointInFlames()) {
    if (!std::exchange(_isBeforeFlames, true)) FindRoute(leader);
    creature.LookAtTarget(leader.Position(), 1);
    creature.PlayAnimation(AnimantionType::Idle);
    return {};
  }
  _isBeforeFlames = false;
  if (creature.HasOwner() && MustWaitAtCliff(leader, step)) {
    creature.LookAtTarget(leader.Position(), 1);
    return {};
  }
  step.y = 0;
  return place + (Engine::SquaredLength(step) < 1 ? Engine::Normalize(step) : step);  // it turns to nothing nearer
}

// --- An owner

void FollowOwnerCreatureAction::Set(CreatureBrains&, LivingCreature& owner, int followDistance) {
  _owner = &owner;
  _followDistace = followDistance;
}

void FollowOwnerCreatureAction::Reset() {
  FollowCreatureAction::Reset();
  _followDistace = 5;
  _isBesideOwner = false;
  _lookedFor = Vector3i::Undefined;
}

LivingCreature* FollowOwnerCreatureAction::Owner() const { return _owner.Get(); }

// It sets out again only when its owner is a bit further away, or its legs would start and stop all the time.
bool FollowOwnerCreatureAction::IsOwnerReached(const LivingCreature& owner) {
  const float reach = float(_followDistace) * (_isBesideOwner ? 1.5f : 1);
  Vec3 way = owner.Position() - Creature().Position();
  // The owner stands on a roof above it, unless a route leads there.
  if (way.x * way.x + way.z * way.z < 1 && Path.NoNextPoint()) way.y = 0;
  return _isBesideOwner = Engine::SquaredLength(way) <= reach;
}

// Right below or above its owner it searches a way once for each place of his.
void FollowOwnerCreatureAction::LookForStairs(LivingCreature& owner) {
  constexpr float STOREY = 2;  // blocks
  if (std::abs(owner.Position().y - Creature().Position().y) < STOREY) return;
  if (const Vector3i place = owner.VoxelPosition(); std::exchange(_lookedFor, place) != place) FindRoute(owner);
}

void FollowOwnerCreatureAction::Enter() {
  if (Owner()) Path.SetOnePointPath(Creature(), Owner()->VoxelPosition());
}

CreatureAction::TickResult FollowOwnerCreatureAction::Tick() {
  LivingCreature* owner = Owner();
  LivingCreature& creature = Creature();
  if (!owner || owner->IsDead() || owner->Dimension() != creature.Dimension()) return TickResult::Break;
  if (Path.WaitingForPath() || (!creature.IsGrounded() && !creature.InLiquid())) return TickResult::Yield;
  if (IsOwnerReached(*owner)) {
    LookForStairs(*owner);
    return TickResult::Yield;
  }
  // It heads straight for its owner; once it had to search a path, it walks that to its end.
  LeaveRouteAtItsEnd(*owner);
  if (IsStuck()) FindRoute(*owner);
  return TickResult::Yield;
}

void FollowOwnerCreatureAction::Update() {
  LivingCreature* owner = Owner();
  if (!owner || CorrectPathAtHazard()) return;
  LivingCreature& creature = Creature();
  if (IsOwnerReached(*owner)) {
    creature.LookAtTarget(owner->Position(), 1);
    return creature.PlayAnimation(AnimantionType::Idle);
  }
  const std::optional<Vec3> step = NextStep(*owner);
  if (!step) return;
  const double now = creature.Container().VantorEvents()->VantorTime();
  const bool isFar = Engine::SquaredLength(owner->Position() - creature.Position()) > DistToStartRun * DistToStartRun;
  const bool mayRun = now - _lastRunActiveTime > TimeBetweenRunActivations || creature.IsRunning();
  const bool runs = _controller->AlwaysRunsAfterOthers() || (isFar && mayRun);
  if (runs) _lastRunActiveTime = now;
  creature.MoveOnTarget(*step, runs, false, 1);
}

// --- A player who holds something it likes

void FollowItemCreatureAction::Set(CreatureBrains&, PlayerMob& player, float maxFollowDistance) {
  _player = &player;
  _maxFollowDistance = maxFollowDistance;
}

CreatureAction::TickResult FollowItemCreatureAction::Tick() {
  PlayerMob* player = _player.Get();
  const LivingCreature& creature = Creature();
  if (!player || player->IsDead() || !player->ItemInHand || player->Dimension() != creature.Dimension())
    return TickResult::Break;
  IVehicle* vehicle = player->Vehicle();
  const bool isClose =
      Engine::SquaredLength(player->Position() - creature.Position()) < _maxFollowDistance * _maxFollowDistance;
  const bool isRidden = vehicle && &vehicle->Entity() == &creature;
  if (!isClose || isRidden || !_controller->IsItemAttracted(*player, player->ItemInHand->ItemId))
    return TickResult::Break;
  LeaveRouteAtItsEnd(*player);
  if ((_isBeforeFlames || Path.HasPath()) && !Path.WaitingForPath() && IsStuck()) FindRoute(*player);
  return TickResult::Yield;
}

void FollowItemCreatureAction::Update() {
  PlayerMob* player = _player.Get();
  if (!player || CorrectPathAtHazard()) return;
  LivingCreature& creature = Creature();
  const Vec3 way = player->Position() - creature.Position();
  const int x = int(way.x), z = int(way.z);
  if (x * x + z * z <= 2) {
    if (Path.HasPath()) Path.SetOnePointPath(creature, player->VoxelPosition());
    creature.LookAtTarget(player->Position(), 1);
    return creature.PlayAnimation(AnimantionType::Idle);
  }
  if (const std::optional<Vec3> step = NextStep(*player)) creature.MoveOnTarget(*step, false, false, 1);
}

}  // namespace Qel::Quarvo
