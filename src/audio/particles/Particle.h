// One effect, such as smoke at a place: a scene object with its particle systems, which is used again and again. Owned
// by the ParticleManager. Main thread.
#pragma once

#include <optional>
#include <string_view>

#include "engine/base/Event.h"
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
  const int Decor;  // variant of a potion
  const Engine::ObjectRef Object;
  const Engine::Ref<Engine::ParticleSystem> ParticleSystem;

  // --- State of the present use
  bool IsActive = false;  // from Show to Hide
  bool IsKeyed = false;   // found by its place
  bool IsAttached = false;
  Vector3i WorldPos;
  float Duration = 0;  // seconds left; 0: no countdown
  int Countdowns = 0;  // showing a timed effect again adds one; each takes a second off per second
  ParticleHandle Handle;

  Engine::Event<Particle&> PlayFinished;  // its time is over, and it is hidden

  void SetParent(Engine::ObjectRef parent, Engine::Vec3 offset, std::string_view name = {});
  void StartParticle(Vector3i key, Engine::Vec3 actualPosition, float duration,
                     std::optional<Engine::Color> startColor);
  void StartParticle(float duration);
  void Show();
  virtual void Hide();
  void Stop() { Duration = 0; }  // ends a timed effect with the next tick
  void OnTick(int64_t tick);

 protected:
  virtual Engine::ParticleStop StopBehavior() const { return Engine::ParticleStop::Emitting; }
};

}  // namespace Qel::Quarvo
