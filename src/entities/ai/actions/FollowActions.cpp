#include "entities/ai/actions/FollowActions.h"

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr int STUCK_BEHIND_OWNER = 40;  // ticks

// --- An owner

void FollowOwnerCreatureAction::Set(CreatureBrains&, LivingCreature& owner, int followDistance) {
  _owner = &owner;
  _followDistace = followDistance;
}

void FollowOwnerCreatureAction::Reset() {
  _stuck.Count = 0;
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
  if (Path.HasPath() && IsOverPathEnd()) Path.SetOnePointPath(creature, owner->VoxelPosition());
  if (_stuck.Check(creature.VoxelPosition(), STUCK_BEHIND_OWNER)) Path.CreateNewPathAsync(creature, *owner, false);
  return TickResult::Yield;
}

void FollowOwnerCreatureAction::Update() {
  const LivingCreature* owner = Owner();
  if (!owner || CorrectPathAtHazard()) return;
  LivingCreature& creature = Creature();
  if (IsOwnerReached(*owner)) {
    creature.LookAtTarget(owner->Position(), 1);
    return creature.PlayAnimation(AnimantionType::Idle);
  }
  const Vec3 way = (Path.HasPath() ? ToV3(Path.GetFollowPoint()) : owner->Position()) - creature.Position();
  const double now = creature.Container().VantorEvents()->VantorTime();
  const bool isFar = Engine::SquaredLength(way) > DistToStartRun * DistToStartRun;
  const bool mayRun = now - _lastRunActiveTime > TimeBetweenRunActivations || creature.IsRunning();
  const bool runs = _controller->AlwaysRunsAfterOthers() || (isFar && mayRun);
  if (runs) _lastRunActiveTime = now;
  creature.MoveOnTarget(creature.Position() + CorrectVelocityWithLocalAvoidance(way, owner), runs, false, 1);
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
  return isClose && !isRidden && _controller->IsItemAttracted(*player, player->ItemInHand->ItemId) ? TickResult::Yield
                                                                                                   : TickResult::Break;
}

void FollowItemCreatureAction::Update() {
  const PlayerMob* player = _player.Get();
  if (!player || CorrectPathAtHazard()) return;
  LivingCreature& creature = Creature();
  const Vec3 way = player->Position() - creature.Position();
  const int x = int(way.x), z = int(way.z);
  if (x * x + z * z <= 2) {
    creature.LookAtTarget(player->Position(), 1);
    return creature.PlayAnimation(AnimantionType::Idle);
  }
  creature.MoveOnTarget(creature.Position() + CorrectVelocityWithLocalAvoidance(way, player), false, false, 1);
}

}  // namespace Qel::Quarvo
