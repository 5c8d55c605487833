/*
 * Keeps which buttons and what stick position are held, and raises events only when a button's
 * state changes.
 */
#include "input/buttons/MoveControlButtonsBase.h"

#include "engine/base/Maths.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void MoveControlButtonsBase::Set(MoveButton button, bool isDown) {
  bool& state = _isDown[size_t(button)];
  if (state == isDown) return;
  state = isDown;
  Changed.Raise(button, isDown);
}

Vec2 MoveControlButtonsBase::Direction() const {
  // In the order of MoveButton; Up and Down have no entry and do not count. Forward with Right
  // sums to (1, 1) and becomes about (0.71, 0.71).
  static constexpr Vec2 WAYS[] = {{0, 1}, {0, -1}, {-1, 0}, {1, 0}, {-1, 1}, {1, 1}, {-1, -1}, {1, -1}};
  Vec2 sum(0);
  for (size_t i = 0; i < std::size(WAYS); ++i)
    if (_isDown[i]) sum += WAYS[i];
  return Engine::Normalize(sum);
}

void MoveControlButtonsPlayer::SetJump(bool isDown) {
  if (_isJumpDown == isDown) return;
  _isJumpDown = isDown;
  JumpChanged.Raise(isDown);
  if (!isDown) JumpClicked.Raise();
}

void MoveControlButtonsPlayer::SetStick(Vec2 value) {
  _isStickHeld = value != Vec2(0);
  _isStickSwallowed = _isStickSwallowed && _isStickHeld;
  _stick = _isStickSwallowed ? Vec2(0) : value;
}

void MoveControlButtonsPlayer::ReleaseAll() {
  MoveControlButtonsBase::ReleaseAll();
  // _isStickHeld stays as it is, because SwallowHeld reads it next: a stick still held then counts
  // as zero until it is lifted.
  _stick = Vec2(0);
  if (_isJumpDown) SetJump(false);
}

void MoveControlButtonsPlayer::SwallowHeld() {
  ReleaseAll();
  _isStickSwallowed = _isStickHeld;
}

}  // namespace Qel::Quarvo
