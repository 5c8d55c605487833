// Runs after a player or another creature, around corners, and strikes when he is in reach. Main thread.
#pragma once

#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

class ChaseAndAttackCreatureAction : public CreatureAction {
 public:
  enum class State { Chase, Attack };

  void Set(CreatureBrains&, LivingCreature& target, float maxChaseDistance, float attackRange);
  LivingCreature* Target() const;  // null: it has gone
  State CreatureState() const { return _state; }

  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override;

  virtual bool InChaseRange() const;
  virtual void StartChase();
  virtual void ChaseTick();
  virtual void AttackTick();
  virtual void ChaseUpdate();
  void StartAttack();
  bool InAttackRange() const;  // the target is in reach, with nothing in between
  bool IsStuck();
  bool HasTargetShifted() const;  // the target has left the place to which the path leads

  State _state = State::Chase;
  EntityRef<LivingCreature> _target;

 private:
  float _maxChaseDistance = 0, _attackRange = 0;  // blocks
  StuckTest _stuck;
};

// Chases a target that swims; for creatures that live in water.
class FishChaseAndAttackCreatureAction final : public ChaseAndAttackCreatureAction {
 public:
  void Update() override;
  TickResult Tick() override;

 protected:
  void StartChase() override;
  void ChaseTick() override;
  void ChaseUpdate() override;
};

// Chases who has hit the spider, and never gives up because of the distance.
class SpiderOnHitCreatureAction final : public ChaseAndAttackCreatureAction {
 protected:
  bool InChaseRange() const override { return true; }
};

}  // namespace Qel::Quarvo
