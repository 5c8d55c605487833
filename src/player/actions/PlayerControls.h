// What keys, buttons and fingers do while they control the player himself, not a camera or a quadcopter. Has no state:
// it hands calls on to his body or to him. Main thread.
#pragma once

#include "shell/ports/IControllable.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class PlayerControls final : public IControllable {
 public:
  PlayerControls(IServiceLocator& container, IClientPlayerController& owner) : _container(container), _owner(owner) {}

  void Look(Engine::Vec2 deltaPixels) override;
  void Turn(Engine::Vec2 degrees) override;
  void Move(Engine::Vec2 direction) override;
  void MoveVertical(int direction, InputEventType type) override;
  void Jump() override;
  void JumpRelease() override;
  void CancelJump() override;
  void EnableFly(bool enable) override;
  void EnableRun(bool enable) override;
  void EnableSneaking(bool enable) override;
  void OnJoystickAction(JoystickActions action) override;
  void OnShowCursor(Engine::Vec2 screen, bool show) override;
  void OnBuildBlock(Engine::Vec2 screen, float held) override;
  bool OnDigBlock(Engine::Vec2 screen, float held) override;
  void OnPointerUp() override;
  bool InJumpState() const override;
  bool InSoarState() const override;
  bool IsSneaking() const override;
  bool IsRunning() const override;

 private:
  IServiceLocator& _container;
  IClientPlayerController& _owner;
};

}  // namespace Qel::Quarvo
