// Lit TNT: falls, blinks, is pushed about by other blasts, and explodes when its fuse has burnt down. Main thread.
#pragma once

#include <string>

#include "engine/base/Color.h"
#include "entities/Entity.h"

namespace Qel::Quarvo {

class PrimedTNT : public Entity {
 public:
  static constexpr float EXPLOSION_POWER = 4;
  static constexpr int DEFAULT_FUSE_TIME = 0, BlinkPeriodTicks = 20;

  explicit PrimedTNT(IServiceLocator& container);

  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around({0, 0, 0}, {1, 1, 1}); }
  bool IsAlwaysVisible() const override { return true; }

  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnTick(int64_t tick) override;
  void GetEntityData(EntityData& record) const override;
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                     Entity* who) override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void GroundedChanged() override { StepOnPlates(); }
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void SetLight(uint8_t) override {}  // it glows

 protected:
  void Blink();

 private:
  void Fuse();
  void UpdateColor(Engine::Color color);
  void Explode();

  uint8_t _ticksCounter = 0;  // since it was lit
  std::string _ownerId;       // the player who lit it, or nobody
};

// Lit TNT that another device drives: it blinks, and explodes when it is told to.
class PrimedTNTDummy final : public PrimedTNT {
 public:
  using PrimedTNT::PrimedTNT;

  void PlayExplosion();  // heard and seen; what it does comes as changes of blocks
  void OnUpdate() override;
  void OnTick(int64_t) override { Blink(); }
  bool ProduceImpact(float, Engine::Vec3, const std::shared_ptr<Item>&, DamageType, Entity*) override { return false; }
};

}  // namespace Qel::Quarvo
