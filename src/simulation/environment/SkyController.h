// The dome of the sky, which fog fades into, and the stars on it. Main thread.
#pragma once

#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/gfx/DrawScene.h"

namespace Qel::Quarvo {

class SkyController {
 public:
  static constexpr Engine::Color DayColor = Engine::Rgba8{127, 172, 255, 255}, RainyColor{0.7f, 0.7f, 0.7f, 0.7f};

  SkyController();
  ~SkyController();
  SkyController(const SkyController&) = delete;

  void Processed(float starAngleRad, float sunAngleRad);
  void Follow(Engine::Vec3 playerPos);
  void SetBrightness(float value);  // 1 by day
  void SetRainy(float value);       // 0..1
  void SetSurroundings(bool isInWater, bool isInLava, bool isInNether);
  Engine::Color SkyColor() const { return _color; }  // of the upper world

 private:
  void UpdateColor();

  Engine::MaterialPtr _starsMaterial;
  Engine::DrawRef _dome, _stars;
  Engine::Color _color;
  float _brightness = 0, _rainy = 0, _starAngle = 0, _sunAngle = 0;
  bool _isInWater = false, _hasSky = true;
};

}  // namespace Qel::Quarvo
