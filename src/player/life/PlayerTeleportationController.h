// Puts the player somewhere else at once. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

class PlayerTeleportationController {
 public:
  PlayerTeleportationController(IServiceLocator& container, ClientPlayerController& player)
      : _container(container), _player(player) {}

  bool CanTeleport() const { return _canTeleport; }  // false while the world is rebuilt around the player
  void SetCanTeleport(bool value) { _canTeleport = value; }

  // Returns false and moves nobody when there is no room. `dontRebuild`: the land around the new place loads by itself.
  bool TryTeleportTo(Engine::Vec3 position, bool dontRebuild, bool tryToFindValidPos);
  bool TryTeleportTo(Vector3i position, bool dontRebuild, bool tryToFindValidPos);
  bool IsValidForTeleport(Engine::Vec3& position, bool tryFindValidPos) const;
  void TeleportTo(Engine::Vec3 position, bool dontRebuild);  // even into solid blocks
  void TeleportTo(Vector3i position, bool dontRebuild);
  bool IsNear(Vector3i position) const;

 private:
  IServiceLocator& _container;
  ClientPlayerController& _player;
  bool _canTeleport = true;
};

}  // namespace Qel::Quarvo
