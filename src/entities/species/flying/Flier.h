// What creatures of the air have in common: they steer up and down, and who dies up there falls first. Main thread.
#pragma once

#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

class Flier : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  bool CanSoar() const override { return true; }
  void EnableFly(bool enable) override;
  void SetMoveOnTargetInput(Engine::Vec3 target) override;
  void OnDead() override;
  Engine::Routine DeathCoroutine() override;

 protected:
  bool Flying() const;
  virtual float Climb(float height) const;  // how hard, for a target so many blocks above it; below 0: it sinks
  bool IsOnGround() const;                  // blocks carry it, or it lies in them

 private:
  void PlayDeath();
};

// Birds are strong enough for short flights, if they rest between them. They flee from whoever comes near.
class Bird final : public Flier {
 public:
  static constexpr int MIN_ENERGY = 0, MAX_ENERGY = 500, ENERGY_ACCUMULATION_SPEED = 3, ENERGY_CONSUMPTION_SPEED = 5,
                       ENERGY_BOOST = 100;

  using Flier::Flier;

  bool IsEnergyEnoughForFly() const { return _energy > MIN_ENERGY; }
  bool IsFullOfEnergy() const { return _energy >= MAX_ENERGY; }
  bool CanFlying() const override { return IsEnergyEnoughForFly() && (Flying() || IsFullOfEnergy()); }
  void SetMaxEnergy() override { _energy = MAX_ENERGY; }

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnTick(int64_t tick) override;
  void PlanAction() override;
  void EnableFly(bool enable) override;
  void PlayAnimationCore(KitloCore::AnimantionType type) override;
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;

 private:
  void FleeFrom(const Entity& who);

  int _energy = 0;  // may go beyond MIN_ENERGY and MAX_ENERGY
};

class Eagle final : public Flier {
 public:
  using Flier::Flier;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void PlanAction() override;
  void PlayAnimationCore(KitloCore::AnimantionType type) override;
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
};

// Shoots balls of fire at players from where it hovers.
class Ghast final : public Flier {
 public:
  using Flier::Flier;

  bool CanFlyInWater() const override { return true; }
  bool IsFireresistant() const override { return true; }
  bool WithChase() override { return false; }
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void PlanAction() override;
  bool WillAttack(LivingCreature& who) override;
  bool WillHitBack(IPlayerController* player) override;
  void Attack(LivingCreature& target) override;
  Engine::Routine DeathCoroutine() override;

 protected:
  float Climb(float height) const override { return height > 0 ? 1.0f : height < 0 ? -1.0f : 0.0f; }

 private:
  void ShootFireBall(const LivingCreature& target);
};

}  // namespace Qel::Quarvo
