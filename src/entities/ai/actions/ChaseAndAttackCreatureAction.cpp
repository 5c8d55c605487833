/*
 * Makes a creature run after one target and strike it. Tick first decides whether to go on at all,
 * then hands over to ChaseTick or AttackTick according to _state, while Update moves or turns the
 * creature. StartChase asks for a path asynchronously, so the chase methods wait until it has
 * come. The range helpers dereference Target(), which can become null, so their callers must test
 * it first. The fish variant adds checks for water.
 */
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "helpers/values/Conversions.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr int STUCK_IN_CHASE = 20;  // ticks

void ChaseAndAttackCreatureAction::Set(CreatureBrains&, LivingCreature& target, float maxChaseDistance,
                                       float attackRange) {
  _target = &target;
  _maxChaseDistance = maxChaseDistance;
  _attackRange = attackRange;
}

void ChaseAndAttackCreatureAction::Reset() {
  _stuck.Count = 0;
  _state = State::Chase;
  Path.Reset();
}

LivingCreature* ChaseAndAttackCreatureAction::Target() const { return _target.Get(); }

bool ChaseAndAttackCreatureAction::InAttackRange() const {
  return _controller->IsInAttackRange(*Target()) && Creature().CanReachTarget(*Target());
}

bool ChaseAndAttackCreatureAction::InChaseRange() const {
  // Both sides are squared, which spares a root: with a limit of 16, a target 12 blocks away along
  // x and 9 along z gives 225 < 256. Exactly at the limit counts as out of range.
  return Engine::SquaredLength(Target()->Position() - Creature().Position()) < _maxChaseDistance * _maxChaseDistance;
}

bool ChaseAndAttackCreatureAction::IsStuck() { return _stuck.Check(Creature().VoxelPosition(), STUCK_IN_CHASE); }

bool ChaseAndAttackCreatureAction::HasTargetShifted() const {
  // Height is left out, so a target that jumps on the spot causes no new path.
  const Vector3i now = Target()->VoxelPosition(), end = Path.FinalPosition();
  return now.x != end.x || now.z != end.z;
}

void ChaseAndAttackCreatureAction::Enter() {
  Path.Reset();
  if (_controller->WithChase())
    StartChase();
  else
    StartAttack();
}

void ChaseAndAttackCreatureAction::StartChase() {
  _state = State::Chase;
  Path.CreateNewPathAsync(Creature(), *Target(), true);
}

void ChaseAndAttackCreatureAction::StartAttack() {
  _state = State::Attack;
  Creature().PlayAnimation(AnimantionType::Idle);
}

CreatureAction::TickResult ChaseAndAttackCreatureAction::Tick() {
  LivingCreature* target = Target();
  if (target) _controller->ForgetIfKilled(*target);
  if (!target || target->IsDead() || target->Dimension() != Creature().Dimension() ||
      !_controller->TargetInNativeEnvironment(*target) || (!_controller->WithChase() && !InAttackRange()))
    return TickResult::Break;
  // Distance ends the chase only when the path has no next point; until then the creature goes on,
  // even if the target is farther off.
  if (Path.NoNextPoint() && !InChaseRange()) return TickResult::Break;
  if (_state == State::Attack)
    AttackTick();
  else
    ChaseTick();
  return TickResult::Yield;
}

void ChaseAndAttackCreatureAction::ChaseTick() {
  if (Path.WaitingForPath()) return;
  if (IsStuck())
    StartChase();
  else if (_controller->IsInAttackRange(*Target()))
    StartAttack();
  else if (HasTargetShifted() && InChaseRange())
    StartChase();
  _controller->ChaseTick(*Target());
}

void ChaseAndAttackCreatureAction::AttackTick() {
  _controller->AttackTick(*Target());
  // The controller's tick may have ended this action or lost the target, so both are tested again
  // before the target is dereferenced.
  if (!IsActive() || !Target() || _controller->Attacking()) return;
  if (!InAttackRange()) {
    if (_controller->WithChase()) StartChase();
  } else if (_controller->CanAttack(*Target())) {
    _controller->AttackBegin(*Target());
  }
}

void ChaseAndAttackCreatureAction::Update() {
  if (!Target()) return;
  if (_state == State::Chase) return ChaseUpdate();
  Creature().PlayAnimation(AnimantionType::Idle);
  Creature().LookAtTarget(Target()->Position(), 1);
}

void ChaseAndAttackCreatureAction::ChaseUpdate() {
  if (Path.WaitingForPath()) return;
  const Vec3 position = Creature().Position();
  // The avoidance corrects a direction, whereas MoveOnTarget takes a place, so the creature's own
  // position is subtracted first and added again.
  const Vec3 way = ToV3(Path.GetFollowPoint()) - position;
  Creature().MoveOnTarget(position + CorrectVelocityWithLocalAvoidance(way, Target()), true, false, 1);
}

// --- In water

void FishChaseAndAttackCreatureAction::StartChase() {
  if (!CheckFishInWater()) return;
  _state = State::Chase;
  Path.CreateNewFishPathAsync(Creature(), *Target(), false);
}

CreatureAction::TickResult FishChaseAndAttackCreatureAction::Tick() {
  if (!CheckFishInWater() || !Target() || !Target()->InWater()) return TickResult::Break;
  return ChaseAndAttackCreatureAction::Tick();
}

void FishChaseAndAttackCreatureAction::Update() {
  if (CheckFishInWater()) ChaseAndAttackCreatureAction::Update();
}

void FishChaseAndAttackCreatureAction::ChaseTick() {
  if (Path.WaitingForPath() || !Creature().InLiquid() || !Target()->InWater()) return;
  // Here a shifted target leads to a new path before a strike is considered, so the fish attacks
  // only a target in the column where its path ends.
  if (IsStuck() || HasTargetShifted())
    StartChase();
  else if (InAttackRange())
    StartAttack();
}

void FishChaseAndAttackCreatureAction::ChaseUpdate() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.GetFollowPoint(), false, false, 1);
}

}  // namespace Qel::Quarvo
