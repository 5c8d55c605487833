// Comes for players, villagers and iron golems. In a hard world it breaks wooden doors, which takes it four seconds of
// blows. Main thread.
#pragma once

#include "engine/scene/Ref.h"
#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

class CubeCursor;

class Zombie : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;
  ~Zombie() override;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnDead() override;
  void Dispose() override;
  bool NeedGoFromHazard(HazardKind kind) override { return kind != HazardKind::Water; }
  void Attack(LivingCreature& target) override;
  void OnTick(int64_t tick) override;
  void PlanAction() override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  bool WillAttack(LivingCreature& who) override;
  bool OpensDoors() const override { return true; }

 protected:
  bool IsBreakingDoor() const { return _breakingDoor.IsRunning(); }

 private:
  void TryBreakDoor();
  Engine::Routine BreakingDoorCoroutine(Vector3i pos, EntityRef<LivingCreature> target);
  void ShowCracks(Vector3i pos);
  void DestroyCracks();
  void StopBreaking();

  TickRoutine _breakingDoor;
  Engine::Ref<CubeCursor> _cracks[2];  // on the lower and the upper half
  StuckTest _stuck;
};

}  // namespace Qel::Quarvo
