// A group of screen objects: drawn together, hidden, faded and sorted as one. A canvas without another above it covers
// the whole screen.
#pragma once
#include "engine/anim/Tween.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class Canvas : public Component, public ITweenAlpha {
 public:
  bool Enabled = true;  // off: neither drawn nor touched, yet its objects stay active
  int SortOrder = 0;    // higher ones lie on top, up to 32767; inside another canvas 0 = in its place among the others
  float Alpha = 1;
  bool BlocksInput = true;  // off: touches pass through everything in it

  float TweenAlpha() const override { return Alpha; }
  void SetTweenAlpha(float alpha) override { Alpha = alpha; }
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
};

// Cuts off what lies outside its rectangle, for drawing and touches.
class RectMask : public Component {
 protected:
  void OnEnable() override;
  void OnDisable() override;
};

}  // namespace Qel::Engine
