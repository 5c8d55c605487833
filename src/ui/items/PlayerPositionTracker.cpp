/*
 * Calls back when a player is too far from a block or a cart, measuring when either moves and not
 * on construction.
 */
#include "ui/items/PlayerPositionTracker.h"

#include "entities/Entity.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

PlayerPositionTracker::PlayerPositionTracker(IClientPlayerController& player, Vector3i blockPos,
                                             std::function<void()> onTooFar)
    : _player(player), _blockPos(blockPos), _onTooFar(std::move(onTooFar)) {
  _subscriptions.Add<&PlayerPositionTracker::OnPlayerMoved>(player.OnPlayerWorldPosChange, this);
}

PlayerPositionTracker::PlayerPositionTracker(IClientPlayerController& player, Entity& cart,
                                             std::function<void()> onTooFar)
    : PlayerPositionTracker(player, cart.WorldPos(), std::move(onTooFar)) {
  _subscriptions.Add<&PlayerPositionTracker::OnCartMoved>(cart.OnEntityWorldPosChange, this);
}

void PlayerPositionTracker::OnPlayerMoved(INetworkPlayer&, Vector3i, Vector3i to) { Check(_blockPos, to); }

void PlayerPositionTracker::OnCartMoved(Vector3i to) {
  // Kept for OnPlayerMoved, which would otherwise measure from where the cart stood before.
  _blockPos = to;
  Check(to, _player.CurrentPosWorld());
}

void PlayerPositionTracker::Check(Vector3i place, Vector3i player) {
  constexpr int REACH = 6;  // blocks
  const Vector3i d = place - player;
  // Squared lengths avoid a root. An offset of (6, 0, 0) gives 36 and is still in reach; (6, 1, 0)
  // gives 37 and is not.
  if (d.x * d.x + d.y * d.y + d.z * d.z <= REACH * REACH) return;
  const std::function<void()> onTooFar = _onTooFar;  // closing the screen ends this tracker
  onTooFar();
}

}  // namespace Qel::Quarvo
