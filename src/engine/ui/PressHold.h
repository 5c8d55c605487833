// Tells a press from a hold, on the object of a control. A release within `Click` is a click. After that the hold runs
// for `Whole`: letting go reports the share that was reached, its end reports 1 while the finger is still down, and
// neither is a click. Leaving the control ends it without a report. Without a listener to Held every press is a click.
#pragma once
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class PressHold : public Component {
 public:
  Event<float> Progress;  // 0..1, in every frame of a hold; 0 when it ends without a report
  Event<float> Held;      // when a hold is complete (1) or let go early (its share)

  bool IsHolding() const { return _isDown && !_isReported && _time > Click; }
  void Complete();        // a whole hold at once: the right mouse button and its like, if it `CanComplete`
  void Miss(int finger);  // that came down beside the control: it begins no hold, unless it `CanComplete`
  void Reset();           // forgets the press that is under way, which is no click either

  float Click = 0.25f, Whole = 1;  // s
  bool CanComplete = true;  // false where only a true hold may do it, no right click and no finger that has missed

 protected:
  void OnCreate() override;
  void OnDisable() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  void OnDown(int finger, Vec2 pixel);
  void OnUp(int finger, Vec2 pixel);
  void OnExited();

  float _time = 0;  // s of frames since the press
  int _finger = 0;  // that presses
  bool _isDown = false, _isReported = false;
};

}  // namespace Qel::Engine
