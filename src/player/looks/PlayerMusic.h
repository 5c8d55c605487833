// Music of the biome that the player is in. Main thread.
#pragma once

#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class PlayerBiomeMusicController {
 public:
  PlayerBiomeMusicController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  void CheckBiomeMusic();  // every frame; asks at most every 30 seconds

 private:
  IServiceLocator& _container;
  IClientPlayerController& _player;
  double _nextCheck = 0;  // s
  Vector3i _chunkPos;     // for which it was chosen last
};

}  // namespace Qel::Quarvo
