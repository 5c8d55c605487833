/*
 * Lets a creature alternate between standing and walking to places near by. Tick changes the state
 * and picks targets through Path, while Update only animates or steers toward what Tick chose. The
 * first three classes share one state machine and differ in how they choose a target and walk to
 * it. RoamCreatureActionExt has its own, in which a place demanded by the brains goes before a
 * stroll.
 */
#include "entities/ai/actions/RoamActions.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/movement/MovementController.h"
#include "helpers/values/Conversions.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr int STUCK_WHILE_ROAMING = 20, WALKS_BETWEEN_RESTS = 3;
constexpr int STROLL_WINDOW = 41;     // ticks
constexpr float SHORTEST_STROLL = 3;  // blocks that it must get on in that time
constexpr float LOOKS_AHEAD = 0.8f;   // blocks

void RoamCreatureAction::Reset() {
  _state = State::Idle;
  _movesCount = 0;
  // With 0 the first IdleTick already starts a walk.
  _ticksToWait = 0;
  _stuck.Count = 0;
}

CreatureAction::TickResult RoamCreatureAction::Tick() {
  if (_state == State::Idle)
    IdleTick();
  else
    MoveTick();
  return TickResult::Yield;
}

void RoamCreatureAction::IdleTick() {
  if (--_ticksToWait <= 0) StartMove();
}

// MoveTick also comes here when the creature is stuck. The walk that failed is not counted, so it
// brings the next rest no nearer.
void RoamCreatureAction::StartMove() {
  _state = State::Move;
  Path.CreateNewRandomNearTarget(Creature());
}

void RoamCreatureAction::MoveTick() {
  // In the air it neither counts as stuck nor as arrived.
  if (Path.WaitingForPath() || (!Creature().IsGrounded() && !Creature().InLiquid())) return;
  if (UpdateStuckState()) return StartMove();
  if (!IsPathTargetReached()) return;
  ++_movesCount;
  StartIdle();
}

bool RoamCreatureAction::UpdateStuckState() {
  if (_state == State::Move) return _stuck.Check(Creature().VoxelPosition(), STUCK_WHILE_ROAMING);
  _stuck = {Creature().VoxelPosition(), 0};
  return false;
}

// A negative override keeps the count. After the first and second walk the wait is 1, so the next
// IdleTick sets out again; the third makes the count 3, which brings a long wait and starts the
// count from 0.
void RoamCreatureAction::StartIdle(int moveCountOverride) {
  _state = State::Idle;
  if (moveCountOverride >= 0) _movesCount = moveCountOverride;
  const bool needsRest = _movesCount >= WALKS_BETWEEN_RESTS;
  _ticksToWait = needsRest ? GenerateIdleWaitTicks() : 1;
  if (needsRest) _movesCount = 0;
}

int RoamCreatureAction::GenerateIdleWaitTicks() { return Core::RandomManager::Next(50, 100); }

void RoamCreatureAction::Update() {
  if (CorrectPathAtHazard()) return;
  if (_state == State::Idle)
    IdleUpdate();
  else
    MoveUpdate();
}

void RoamCreatureAction::IdleUpdate() { Creature().PlayAnimation(AnimantionType::Idle); }

void RoamCreatureAction::MoveUpdate() {
  // A random target comes without a route, so it heads straight for the final position.
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), false, false, 1);
}

// --- Skeletons, endermen and tame creatures, which avoid some places

void RoamSkeletonCreatureAction::StartMove() {
  RoamCreatureAction::StartMove();
  // 5 is above WALKS_BETWEEN_RESTS, so a refused place is followed by a long wait and not by a new
  // try in the next tick.
  if (!_controller->CheckPosition(Path.FinalPosition())) StartIdle(5);
}

void RoamSkeletonCreatureAction::MoveUpdate() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), false, true, 1);
}

void RoamTameableCreatureAction::StartMove() {
  _state = State::Move;
  Path.CreateValidTarget(Creature());
}

void RoamTameableCreatureAction::MoveUpdate() {
  if (Path.WaitingForPath()) return;
  // The last target had a hazard on its way. Each update tries one other and does not walk until
  // one passes.
  if (!Path.IsValid) return Path.CreateValidTarget(Creature());
  Creature().MoveOnTarget(Path.FinalPosition(), false, false, 1);
}

// --- Strolls around an owner, and ways to places that the brains choose

void RoamCreatureActionExt::Set(CreatureBrains&, LivingCreature* owner, int followDistance) {
  _owner = owner;
  // The reference can lose its owner later. The flag tells that case, which ends the action, from
  // a stroll that never had an owner.
  _hasOwner = owner;
  _followDistace = followDistance;
  _forceMoveTo = false;
}

// Tick calls this too when a stroll has arrived, to begin the next wait. The position is taken
// anew so that IsStuck does not count a way from before.
void RoamCreatureActionExt::Enter() {
  _prevPosition = Creature().VoxelPosition();
  _ticksToWait = Core::RandomManager::Next(50, 100);
  _state = State::Idle;
}

CreatureAction::TickResult RoamCreatureActionExt::Tick() {
  const LivingCreature* owner = _owner.Get();
  if (_hasOwner && (!owner || owner->IsDead())) return TickResult::Break;
  if (Path.WaitingForPath()) return TickResult::Yield;
  if (!_forceMoveTo) {
    _forceMoveTo = _controller->ForceMoveTo(_forcePos, true);
    // The brains were just asked, and this action may no longer be the active one; then it must
    // leave the path alone. The checks after FindPath and within it serve the same end.
    if (!IsActive()) return TickResult::Yield;
    if (_forceMoveTo) FindPath(false);
    if (Path.WaitingForPath()) return TickResult::Yield;
  }
  if (_state == State::Idle) {
    if (_ticksToWait-- < 1) FindPath(true);
    return TickResult::Yield;
  }
  // This asks the brains again, so a forced way may get another goal or turn into a stroll.
  if (IsStuck()) FindPath(true);
  if (!IsActive() || Path.WaitingForPath()) return TickResult::Yield;
  Vec3 wayLeft = ToV3(Path.FinalPosition()) - Creature().Position();
  // Swimmers bob up and down, and the path ends above what lies on the ground, such as a carpet or slab.
  if (Creature().InLiquid() || std::abs(wayLeft.y) < 1) wayLeft.y = 0;
  // A squared distance: it has arrived within about 0.45 blocks.
  if (Engine::SquaredLength(wayLeft) > 0.2f) return TickResult::Yield;
  if (_forceMoveTo) return TickResult::Break;
  Enter();
  return TickResult::Yield;
}

void RoamCreatureActionExt::FindPath(bool check) {
  // Without the check the caller has just asked, and _forceMoveTo and _forcePos are up to date.
  if (check) _forceMoveTo = _controller->ForceMoveTo(_forcePos, false);
  if (!IsActive()) return;
  if (_forceMoveTo)
    Path.CreateNewPathAsync(Creature(), _forcePos);
  else
    Path.CreateNewRandomNearTarget(Creature(), _owner.Get() ? *_owner.Get() : Creature());
  _state = State::Move;
}

// Walking to and fro counts as being stuck, too.
bool RoamCreatureActionExt::IsStuck() {
  // Sums the moves of 40 calls and judges them in the 41st, which opens a new window. Ways in
  // opposite directions cancel out: 4 blocks forth and 2 back leave 2, less than SHORTEST_STROLL,
  // so it is stuck.
  if (_samePositionCount == 0) _positionChangeSum = {};
  bool isStuck = false;
  if (++_samePositionCount >= STROLL_WINDOW) {
    isStuck = _positionChangeSum.magnitude() < SHORTEST_STROLL;
    _samePositionCount = 0;
  }
  const Vector3i now = Creature().VoxelPosition();
  _positionChangeSum += now - _prevPosition;
  _prevPosition = now;
  return isStuck;
}

// A route that was searched leads around hazards. Half a body to each side it also touches other cells, and so it does
// across a corner. Magma is left for better ground, but not for lava.
bool RoamCreatureActionExt::CorrectPathAtHazard() {
  if (!_hasOwner || Path.HasPath()) return false;
  const LivingCreature& creature = Creature();
  const VoxelPtr here = creature.MovementController()->GroundPtr().GetUp();
  if (!here.HasValue()) return false;
  const auto isHazard = [&](const VoxelPtr& cell) { return _controller->NeedCorrectPathAtHazard(cell); };
  const auto isMagma = [](VoxelPtr cell) {  // whether the ground below the cell is magma, however deep
    cell.GoDown();
    while (cell.HasValue() && !cell.IsCollider()) cell.GoDown();
    return cell.BlockData().ItemId() == ItemId::Magma_Block;
  };
  // A hazard it already stands in, or magma it already stands on, does not hold it back, or it
  // could never walk out.
  const bool isHere = isHazard(here), isOnMagma = isMagma(here);
  const auto isBad = [&](Vector3i step) {
    const VoxelPtr cell = here.GetToDirection(step);
    return (!isHere && isHazard(cell)) || (!isOnMagma && isMagma(cell));
  };
  const Vec3 line = ToV3(Path.FinalPosition()) - creature.Position();
  const Vec3 way = Engine::Normalize(Vec3(line.x, 0, line.z));
  const float half = creature.MovementController()->Radius();
  return std::ranges::any_of(std::array{-half, 0.0f, half}, [&](float flank) {
    const Vec3 ahead = creature.Position() + LOOKS_AHEAD * way + flank * Vec3(way.z, 0, -way.x);
    const Vector3i step = ToV3i(ahead) - here.WorldPos();
    return isBad({step.x, 0, step.z}) || isBad({step.x, 0, 0}) || isBad({0, 0, step.z});
  });
}

void RoamCreatureActionExt::Update() {
  if (Path.WaitingForPath()) return;
  if (_state == State::Idle) return Creature().PlayAnimation(AnimantionType::Idle);
  // Before a hazard it stands still and keeps its target. IsStuck then sees that it does not get
  // on, and Tick looks for another place.
  if (!CorrectPathAtHazard()) Creature().MoveOnTarget(Path.GetFollowPoint(), _forceMoveTo, false, 1);
}

}  // namespace Qel::Quarvo
