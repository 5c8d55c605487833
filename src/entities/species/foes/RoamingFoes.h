// Foes that only roam and chase, each with one thing of its own. Main thread.
#pragma once

#include "entities/species/foes/AngryFoe.h"

namespace Qel::Quarvo {

// Comes for players by night.
class Ghost final : public Foe {
 public:
  explicit Ghost(IServiceLocator& container);

  bool WillAttack(LivingCreature& who) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
};

// Throws pumpkins, at villagers too.
class PumpkinJack final : public Foe {
 public:
  explicit PumpkinJack(IServiceLocator& container);

  bool WillAttack(LivingCreature& who) override;
  void AttackBegin(LivingCreature& target) override;
  void Attack(LivingCreature& target) override;
  void InitView() override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;

 private:
  void HoldPumpkin(bool holds);

  bool _holdsPumpkin = false;
};

// Hunts players who look it in the face or hit it, and every enderman.
class CursedFrank final : public ShyFoe {
 public:
  explicit CursedFrank(IServiceLocator& container);

  Engine::Bounds BoundBoxHead() const override;
  bool WillAttack(LivingCreature& who) override;
  bool WillHitBack(IPlayerController* player) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
};

}  // namespace Qel::Quarvo
