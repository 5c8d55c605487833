// Fish live in water, and never leave it by themselves. Aggressive ones bite whoever swims there. Main thread.
#pragma once

#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

// Describes a swimmer to the shared creature code in terms of flight: it may soar, may fly in
// water, and names flowing water as its native block. The aggressive kind inherits all of this and
// overrides just the three attack hooks, so a change to movement made here reaches both kinds.
class Fish : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  static bool CanSpawn(const Chunk& chunk, Vector3i localPos);  // only in water

  bool CanSoar() const override { return true; }
  bool CanFlyInWater() const override { return true; }
  bool Swims() const override { return true; }
  KitloCore::ItemId NativeBlock() const override { return KitloCore::ItemId::Flowing_Water; }
  // Cactus, fire and lava are hazards to get away from. Every other kind answers false, so a new
  // HazardKind is ignored until it is added here.
  bool NeedGoFromHazard(HazardKind kind) override {
    return kind == HazardKind::Cactus || kind == HazardKind::Fire || kind == HazardKind::Lava;
  }

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnTick(int64_t tick) override;
  void PlanAction() override;
  void EnableFly(bool enable) override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void SetMoveOnTargetInput(Engine::Vec3 target) override;
  void StartPanic(Engine::Vec3 direction) override;
  void PlayAnimationCore(KitloCore::AnimantionType type) override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;

 private:
  Vector3i _prev;  // where its head was
  bool _wasInWater = false;
};

class AggressiveFish final : public Fish {
 public:
  using Fish::Fish;

  bool WillAttack(LivingCreature& who) override;
  bool WillHitBack(IPlayerController* player) override;
  void Attack(LivingCreature& target) override;
};

}  // namespace Qel::Quarvo
