// What input drives while the player steers a quadcopter. It neither runs, sneaks, builds nor digs. Main thread.
#pragma once

#include "entities/EntityRef.h"
#include "input/IdleControls.h"

namespace Qel::Quarvo {

class QuadCopter;
class QuadCopterCamera;

class QuadCopterControls final : public IdleControls {
 public:
  EntityRef<QuadCopter> TargetCopter;
  QuadCopterCamera* TargetCamera = nullptr;  // lives longer than this object

  void Look(Engine::Vec2 deltaPixels) override;
  void Turn(Engine::Vec2 degrees) override;
  void Move(Engine::Vec2 direction) override;
  void MoveVertical(int direction, InputEventType type) override;
  void Jump() override;
  void JumpRelease() override;

  bool InJumpState() const override;
  bool InSoarState() const override;
  bool IsSneaking() const override;
  bool IsRunning() const override;
};

}  // namespace Qel::Quarvo
