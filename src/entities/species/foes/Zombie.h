// Comes for players, villagers and iron golems. In a hard world it breaks wooden doors, which takes it four seconds of
// blows. Main thread.
#pragma once

#include "engine/scene/Ref.h"
#include "entities/species/foes/Foe.h"

namespace Qel::Quarvo {

class CubeCursor;

class Zombie : public Foe {
 public:
  explicit Zombie(IServiceLocator& container);
  ~Zombie() override;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnDead() override;
  void Dispose() override;
  bool NeedGoFromHazard(HazardKind kind) override { return kind != HazardKind::Water; }
  void OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) override;
  bool WillAttack(LivingCreature& who) override;
  bool OpensDoors(KitloCore::ItemId kind) const override { return kind == KitloCore::ItemId::Wooden_door; }

 protected:
  Zombie(IServiceLocator& container, const FoeKind& kind) : Foe(container, kind) {}
  void Think(int64_t tick) override;
  bool IsBusy() const override { return _breakingDoor.IsRunning(); }

 private:
  void TryBreakDoor();
  Engine::Routine BreakingDoorCoroutine(Vector3i pos, EntityRef<LivingCreature> target);
  void ShowCracks(Vector3i pos);
  void DestroyCracks();
  void StopBreaking();

  TickRoutine _breakingDoor;
  Engine::Ref<CubeCursor> _cracks[2];  // on the lower and the upper half of the door that it breaks
};

}  // namespace Qel::Quarvo
