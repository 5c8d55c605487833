/*
 * Turns the render distance and what the eyes are in into the start and end of the fog, and passes
 * these with colour and switch to the engine whenever one is set.
 */
#include "simulation/environment/FogController.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/gfx/Fog.h"
#include "simulation/environment/EnvironmentManager.h"

namespace Qel::Quarvo {

void FogController::UpdateSize(int renderDistance) {
  // Whole-number division: 12 columns give 16 * (6 - 1) = 80 blocks; fewer than 7 count as 7 and
  // give 32.
  _distance = float(16 * (std::max(renderDistance, 7) / 2 - 1));
  Apply();
}

float FogController::GetFogStartDistance() const {
  return _environment.IsInWater() || _environment.IsInLava() ? 0 : _distance / 2;
}

float FogController::GetFogEndDistance() const {
  if (_environment.IsInLava()) return 2;
  return _environment.IsInWater() ? _environment.UnderwaterVisionDistance() + UnderwaterFogDistance : _distance;
}

void FogController::SetFogColor(Engine::Color color) {
  _color = color;
  Apply();
}

void FogController::EnableFog() {
  _isOn = true;
  Apply();
}

void FogController::DisableFog() {
  _isOn = false;
  Apply();
}

void FogController::FallAsleep() {
  // With alpha 1 as the largest part, white turns black in three seconds.
  const float step = std::max({_color.R, _color.G, _color.B, _color.A}) / 3 * Engine::Time::Delta();
  SetFogColor(
      {std::max(_color.R - step, 0.0f), std::max(_color.G - step, 0.0f), std::max(_color.B - step, 0.0f), _color.A});
}

void FogController::Apply() const { Engine::Fog::Set(_isOn, _color, GetFogStartDistance(), GetFogEndDistance()); }

}  // namespace Qel::Quarvo
