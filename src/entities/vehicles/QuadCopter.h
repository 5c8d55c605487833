// A small flying thing that its player steers from afar. It keeps within a radius of him, climbs by itself when told
// to, and is destroyed by liquids and hits. Main thread.
#pragma once

#include <span>
#include <vector>

#include "entities/DamageableEntity.h"
#include "world/SurroundingBlock.h"

namespace Qel::Quarvo {

class QuadCopter final : public DamageableEntity {
 public:
  explicit QuadCopter(IServiceLocator& container) : DamageableEntity(container, EntityId::QuadCopter) {}

  bool AutoPilotEnabled = false;                                    // climbs as high as it may
  Engine::Vec3 LookEulerAngle() const { return _look; }             // degrees: yaw and pitch of its camera
  void Look(Engine::Vec3 angle);                                    // the body follows the yaw
  void Move(Engine::Vec2 input) { Input = {input.x, input.y, 0}; }  // of this frame
  // What may stand in the way of its camera. Good until the next call.
  std::span<const SurroundingBlock> GetDigBlocks(const Engine::Ray& ray, float dist);

  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around({0, -0.15f, 0}, {0.9f, 0.5f, 1.9f}); }
  float MaxHealth() const override { return 6; }
  bool IsAlwaysVisible() const override { return true; }  // and so it flies on while nobody looks

  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void InitView() override;
  void OnUpdate() override;
  void OnPutToPool() override;
  using DamageableEntity::GetEntityData;
  void GetEntityData(EntityData& record) const override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void GroundedChanged() override { EnableFly(true); }
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                     Entity* who) override;

 protected:
  void CheckHazards() override { CheckHazardsOfThings(); }

 private:
  void OnDead();

  Engine::Vec3 _look{0};
  std::vector<SurroundingBlock> _digBlocks;
  int64_t _lastDamageTick = 0;
};

}  // namespace Qel::Quarvo
