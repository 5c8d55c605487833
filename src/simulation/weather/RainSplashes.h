// Drops that splash on the ground, on roofs and on water near the player. Main thread.
#pragma once

#include <array>

#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class WeatherColliderController;

class RainSplashes {
 public:
  RainSplashes(const INetworkPlayer& player, const WeatherColliderController& roofs) : _player(player), _roofs(roofs) {}
  ~RainSplashes();
  RainSplashes(const RainSplashes&) = delete;

  void SetActive(bool on);  // only while WeatherColliderController is active, too
  void OnUpdate();

 private:
  const INetworkPlayer& _player;
  const WeatherColliderController& _roofs;
  std::array<Engine::ObjectRef, 8> _sources;
  bool _isActive = false;
};

}  // namespace Qel::Quarvo
