// A slider whose handle also shows how much is seen at once. Inside a ScrollView, beside its content, it follows that
// and moves it. While there is nothing to scroll it hides, and the content takes the room that it has left for the bar.
#pragma once
#include "engine/ui/Slider.h"

namespace Qel::Engine {

class Scrollbar : public Slider {
 public:
  void RaiseChanged(float value) { Changed.Raise(value); }  // raises Changed without moving the bar

 protected:
  void OnLateUpdate() override;
  bool TakesDrags(Vec2) const override { return true; }
  void OnValue() override;

 private:
  bool _isFollowing = false, _isNeeded = true;
  // Kept here while the bar is hidden: its width, and the inset that the content leaves to it.
  float _width = 0, _room = 0;
};

}  // namespace Qel::Engine
