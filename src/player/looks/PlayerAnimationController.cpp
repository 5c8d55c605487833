/*
 * Turns each arm movement into an event for whoever shows the player's body and a call to his own
 * hands, which may be absent. Digging and drawing a bow last for many calls, so their last state
 * is remembered and the event is raised just when it flips.
 */
#include "player/looks/PlayerAnimationController.h"

#include <utility>

#include "input/hands/HandsController.h"
#include "kitlo/enums/PlayerTypes.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

void PlayerAnimationController::PlayPutAnimation() {
  // Raised before the screen check, so listeners hear of the block even when the arm stays still.
  _player.BlockPut.Raise();
  const IUIManager* screens = _container.UIManager();
  if (screens && !screens->PlayerCanMove()) return;
  _player.RaiseAnimationChanged(AnimantionType::Put, true);
  if (HandsController* hands = _player.HandsController()) hands->PlayPutAnimation();
}

void PlayerAnimationController::PlayAttackAnimation() {
  _player.RaiseAnimationChanged(AnimantionType::Attack, true);
  if (HandsController* hands = _player.HandsController()) hands->PlayAttackAnimation();
}

void PlayerAnimationController::PlayDigAnimation(bool isDigging) {
  // Stores the new state and compares the old one: true, true, false raises two events, not three.
  if (std::exchange(_isDigAnimationPlaying, isDigging) == isDigging) return;
  _player.RaiseAnimationChanged(AnimantionType::Dig, isDigging);
  if (HandsController* hands = _player.HandsController()) hands->PlayDigAnimation(isDigging);
}

void PlayerAnimationController::PlayBowAnimation(bool isShooting, float charge) {
  if (std::exchange(_isShootAnimationPlaying, isShooting) != isShooting)
    _player.RaiseAnimationChanged(AnimantionType::Shoot, isShooting);
  // Passed on with every call, because the charge grows while the state stays the same.
  _player.BowDrawn.Raise(isShooting, charge);
  if (HandsController* hands = _player.HandsController()) hands->PlayBowShootAnimation(isShooting, charge);
}

void PlayerAnimationController::PlayTridentAnimation(bool value) {
  // Moves the own hands only; no event is raised.
  if (HandsController* hands = _player.HandsController()) hands->PlayTridentShootAnimation(value);
}

void PlayerAnimationController::PlayCrossbowAnimation(bool isArming, bool isShooting, float charge,
                                                      const std::shared_ptr<Item>& projectile) {
  // No state is kept here, so each call raises the event. Arming is told to the hands alone.
  _player.RaiseAnimationChanged(AnimantionType::Crossbow, isShooting);
  if (HandsController* hands = _player.HandsController())
    hands->PlayCrossbowShootAnimation(isArming, isShooting, charge, projectile);
}

}  // namespace Qel::Quarvo
