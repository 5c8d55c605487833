// A firework rocket on its way: faster and faster in a thin spiral, until it bursts in its colour and hurts whoever is
// near. It breaks no blocks. Main thread.
#pragma once

#include <optional>

#include "entities/Entity.h"
#include "entities/projectiles/Rockets.h"

namespace Qel::Quarvo {

class Rocket final : public Entity {
 public:
  explicit Rocket(IServiceLocator& container);

  Engine::Event<> ExplosionFinished;  // it has burst
  RocketType Type() const { return _type; }

  Engine::Bounds BoundBox() const override;
  bool IsAlwaysVisible() const override { return true; }

  void PlayExplosion();  // heard and seen; it hurts nobody
  void InitRocket(uint8_t itemDecorId, Engine::Vec3 direction);
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
  void OnUpdate() override;
  void OnTick(int64_t tick) override;
  void OnPutToPool() override;
  void GetEntityData(EntityData& record) const override;
  void Moved(Engine::Vec3, bool) override {}
  void GroundedChanged() override {}
  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}

 private:
  void SetLifeTime();
  void Explode();
  void HurtAround();

  bool _isExploded = false;
  RocketType _type = RocketType::LightWeight;
  uint8_t _itemDecorId = 0;
  std::optional<KitloCore::ColorId> _color;  // colour of the fireworks; none: no explosion
  Engine::Vec3 _dir{0};
  int _curLifeTime = 0;     // ticks that are left
  float _speed = 0;         // blocks a second
  float _lifeTimeSecs = 0;  // flown so far
  float _wobblePhase = 0;
};

}  // namespace Qel::Quarvo
