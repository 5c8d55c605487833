/*
 * Follows the presses of the Control on its object and measures their time frame by frame.
 * `_isReported` closes a press: once it is set, no progress and no report follow until the next
 * OnDown. OnUp asks the control to skip its click where the press was a hold or has been closed.
 */
#include "engine/ui/PressHold.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"

namespace Qel::Engine {

using Touch = Delegate<int, Vec2>;

void PressHold::OnCreate() {
  const Ref<Control> control = Object().Find<Control>();
  if (!control) return;
  control->Down.Add(Touch::Bind<&PressHold::OnDown>(this));
  control->Up.Add(Touch::Bind<&PressHold::OnUp>(this));
  control->Exited.Add(Delegate<>::Bind<&PressHold::OnExited>(this));
}

void PressHold::OnDestroy() {
  const Ref<Control> control = Object().Find<Control>();
  if (!control) return;
  control->Down.Remove(Touch::Bind<&PressHold::OnDown>(this));
  control->Up.Remove(Touch::Bind<&PressHold::OnUp>(this));
  control->Exited.Remove(Delegate<>::Bind<&PressHold::OnExited>(this));
}

// A cell may come back while the finger is still down: lifting it is no click then.
void PressHold::OnDisable() { _isReported = true; }

// While one finger holds, another on the same control counts for nothing.
void PressHold::OnDown(int finger, Vec2) {
  if (_isDown && !_isReported && finger != _finger && !Held.IsEmpty()) return;
  _finger = finger;
  _isDown = true;
  _isReported = false;
  _time = 0;
}

void PressHold::OnUpdate() {
  if (!_isDown || _isReported || Held.IsEmpty()) return;
  _time += Time::Delta();
  if (_time <= Click) return;
  const float share = std::min((_time - Click) / Whole, 1.0f);
  // A listener to Progress may destroy this object, so `self` is asked before Held is raised.
  const Ref<PressHold> self(this);
  if (share >= 1) _isReported = true;
  Progress.Raise(share);
  if (share >= 1 && self) Held.Raise(1);
}

void PressHold::OnUp(int finger, Vec2) {
  const Ref<Control> control = Object().Find<Control>();
  if (finger != _finger) {
    // The finger that was turned away in OnDown must not click when it is lifted, either.
    if (control && !Held.IsEmpty()) control->SkipClick();
    return;
  }
  if (!std::exchange(_isDown, false)) return;
  if (control && (_isReported || _time > Click)) control->SkipClick();
  if (_isReported || _time <= Click) return;
  _isReported = true;
  // With the default times, letting go after 0.75 s reports (0.75 - 0.25) / 1 = 0.5.
  Held.Raise(std::min((_time - Click) / Whole, 1.0f));
}

void PressHold::OnExited() { Reset(); }

void PressHold::Reset() {
  if (!_isDown) return;
  // Asked first, because IsHolding is false as soon as `_isReported` is set.
  const bool wasHolding = IsHolding();
  _isReported = true;
  if (wasHolding) Progress.Raise(0);
}

void PressHold::Complete() {
  if (IsActive() && CanComplete) Held.Raise(1);
}

void PressHold::Miss(int finger) {
  if (!CanComplete && finger == _finger) _isDown = false;
}

}  // namespace Qel::Engine
