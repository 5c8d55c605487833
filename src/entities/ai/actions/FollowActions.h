// Walking after somebody: an owner, or a player who holds something it likes. Main thread.
#pragma once

#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

class PlayerMob;

class FollowOwnerCreatureAction final : public CreatureAction {
 public:
  static constexpr float DistToStartRun = 10, TimeBetweenRunActivations = 3;  // blocks, s

  // Near enough is a squared distance of `followDistance`: 5 is a bit over two blocks.
  void Set(CreatureBrains&, LivingCreature& owner, int followDistance);
  LivingCreature* Owner() const;
  void Enter() override;
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override;

 private:
  bool IsOwnerReached(const LivingCreature& owner);

  EntityRef<LivingCreature> _owner;
  int _followDistace = 5;
  bool _isBesideOwner = false;
  double _lastRunActiveTime = 0;  // s
  StuckTest _stuck;
};

class FollowItemCreatureAction final : public CreatureAction {
 public:
  // Follows the player for as long as CreatureBrains::IsItemAttracted.
  void Set(CreatureBrains&, PlayerMob& player, float maxFollowDistance);
  void Update() override;
  TickResult Tick() override;

 protected:
  void Reset() override {}

 private:
  EntityRef<PlayerMob> _player;
  float _maxFollowDistance = 0;
};

}  // namespace Qel::Quarvo
