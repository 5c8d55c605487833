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

void RoamCreatureAction::StartMove() {
  _state = State::Move;
  Path.CreateNewRandomNearTarget(Creature());
}

void RoamCreatureAction::MoveTick() {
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
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), false, false, 1);
}

// --- Skeletons, endermen and tame creatures, which avoid some places

void RoamSkeletonCreatureAction::StartMove() {
  RoamCreatureAction::StartMove();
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
  if (!Path.IsValid) return Path.CreateValidTarget(Creature());
  Creature().MoveOnTarget(Path.FinalPosition(), false, false, 1);
}

// --- Strolls around an owner, and ways to places that the brains choose

void RoamCreatureActionExt::Set(CreatureBrains&, LivingCreature* owner, int followDistance) {
  _owner = owner;
  _hasOwner = owner;
  _followDistace = followDistance;
  _forceMoveTo = false;
}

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
    if (!IsActive()) return TickResult::Yield;
    if (_forceMoveTo) FindPath(false);
    if (Path.WaitingForPath()) return TickResult::Yield;
  }
  if (_state == State::Idle) {
    if (_ticksToWait-- < 1) FindPath(true);
    return TickResult::Yield;
  }
  if (IsStuck()) FindPath(true);
  if (!IsActive() || Path.WaitingForPath()) return TickResult::Yield;
  const Vector3i end = Path.FinalPosition();
  if (Engine::SquaredLength(Creature().Position() - ToV3(end)) > 0.2f) return TickResult::Yield;
  if (_forceMoveTo) return TickResult::Break;
  Enter();
  return TickResult::Yield;
}

void RoamCreatureActionExt::FindPath(bool check) {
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

// A route that was searched leads around hazards. Across a corner it also touches the cells to both sides. Magma is
// left for better ground, but not for lava.
bool RoamCreatureActionExt::CorrectPathAtHazard() {
  if (!_hasOwner || Path.HasPath()) return false;
  const LivingCreature& creature = Creature();
  const VoxelPtr here = creature.MovementController()->GroundPtr().GetUp();
  if (!here.HasValue()) return false;
  const auto isHazard = [&](const VoxelPtr& cell) { return _controller->NeedCorrectPathAtHazard(cell); };
  const auto isMagma = [](const VoxelPtr& cell) { return cell.GetDown().BlockData().ItemId() == ItemId::Magma_Block; };
  const Vec3 way = ToV3(Path.FinalPosition()) - creature.Position();
  const Vector3i ahead = ToV3i(creature.Position() + LOOKS_AHEAD * Engine::Normalize(Vec3(way.x, 0, way.z)));
  const Vector3i step = ahead - here.WorldPos();
  return std::ranges::any_of(std::array{Vector3i(step.x, 0, step.z), Vector3i(step.x, 0, 0), Vector3i(0, 0, step.z)},
                             [&](Vector3i side) {
                               const VoxelPtr cell = here.GetToDirection(side);
                               return (isHazard(cell) && !isHazard(here)) || (isMagma(cell) && !isMagma(here));
                             });
}

void RoamCreatureActionExt::Update() {
  if (Path.WaitingForPath()) return;
  if (_state == State::Idle) return Creature().PlayAnimation(AnimantionType::Idle);
  if (!CorrectPathAtHazard()) Creature().MoveOnTarget(Path.GetFollowPoint(), _forceMoveTo, false, 1);
}

}  // namespace Qel::Quarvo
