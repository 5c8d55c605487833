// What input drives: the player, or a camera or a vehicle that has taken over. Calls come in the frame of the input,
// and only for what happens. Main thread.
#pragma once

#include <cstdint>

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

enum class InputEventType : int32_t { None, Down, Pressed, Up };
enum class JoystickActions : int32_t { RemoveSlot, NextSlot, PreviousSlot };

class IControllable {
 public:
  virtual ~IControllable() = default;

  virtual void Look(Engine::Vec2 deltaPixels) = 0;  // a finger
  virtual void Turn(Engine::Vec2 degrees) = 0;      // mouse and stick: x to the right, y up
  virtual void Move(Engine::Vec2 direction) = 0;    // x to the right, y forward; at most 1 long, never 0
  virtual void MoveVertical(int direction, InputEventType type) = 0;  // Pressed: in every frame of a hold
  virtual void Jump() = 0;
  virtual void JumpRelease() = 0;
  virtual void CancelJump() { JumpRelease(); }  // input ends, as when a screen opens: nobody has let go on purpose
  virtual void EnableFly(bool enable) = 0;
  virtual void EnableRun(bool enable) = 0;
  virtual void EnableSneaking(bool enable) = 0;
  virtual void OnJoystickAction(JoystickActions action) = 0;

  // Points of the screen in pixels, times in seconds.
  virtual void OnShowCursor(Engine::Vec2 screen, bool show) = 0;   // every frame
  virtual void OnBuildBlock(Engine::Vec2 screen, float held) = 0;  // a tap that has ended
  // Every frame of a hold. False: nothing has come of it yet, and the press may still be a slow tap.
  virtual bool OnDigBlock(Engine::Vec2 screen, float held) = 0;
  virtual void OnPointerUp() = 0;

  virtual bool InJumpState() const = 0;
  virtual bool InSoarState() const = 0;
  virtual bool IsSneaking() const = 0;
  virtual bool IsRunning() const = 0;
};

}  // namespace Qel::Quarvo
