// Many small pictures or models that are thrown out and live for a while. Its look and behaviour come from the
// template; what is set here holds for particles that come from then on. All systems that share a picture sheet are one
// draw, and those that nobody can see only keep their time. Main thread.
//
// Fields of a template, as they stand in content/particles. "a..b" is drawn anew for each particle; a list after `grow`
// or `color` is gone through during its life.
//   picture flame_0 flame_1   on the sheet, played once during a life; "pick": each particle has one of them
//   render billboard|stretched|horizontal|vertical|mesh|none   blend cut|clear|add
//   glow 1                    how much it shines by itself; the rest is the light of its place
//   duration 1, loop, delay 0.2, rate 20 (a second), burst 12..16 (at the beginning), most 100 (at the same time)
//   shape point|box X Y Z|ball R|ring R|cone DEGREES R         heading 0 1 0: where box, point and cone throw
//                             them, and what a ring adds to its way outwards; middle 0 0 0
//   life 0.5..1, speed 1..2, size 0.1..0.2, width 0.5 (of its height), start #ff0000..#ffff00
//   grow 0.2 1 1 0, color #ffffff #808080
//   gravity 9, drag 2, spin -90..90 (degrees a second), turn 0..360, orbit 180 (around its object), sway 0.1 2 (blocks,
//   times a second), twinkle 8 (times a second), stretch 0.1 (blocks for each block a second)
//   space local               they move with their object
//   blocks Ground             the layer of the ParticleBlockers that end them
//   far 64                    blocks from the eyes, beyond which nobody misses them
#pragma once
#include <memory>

#include "engine/base/Color.h"
#include "engine/base/Delegate.h"
#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

template <class T>
struct Between {  // a range from which each particle takes a random value
  T From{}, To{};

  Between() = default;
  Between(T value) : From(value), To(value) {}
  Between(T from, T to) : From(from), To(to) {}
};

enum class ParticleStop { Emitting, Clear };  // flying particles live out their life, or vanish
enum class ParticleRenderMode : uint8_t { Billboard, Stretched, Horizontal, Vertical, Mesh, None };

ParticleRenderMode ReadRenderMode(std::string_view name);  // as templates write it; std::runtime_error for others

class ParticleSystem : public Component {
 public:
  ParticleSystem();
  ~ParticleSystem() override;

  void Play(bool withChildren = true);
  void Skip(float seconds);  // after Play: looks as if it had played for that long already
  void Stop(bool withChildren = true, ParticleStop how = ParticleStop::Emitting);
  bool IsAlive(bool withChildren = true) const;  // plays, or has particles left
  float Duration() const;                        // of one burst, seconds
  int Count() const;                             // flying particles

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
  void SetMaterial(MaterialPtr material);  // of meshes
  void SetPicture(TexturePtr picture);     // instead of those on the sheet
  void SetShown(bool on);                  // off: particles go on without being drawn

  // How much light of lamps and of the sky falls on a place, 0 to 1. Asked now and then for each system; without it all
  // is as by day.
  static void SetLight(Delegate<Vec3, Vec2&> lightAt);

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  friend class ParticleStage;
  struct Pool;
  std::unique_ptr<Pool> _pool;
};

}  // namespace Qel::Engine
