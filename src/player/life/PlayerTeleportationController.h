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

  bool CanTeleport() const { return _canTeleport; }  // false while the world is made anew around him
  void SetCanTeleport(bool value) { _canTeleport = value; }

  // False, and nothing happens, where he finds no room. `dontRebuild`: the land there comes by itself.
  bool TryTeleportTo(Engine::Vec3 position, bool dontRebuild, bool tryToFindValidPos);
  bool TryTeleportTo(Vector3i position, bool dontRebuild, bool tryToFindValidPos);
  bool IsValidForTeleport(Engine::Vec3& position, bool tryFindValidPos) const;
  void TeleportTo(Engine::Vec3 position, bool dontRebuild);  // whatever is there
  void TeleportTo(Vector3i position, bool dontRebuild);
  bool IsNear(Vector3i position) const;

 private:
  IServiceLocator& _container;
  ClientPlayerController& _player;
  bool _canTeleport = true;
};

}  // namespace Qel::Quarvo
