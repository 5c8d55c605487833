// Rain and snow around the player: one cloud of drops or flakes that goes with him, high above and a little ahead. Main
// thread.
#pragma once

#include "engine/fx/ParticleSystem.h"
#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

class IClientPlayerController;

struct PrecipitationData {
  const char* Name;       // also the name of its particle template
  float BseEmissionRate;  // particles in 40 ms
  float Lifetime;         // seconds
  float StartSpeed;       // blocks a second
  Engine::Between<float> Size;
  Engine::Color Color = Engine::WHITE;
};

class Precipitation {
 public:
  static const PrecipitationData Rain, Snow;

  Precipitation(IClientPlayerController& player, const PrecipitationData& data) : _player(player), _data(data) {}
  ~Precipitation();
  Precipitation(const Precipitation&) = delete;

  bool IsActive() const { return _isActive; }
  void SetActive(bool on);
  void UpdatePosition();

 private:
  void Make();

  IClientPlayerController& _player;
  const PrecipitationData& _data;
  Engine::ObjectRef _object;
  bool _isActive = false;
};

}  // namespace Qel::Quarvo
