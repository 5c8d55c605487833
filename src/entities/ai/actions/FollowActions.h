// Walking after somebody: an owner, or a player who holds something it likes. Main thread.
#pragma once

#include <optional>

#include "engine/base/Vec.h"
#include "entities/EntityRef.h"
#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

class PlayerMob;

// Heads straight for somebody, but stops before lava and fire and looks for a route around them.
class FollowCreatureAction : public CreatureAction {
 protected:
  FollowCreatureAction() { Path.AvoidsFlames = true; }

  void Reset() override;
  std::optional<Engine::Vec3> NextStep(LivingCreature& leader);  // the place to walk to; none: it stands and waits
  void FindRoute(LivingCreature& leader);
  void LeaveRouteAtItsEnd(LivingCreature& leader);
  bool IsStuck();  // for too long in one block

  bool _isBeforeFlames = false;

 private:
  bool MustWaitAtCliff(LivingCreature& leader, Engine::Vec3 way);

  bool _isBeforeCliff = false;
  float _ground = 0;  // height at which it stood last
  StuckTest _stuck;
};

class FollowOwnerCreatureAction final : public FollowCreatureAction {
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
  void LookForStairs(LivingCreature& owner);

  EntityRef<LivingCreature> _owner;
  int _followDistace = 5;
  bool _isBesideOwner = false;
  Vector3i _lookedFor = Vector3i::Undefined;
  double _lastRunActiveTime = 0;  // s
};

class FollowItemCreatureAction final : public FollowCreatureAction {
 public:
  // Follows the player for as long as CreatureBrains::IsItemAttracted.
  void Set(CreatureBrains&, PlayerMob& player, float maxFollowDistance);
  void Update() override;
  TickResult Tick() override;

 private:
  EntityRef<PlayerMob> _player;
  float _maxFollowDistance = 0;
};

}  // namespace Qel::Quarvo
