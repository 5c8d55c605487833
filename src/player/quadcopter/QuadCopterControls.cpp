/*
 * Passes input on to the quadcopter and its camera, and drops it while the one concerned is null.
 * Looking goes to the camera, whose controller limits the pitch and turns the quadcopter as well,
 * so that both agree.
 */
#include "player/quadcopter/QuadCopterControls.h"

#include "entities/vehicles/QuadCopter.h"
#include "player/quadcopter/QuadCopterCamera.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void QuadCopterControls::Look(Vec2 deltaPixels) {
  if (TargetCamera) TargetCamera->Look(deltaPixels);
}
void QuadCopterControls::Turn(Vec2 degrees) {
  if (TargetCamera) TargetCamera->Turn(degrees);
}
void QuadCopterControls::Move(Vec2 direction) {
  if (QuadCopter* copter = TargetCopter.Get()) copter->Move(direction);
}
void QuadCopterControls::MoveVertical(int direction, InputEventType type) {
  QuadCopter* copter = TargetCopter.Get();
  // Just the press counts; other event types of the same input change nothing.
  if (copter && type == InputEventType::Pressed) copter->MoveVertical(float(direction));
}
void QuadCopterControls::Jump() {
  if (QuadCopter* copter = TargetCopter.Get()) copter->Jump();
}
void QuadCopterControls::JumpRelease() {
  if (QuadCopter* copter = TargetCopter.Get()) copter->JumpRelease();
}

// Without a quadcopter these four states are false.
bool QuadCopterControls::InJumpState() const { return TargetCopter.Get() && TargetCopter.Get()->InJumpState(); }
bool QuadCopterControls::InSoarState() const { return TargetCopter.Get() && TargetCopter.Get()->InSoarState(); }
bool QuadCopterControls::IsSneaking() const { return TargetCopter.Get() && TargetCopter.Get()->IsSneaking(); }
bool QuadCopterControls::IsRunning() const { return TargetCopter.Get() && TargetCopter.Get()->IsRunning(); }

}  // namespace Qel::Quarvo
