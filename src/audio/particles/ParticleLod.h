// Draws an effect in simpler ways the farther the camera is away, and not at all beyond the last distance. Fields:
// lod0, lod1 and lod2, squared distances in blocks up to 255; mode0, mode1 and mode2.
#pragma once

#include <cstdint>

#include "engine/fx/ParticleSystem.h"

namespace Qel::Quarvo {

class ParticleLod : public Engine::Component {
 public:
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  uint8_t _lodMaxDistanceSqr[3] = {64, 144, 255};
  Engine::ParticleRenderMode _lodRenderMode[3] = {};
  Engine::Ref<Engine::ParticleSystem> _system;
  uint8_t _currentLod = 0;
};

}  // namespace Qel::Quarvo
