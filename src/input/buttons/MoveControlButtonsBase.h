// Buttons on the screen that move whatever is controlled: eight directions, up and down. The screen raises what its
// buttons are told; who listens is the touch controller. A press without a release, or a release without a press, does
// no harm. Main thread.
#pragma once

#include <array>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

enum class MoveButton { Forward, Back, Left, Right, UpLeft, UpRight, DownLeft, DownRight, Up, Down, Count };

class MoveControlButtonsBase : public Engine::Component {
 public:
  void RaiseDown(MoveButton button) { Set(button, true); }
  void RaiseUp(MoveButton button) { Set(button, false); }
  bool IsDown(MoveButton button) const { return _isDown[size_t(button)]; }
  Engine::Vec2 Direction() const;  // of all that are held; at most 1 long
  virtual void ReleaseAll() { _isDown = {}; }
  virtual void SwallowHeld() { ReleaseAll(); }  // ignores buttons that are down until they are pressed again

  Engine::Event<MoveButton, bool> Changed;

 private:
  void Set(MoveButton button, bool isDown);

  std::array<bool, size_t(MoveButton::Count)> _isDown{};
};

// The player's own buttons. Sneaking is a switch; the stick runs when it is pushed to its end for a while.
class MoveControlButtonsPlayer final : public MoveControlButtonsBase {
 public:
  void RaiseJumpDown() { SetJump(true); }
  void RaiseJumpUp() { SetJump(false); }
  void RaiseFlyButtonDown() { FlyPressed.Raise(false); }
  void RaiseFlyButtonUp() { FlyPressed.Raise(true); }
  void RaiseSneakClicked() { SneakClicked.Raise(); }
  void SetStick(Engine::Vec2 value);  // zero: the finger is lifted
  Engine::Vec2 Stick() const { return _stick; }
  void ReleaseAll() override;
  void SwallowHeld() override;

  Engine::Event<bool> JumpChanged;
  Engine::Event<> JumpClicked, SneakClicked;
  Engine::Event<bool> FlyPressed;  // true: the button for rising; false: for sinking

 private:
  void SetJump(bool isDown);

  bool _isJumpDown = false;
  bool _isStickHeld = false, _isStickSwallowed = false;
  Engine::Vec2 _stick{0};
};

class IMoveContolButtons {
 public:
  virtual ~IMoveContolButtons() = default;
  virtual void Subscribe(MoveControlButtonsBase& buttons) = 0;
  virtual void Unsubscribe(MoveControlButtonsBase& buttons) = 0;
};

}  // namespace Qel::Quarvo
