#include "entities/ai/actions/FollowActions.h"

#include <algorithm>
#include <utility>

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/paths/LeePathfinder.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// --- Whoever it is

void FollowCreatureAction::Reset() {
  _isBeforeFlames = false;
  _stuck.Count = 0;
}

bool FollowCreatureAction::IsStuck() {
  constexpr int MOST = 40;  // ticks
  return _stuck.Check(Creature().VoxelPosition(), MOST);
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
  if (Path.HasPath() && IsOverPathEnd()) Path.SetOnePointPath(Creature(), leader.VoxelPosition());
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
}

LivingCreature* FollowOwnerCreatureAction::Owner() const { return _owner.Get(); }

// It sets out again only when its owner is a bit further away, or its legs would start and stop all the time.
bool FollowOwnerCreatureAction::IsOwnerReached(const LivingCreature& owner) {
  const float reach = float(_followDistace) * (_isBesideOwner ? 1.5f : 1);
  Vec3 way = owner.Position() - Creature().Position();
  if (way.x * way.x + way.z * way.z < 1) way.y = 0;  // the owner stands on a roof above it
  return _isBesideOwner = Engine::SquaredLength(way) <= reach;
}

void FollowOwnerCreatureAction::Enter() {
  if (Owner()) Path.SetOnePointPath(Creature(), Owner()->VoxelPosition());
}

CreatureAction::TickResult FollowOwnerCreatureAction::Tick() {
  LivingCreature* owner = Owner();
  LivingCreature& creature = Creature();
  if (!owner || owner->IsDead() || owner->Dimension() != creature.Dimension()) return TickResult::Break;
  if (Path.WaitingForPath() || IsOwnerReached(*owner) || (!creature.IsGrounded() && !creature.InLiquid()))
    return TickResult::Yield;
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
