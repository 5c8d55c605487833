#include "audio/particles/BeaconParticle.h"

#include <algorithm>
#include <utility>

namespace Qel::Quarvo {

bool ParticlesSettingsGo::SetField(std::string_view name, std::string_view value) {
  if (name == "main") return _main = value, true;
  if (name != "targets" && name != "secondary") return Component::SetField(name, value);
  auto& list = name == "targets" ? _targets : _secondary;
  for (size_t at = 0; at < value.size();) {
    const size_t end = std::min(value.find(',', at), value.size());
    list.emplace_back(value.substr(at, end - at));
    at = end + 1;
  }
  return true;
}

Engine::Ref<Engine::ParticleSystem> ParticlesSettingsGo::Find(std::string_view name) const {
  const auto all = Object().FindAll<Engine::ParticleSystem>(true);
  const auto found = std::ranges::find_if(all, [&](const auto& system) { return system->Object().Name == name; });
  return found != all.end() ? *found : all.empty() ? Engine::Ref<Engine::ParticleSystem>() : all.front();
}

std::vector<Engine::Ref<Engine::ParticleSystem>> ParticlesSettingsGo::FindAll(
    const std::vector<std::string>& names) const {
  std::vector<Engine::Ref<Engine::ParticleSystem>> all;
  for (const std::string& name : names) all.push_back(Find(name));
  return all;
}

void BeaconParticle::InitExtra(const BeaconExtraParams& params, IParticleManager& manager) {
  _manager = &manager;
  _extraParams = params;
  if (params.BeamDatas.empty()) return;
  const BeamData& beam = params.BeamDatas.front();
  const Engine::Ref<ParticlesSettingsGo> settings = Object->Find<ParticlesSettingsGo>(true);
  if (!settings) return;
  constexpr float RISE = 6;  // blocks a second that motes of the template rise: they end where the beam does
  for (const auto& system : settings->TargetSystems()) {
    system->SetStartColor(Engine::Color(beam.Color));
    system->SetStartSize(float(beam.Length) * BeaconStartSizeModifier);
    system->SetStartLifetime({float(beam.Length) / RISE * 0.3f, float(beam.Length) / RISE});
  }
  for (const auto& system : settings->SecondarySystems()) system->SetLoop(beam.IsMain);
}

void BeaconParticle::Hide() {
  Particle::Hide();
  const BeaconExtraParams beams = std::exchange(_extraParams, {});
  for (size_t i = 1; i < beams.BeamDatas.size(); ++i) _manager->HideBeaconBeam(beams.BeamDatas[i].StartPos);
}

}  // namespace Qel::Quarvo
