// Controls that look around and move, but neither jump, run and sneak nor build and dig: the base of cameras and
// vehicles that input drives. Main thread.
#pragma once

#include "shell/ports/IControllable.h"

namespace Qel::Quarvo {

class IdleControls : public IControllable {
 public:
  void Jump() override {}
  void JumpRelease() override {}
  void EnableFly(bool) override {}
  void EnableRun(bool) override {}
  void EnableSneaking(bool) override {}
  void OnJoystickAction(JoystickActions) override {}
  void OnShowCursor(Engine::Vec2, bool) override {}
  void OnBuildBlock(Engine::Vec2, float) override {}
  bool OnDigBlock(Engine::Vec2, float) override { return false; }
  void OnPointerUp() override {}
  bool InJumpState() const override { return false; }
  bool InSoarState() const override { return false; }
  bool IsSneaking() const override { return false; }
  bool IsRunning() const override { return false; }
};

}  // namespace Qel::Quarvo
