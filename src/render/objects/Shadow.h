// The dark spot under bodies and lying things. All of them are one draw, which ShadowUpdater makes each frame once all
// bodies stand where they are seen. Main thread.
#pragma once

#include <optional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/gfx/DrawScene.h"

namespace Qel::Engine {
class FrameLoop;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class WorldObjects;

class Shadow {
 public:
  static inline std::vector<Shadow*> ActiveItems;

  Shadow() = default;
  virtual ~Shadow() { SetActive(false); }
  Shadow(const Shadow&) = delete;

  void SetScale(float min, float max, bool child);  // blocks across, of the young and of the grown
  void ApplyScale(bool child) { _scale = child ? _min : _max; }
  void SetActive(bool on);
  void SetPosition(std::optional<Engine::Vec3> position) { _position = position; }  // none: it falls nowhere
  virtual std::optional<Engine::Vec3> Position() const { return _position; }

 private:
  friend class ShadowUpdater;
  std::optional<Engine::Vec3> _position;
  float _min = 0.5f, _max = 0.5f, _scale = 0.5f;
  bool _isActive = false;
};

class ShadowUpdater {
 public:
  ShadowUpdater(WorldObjects& objects, Engine::FrameLoop& frames);
  ~ShadowUpdater();
  ShadowUpdater(const ShadowUpdater&) = delete;

 private:
  void Draw();

  Engine::DrawRef _entry;
  std::vector<Engine::InstanceData> _instances;
  Engine::Subscription _hook;
};

}  // namespace Qel::Quarvo
