/*
 * Builds one falling cloud for a kind of weather and keeps it over the player. The first
 * SetActive(true) loads the template and sets it up from the data record; later calls switch the
 * same object on and off, and the destructor destroys it. Nothing here follows the player by
 * itself, so the owner has to call UpdatePosition again and again.
 */
#include "simulation/weather/Precipitation.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

const PrecipitationData Precipitation::Rain{.Name = "Rain",
                                            .BseEmissionRate = 20,
                                            .Lifetime = 6.5f,
                                            .StartSpeed = 20,
                                            .Size = {1, 1.2f},
                                            .Color = Engine::Rgba8{23, 41, 94, 93}};
const PrecipitationData Precipitation::Snow{
    .Name = "Snow", .BseEmissionRate = 7, .Lifetime = 18, .StartSpeed = 7, .Size = {0.1f, 0.5f}};

Precipitation::~Precipitation() {
  if (_object) Engine::Destroy(_object);
}

void Precipitation::Make() {
  constexpr float WIDTH = 78;
  constexpr int MOST = 3500;
  const Engine::TemplatePtr source = Engine::Resources::Load<Engine::Template>(std::string("Particles/") + _data.Name);
  // _object then stays empty and the other methods pass over it; the next change to on tries to
  // load again.
  if (!source) return;
  _object = Engine::Instantiate(*source);
  const Engine::Ref<Engine::ParticleSystem> drops = _object->Find<Engine::ParticleSystem>(true);
  drops->Object().Name = _data.Name;
  drops->SetEmitterBox(Engine::Bounds::Around(Vec3(0), Vec3(WIDTH, 0, WIDTH)));
  // 25 times 40 ms is a second. Rain makes 500 drops a second for 6.5 s, 3250 alive at once; snow
  // makes 175 flakes for 18 s, 3150. Both stay below MOST.
  drops->SetRate(_data.BseEmissionRate * 25);
  drops->SetMaximum(MOST);
  drops->SetStartSpeed(_data.StartSpeed);
  drops->SetStartLifetime(_data.Lifetime);
  drops->SetStartSize(_data.Size);
  drops->SetStartColor(_data.Color);
}

void Precipitation::SetActive(bool on) {
  constexpr float FIRST_SEEN = 20;  // blocks above the player: the whole way down takes up to 18 s
  if (std::exchange(_isActive, on) == on) return;
  if (on && !_object) Make();
  if (!_object) return;
  _object->SetActive(on);
  if (!on) return;
  UpdatePosition();
  const Engine::Ref<Engine::ParticleSystem> drops = _object->Find<Engine::ParticleSystem>(true);
  drops->Play();
  // Reads the position that was set just above. With the player at y 64 and the cloud at 130, 46
  // blocks are skipped: 2.3 s of rain or about 6.6 s of snow. From y 110 up nothing is skipped.
  const float fallen = _object->Pose.Position().y - _player.TrPosition().y - FIRST_SEEN;
  drops->Skip(std::max(fallen, 0.0f) / _data.StartSpeed);
}

void Precipitation::UpdatePosition() {
  constexpr float HEIGHT = 130, AHEAD = 16;
  if (!_object) return;
  Vec3 forward = _player.TrForward();
  forward.y = 0;
  Vec3 place = _player.TrPosition() + Engine::Normalize(forward) * AHEAD;
  place.y = HEIGHT;
  _object->Pose.SetPosition(RoundToV3(place));
}

}  // namespace Qel::Quarvo
