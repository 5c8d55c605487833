// Fog: how far the player sees. Main thread.
#pragma once

#include "engine/base/Color.h"

namespace Qel::Quarvo {

class EnvironmentManager;

class FogController {
 public:
  static constexpr float UnderwaterFogDistance = 15;

  explicit FogController(const EnvironmentManager& environment) : _environment(environment) {}
  ~FogController() { DisableFog(); }

  void UpdateSize(int renderDistance);  // columns
  void UpdateFogDistance() { Apply(); }
  float GetFogStartDistance() const;
  float GetFogEndDistance() const;
  float Distance() const { return _distance; }  // where it ends in open air

  void SetFogColor(Engine::Color color);
  Engine::Color FogColor() const { return _color; }
  void EnableFog();
  void DisableFog();
  void FallAsleep();  // every frame while the player does: it gets darker

 private:
  void Apply() const;

  const EnvironmentManager& _environment;
  float _distance = 60;
  Engine::Color _color;
  bool _isOn = true;
};

}  // namespace Qel::Quarvo
