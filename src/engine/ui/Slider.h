// A handle on a bar. What is called "Fill" and "Handle" in it follows the value.
#pragma once
#include "engine/ui/Control.h"

namespace Qel::Engine {

class RectNode;

class Slider : public Control {
 public:
  Event<float> Changed;  // only on a real change, also from code
  Event<> Released;      // the finger has let go, or a key has moved it

  bool IsVertical = false;  // from the bottom up

  float Min() const { return _min; }
  float Max() const { return _max; }
  void SetRange(float min, float max, bool whole = false);
  float Value() const { return _value; }
  void SetValue(float value);  // clamped
  void SetSilently(float value);
  void SetHandleShare(float share);  // of the bar's length that the handle takes; 0: it keeps its size

  bool StepBy(int steps) override;  // by one, or by a twentieth of the range
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override { Show(); }
  void OnPress(int finger, Vec2 pixel) override;
  void OnRelease(int, Vec2) override { Released.Raise(); }
  bool TakesDrags(Vec2 way) const override;  // in a list only along its bar
  void OnExit() override { SetValue(_before); }
  void OnDrag(int finger, Vec2 pixel, Vec2 delta) override;
  virtual void OnValue() {}  // before Changed

 private:
  float Fit(float value) const;
  void Show();

  void Follow(Vec2 pixel);

  float _min = 0, _max = 1, _value = 0, _before = 0, _handleShare = 0;  // _before: the value before the press under way
  bool _isWhole = false;
};

}  // namespace Qel::Engine
