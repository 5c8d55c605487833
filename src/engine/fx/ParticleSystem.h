// Many small pictures or models that are thrown out and live for a while. Its look and behaviour come from the
// template; what is set here holds for particles that come from then on. All systems that share a picture sheet are one
// draw, and those that nobody can see only keep their time. Main thread.
#pragma once
#include <memory>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

template <class T>
struct Between {  // drawn anew for each particle
  T From{}, To{};

  Between() = default;
  Between(T value) : From(value), To(value) {}
  Between(T from, T to) : From(from), To(to) {}
};

enum class ParticleStop { Emitting, Clear };  // those that fly live out their life, or vanish
enum class ParticleRenderMode : uint8_t { Billboard, Stretched, Horizontal, Vertical, Mesh, None };

class ParticleSystem : public Component {
 public:
  ParticleSystem();
  ~ParticleSystem() override;

  void Play(bool withChildren = true);
  void Stop(bool withChildren = true, ParticleStop how = ParticleStop::Emitting);
  bool IsAlive(bool withChildren = true) const;  // plays, or has particles left
  float Duration() const;                        // of one burst, seconds

  void SetStartColor(Between<Color> color);
  void SetStartSize(Between<float> size);          // blocks
  void SetStartSpeed(Between<float> speed);        // blocks a second
  void SetStartLifetime(Between<float> lifetime);  // seconds
  void SetStartDelay(float seconds);
  void SetLoop(bool on);
  void SetRate(float perSecond);
  void SetMaximum(int particles);              // at most 3,500
  void SetEmitterBox(const Bounds& box);       // relative to its object
  void SetCollisionPlane(const Plane& plane);  // in the world; particles land on it
  void SetRenderMode(ParticleRenderMode mode);
  void SetMesh(MeshPtr mesh);
  void SetMaterial(MaterialPtr material);

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  struct Pool;
  std::unique_ptr<Pool> _pool;
};

}  // namespace Qel::Engine
