// A stretch of a beacon's beam, which has one colour. Hiding the lowest stretch hides the others, too.
#pragma once

#include <vector>

#include "audio/particles/Particle.h"

namespace Qel::Quarvo {

// Names the systems of a particle template that code may change. Fields: main, a name; targets and secondary, lists of
// names with commas between. Each name is that of a system's object.
class ParticlesSettingsGo : public Engine::Component {
 public:
  Engine::Ref<Engine::ParticleSystem> MainParticleSystem() const { return Find(_main); }  // null: use the first system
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
  static constexpr float BeaconStartSizeModifier = 0.035f;  // size for each block of the beam's length

  using Particle::Particle;
  void InitExtra(const BeaconExtraParams& params, IParticleManager& manager);
  void Hide() override;

 private:
  Engine::ParticleStop StopBehavior() const override { return Engine::ParticleStop::Clear; }

  BeaconExtraParams _extraParams;
  IParticleManager* _manager = nullptr;
};

}  // namespace Qel::Quarvo
