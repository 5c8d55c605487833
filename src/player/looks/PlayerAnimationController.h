// What the player's arms do, for his own hands, for listeners and for other players. Main thread.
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

  void PlayPutAnimation();  // a block was placed; nothing is seen of it under an open screen
  void PlayAttackAnimation();
  void PlayDigAnimation(bool isDigging);
  void PlayBowAnimation(bool isShooting, float charge);  // 0 to 1; in every frame of a draw
  void PlayTridentAnimation(bool value);
  void PlayCrossbowAnimation(bool isArming, bool isShooting, float charge, const std::shared_ptr<Item>& projectile);

 private:
  IServiceLocator& _container;
  IClientPlayerController& _player;
  bool _isShootAnimationPlaying = false, _isDigAnimationPlaying = false;
};

}  // namespace Qel::Quarvo
