// Plays movements of the player's arms: on his own hands, on his body, and for other players over the network. Main
// thread.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class Item;

class PlayerAnimationController {
 public:
  PlayerAnimationController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  void PlayPutAnimation();  // after placing a block; does nothing under an open screen
  void PlayAttackAnimation();
  void PlayDigAnimation(bool isDigging);
  void PlayBowAnimation(bool isShooting, float charge);  // in every frame of a draw; `charge`: 0 to 1
  void PlayTridentAnimation(bool value);
  void PlayCrossbowAnimation(bool isArming, bool isShooting, float charge, const std::shared_ptr<Item>& projectile);

 private:
  IServiceLocator& _container;
  IClientPlayerController& _player;
  bool _isShootAnimationPlaying = false, _isDigAnimationPlaying = false;
};

}  // namespace Qel::Quarvo
