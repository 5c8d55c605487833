// Sun and moon on their circle around the player: up in the East, highest in the middle of the day, down in the West.
// Main thread.
#pragma once

#include <cstdint>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/gfx/DrawScene.h"

namespace Qel::Quarvo {

class CelestialBodyController {
 public:
  static constexpr float AngularSpeed = 0.0002617994f, DistanceToBody = 150;  // radians a tick; blocks

  // `name`: of its shader and of its picture. `periodOffset`: radians ahead of the time.
  CelestialBodyController(const char* name, float size, float periodOffset);
  ~CelestialBodyController();
  CelestialBodyController(const CelestialBodyController&) = delete;

  void Processed(int64_t current) { _angleRad = _periodOffset + float(current) * AngularSpeed; }  // ticks of the day
  float AngleRad() const { return _angleRad; }
  Engine::Vec3 Direction() const;  // from the player
  void Follow(Engine::Vec3 playerPos);
  void SetVisible(bool value) { Engine::DrawScene::SetVisible(_entry, value && !_isHidden); }
  void Hide() { _isHidden = true, SetVisible(false); }  // for good

 protected:
  void SetColor(Engine::Color color);

 private:
  Engine::MaterialPtr _material;
  Engine::DrawRef _entry;
  float _periodOffset, _angleRad;
  bool _isHidden = false;
};

class SunController : public CelestialBodyController {
 public:
  SunController() : CelestialBodyController("Sun", 60, 0) {}

  void OnDawnInProgress(float progress);
  void OnDuskInProgress(float progress);
  void OnDayHasStarted();
  void OnNightHasStarted();
};

class MoonController : public CelestialBodyController {
 public:
  MoonController();
};

}  // namespace Qel::Quarvo
