// What a creature does when nothing else claims it: it strolls to some place near by, and rests after every third walk.
// These go on until another action replaces them, but for RoamCreatureActionExt. Main thread.
#pragma once

#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

class RoamCreatureAction : public CreatureAction {
 public:
  enum class State { Idle, Move };

  void StartIdle(int moveCountOverride = -1);  // with 5 it takes a long rest
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override;

  virtual void IdleTick();
  virtual void StartMove();
  virtual void MoveTick();
  virtual void IdleUpdate();
  virtual void MoveUpdate();
  virtual int GenerateIdleWaitTicks();
  bool UpdateStuckState();

  State _state = State::Idle;
  int _movesCount = 0;  // since the last long rest
  int64_t _ticksToWait = 0;

 private:
  StuckTest _stuck;
};

// Roams only where CreatureBrains::CheckPosition likes to be; each step is confirmed by ConfirmMove.
class RoamSkeletonCreatureAction final : public RoamCreatureAction {
 protected:
  void StartMove() override;
  void MoveUpdate() override;
};
using RoamEndermanCreatureAction = RoamSkeletonCreatureAction;

// Roams only where no hazard lies on the way.
class RoamTameableCreatureAction final : public RoamCreatureAction {
 protected:
  void StartMove() override;
  void MoveUpdate() override;
};

// Strolls around its owner or itself, and goes where its brains send it (ForceMoveTo). Ends when the owner has died,
// and where it was sent to.
class RoamCreatureActionExt final : public CreatureAction {
 public:
  void Set(CreatureBrains&, LivingCreature* owner, int followDistance);  // owner null: strolls around itself
  void Enter() override;
  void Update() override;
  TickResult Tick() override;
  bool CorrectPathAtHazard() override;  // beside its owner: before lava, magma, deep water, a drop

 protected:
  void Reset() override { _samePositionCount = 0; }

 private:
  enum class State { Idle, Move };
  void FindPath(bool check);
  bool IsStuck();

  EntityRef<LivingCreature> _owner;
  bool _hasOwner = false;
  int _followDistace = 0;
  State _state = State::Idle;
  int _ticksToWait = 0;
  bool _forceMoveTo = false;
  Vector3i _forcePos, _prevPosition, _positionChangeSum;
  int _samePositionCount = 0;
};

}  // namespace Qel::Quarvo
