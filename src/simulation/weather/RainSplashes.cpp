/*
 * Keeps a fixed set of splash effects and scatters them anew around the player at each update.
 * SetActive creates those that are still missing and switches them; OnUpdate then moves them and
 * takes their height from the roofs. The destructor destroys what was made.
 */
#include "simulation/weather/RainSplashes.h"

#include "engine/assets/Resources.h"
#include "engine/base/Random.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "helpers/values/VectorExtension.h"
#include "shell/ports/INetworkPlayer.h"
#include "simulation/weather/WeatherColliderController.h"

namespace Qel::Quarvo {

RainSplashes::~RainSplashes() {
  for (const Engine::ObjectRef& source : _sources)
    if (source) Engine::Destroy(source);
}

void RainSplashes::SetActive(bool on) {
  if (std::exchange(_isActive, on) == on) return;
  for (Engine::ObjectRef& source : _sources) {
    if (on && !source)
      if (const Engine::TemplatePtr made = Engine::Resources::Load<Engine::Template>("Particles/RainSplash"))
        source = Engine::Instantiate(*made);
    if (!source) continue;
    source->SetActive(on);
    if (on) source->Find<Engine::ParticleSystem>(true)->Play();
  }
}

void RainSplashes::OnUpdate() {
  constexpr float REACH = 9;
  if (!_isActive) return;
  Engine::Random& random = Engine::SharedRandom();
  for (const Engine::ObjectRef& source : _sources) {
    if (!source) continue;
    // A random 0.75 becomes 0.5 and then 4.5 blocks, so sources land in a square that reaches
    // REACH to either side.
    const auto aside = [&] { return (random.NextFloat() * 2 - 1) * REACH; };
    Engine::Vec3 place = _player.TrPosition() + Engine::Vec3(aside(), 0, aside());
    // The small addition lifts the splash just over the surface. Outside the area of the roofs
    // HeightAt gives 0.
    place.y = _roofs.HeightAt(RoundToV3i(place)) + 0.02f;
    source->Pose.SetPosition(place);
  }
}

}  // namespace Qel::Quarvo
