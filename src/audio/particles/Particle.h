// One effect: a scene object with its systems, that serves one use after the other. Owned by the manager. Main thread.
#pragma once

#include <optional>
#include <string_view>

#include "engine/fx/ParticleSystem.h"
#include "engine/scene/SceneObject.h"
#include "shell/ports/IParticleManager.h"

namespace Qel::Quarvo {

class Particle {
 public:
  Particle(Engine::ObjectRef object, Engine::Ref<Engine::ParticleSystem> system, Quarvo::ParticleType type, int decor)
      : ParticleType(type), Decor(decor), Object(object), ParticleSystem(system) {}
  virtual ~Particle() = default;

  const Quarvo::ParticleType ParticleType;
  const int Decor;  // of a potion
  const Engine::ObjectRef Object;
  const Engine::Ref<Engine::ParticleSystem> ParticleSystem;

  // --- Of one use
  bool IsActive = false;  // from Show to Hide
  bool IsKeyed = false;   // found by its place
  bool IsAttached = false;
  Vector3i WorldPos;
  float Duration = 0;  // seconds left; 0: no countdown
  int Countdowns = 0;  // each takes a second off every second: showing a timed effect again begins another

  void SetParent(Engine::ObjectRef parent, Engine::Vec3 offset, std::string_view name = {});
  void StartParticle(Vector3i key, Engine::Vec3 actualPosition, float duration,
                     std::optional<Engine::Color> startColor);
  void StartParticle(float duration);
  void Show();
  virtual void Hide();
  void Stop() { Duration = 0; }  // one that counts down ends with the next tick
  bool OnTick(int64_t tick);     // false: its time is over

 protected:
  virtual Engine::ParticleStop StopBehavior() const { return Engine::ParticleStop::Emitting; }
};

}  // namespace Qel::Quarvo
