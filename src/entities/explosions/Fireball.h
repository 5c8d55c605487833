// What a ghast spits: flies straight on until it hits something, and can be struck back. Main thread.
#pragma once

#include "entities/Entity.h"
#include "entities/EntityRef.h"

namespace Qel::Quarvo {

class Fireball final : public Entity {
 public:
  static constexpr float Speed = 10, LIFE_TIME = 10;  // blocks a second; s
  static constexpr int ResolveOwnerTimeout = 100;     // ticks
  static constexpr int AttackDamage = 6;
  static constexpr Engine::Bounds BOUND_BOX{Engine::Vec3(-0.25f), Engine::Vec3(0.25f)};

  explicit Fireball(IServiceLocator& container);

  Engine::Bounds BoundBox() const override { return BOUND_BOX; }
  bool IsAlwaysVisible() const override { return true; }  // so it flies on while nobody looks

  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnTick(int64_t tick) override;
  void OnPutToPool() override;
  void GetEntityData(EntityData& record) const override;
  // A hit sends the fireball away in the direction of the blow.
  bool ProduceImpact(float value, Engine::Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                     Entity* who) override;
  void Moved(Engine::Vec3 position, bool isNewVoxelPosition) override;
  void GroundedChanged() override {}
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}

 private:
  bool Hit();  // true: an entity is in its way
  void Explode();

  Engine::Vec3 _dir{0};
  KitloCore::Guid _ownerGuid;  // the ghast that shot it
  EntityRef<LivingCreature> _owner;
  bool _isOwnerFound = false;
  int64_t _stopOwnerResolveTime = 0;  // tick
  float _timeLeft = 0;                // s
};

}  // namespace Qel::Quarvo
