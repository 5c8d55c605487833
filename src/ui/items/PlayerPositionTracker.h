// Tells a screen when the player is more than 6 blocks away from the block that it shows, or from the cart in which
// that rides. It looks when one of them enters another block. Main thread.
#pragma once

#include <functional>

#include "core/signals/Subscriptions.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Entity;
class IClientPlayerController;
class INetworkPlayer;

class PlayerPositionTracker {
 public:
  PlayerPositionTracker(IClientPlayerController& player, Vector3i blockPos, std::function<void()> onTooFar);
  PlayerPositionTracker(IClientPlayerController& player, Entity& cart, std::function<void()> onTooFar);

 private:
  void OnPlayerMoved(INetworkPlayer& player, Vector3i from, Vector3i to);
  void OnCartMoved(Vector3i to);
  void Check(Vector3i place, Vector3i player);

  IClientPlayerController& _player;
  Vector3i _blockPos;  // or that of the cart
  std::function<void()> _onTooFar;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
