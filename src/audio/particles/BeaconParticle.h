// The beam of a beacon: one colour of it. The lowest one hides the others with itself.
#pragma once

#include <vector>

#include "audio/particles/Particle.h"

namespace Qel::Quarvo {

// Beside the systems of a template that has several: what the code that shows it may change. Fields: main, and lists
// parted by commas: targets, secondary; each the name of a system's object.
class ParticlesSettingsGo : public Engine::Component {
 public:
  Engine::Ref<Engine::ParticleSystem> MainParticleSystem() const { return Find(_main); }  // none: the first one
  std::vector<Engine::Ref<Engine::ParticleSystem>> TargetSystems() const { return FindAll(_targets); }
  std::vector<Engine::Ref<Engine::ParticleSystem>> SecondarySystems() const { return FindAll(_secondary); }

  bool SetField(std::string_view name, std::string_view value) override;

 private:
  Engine::Ref<Engine::ParticleSystem> Find(std::string_view name) const;
  std::vector<Engine::Ref<Engine::ParticleSystem>> FindAll(const std::vector<std::string>& names) const;

  std::string _main;
  std::vector<std::string> _targets, _secondary;
};

class BeaconParticle final : public Particle {
 public:
  static constexpr float BeaconStartSizeModifier = 0.035f;  // for each block of its length

  using Particle::Particle;
  void InitExtra(const BeaconExtraParams& params, IParticleManager& manager);
  void Hide() override;

 private:
  Engine::ParticleStop StopBehavior() const override { return Engine::ParticleStop::Clear; }

  BeaconExtraParams _extraParams;
  IParticleManager* _manager = nullptr;
};

}  // namespace Qel::Quarvo
