// A slider whose handle also shows how much is seen at once. Inside a ScrollView, beside its content, it follows that
// and moves it, and hides while there is nothing to scroll.
#pragma once
#include "engine/ui/Slider.h"

namespace Qel::Engine {

class Scrollbar : public Slider {
 public:
  void RaiseChanged(float value) { Changed.Raise(value); }  // keeps its own value

 protected:
  void OnLateUpdate() override;
  void OnValue() override;

 private:
  bool _isFollowing = false;
};

}  // namespace Qel::Engine
