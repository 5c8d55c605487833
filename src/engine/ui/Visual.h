// What is seen of a screen object: base of labels and pictures.
#pragma once
#include "engine/anim/Tween.h"
#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class RectNode;
class UiPainter;

class Visual : public Component, public ITweenAlpha {
 public:
  const Color& Tint() const { return _tint; }
  void SetTint(Color tint);
  void SetAlpha(float alpha) { SetTint({_tint.R, _tint.G, _tint.B, alpha}); }

  float TweenAlpha() const override { return _tint.A; }
  void SetTweenAlpha(float alpha) override { SetAlpha(alpha); }

  // Touches end here and don't reach what lies behind. Pictures do, labels don't, unless told otherwise.
  bool TakesTouches = false;

  RectNode& Node() const { return *_node; }
  virtual void Paint(UiPainter& painter) = 0;
  virtual Vec2 PreferredSize(float width);  // in units; width 0 = as wide as it likes

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;
  void OnDestroy() override;
  virtual void OnTint() {}

  Color _tint = WHITE;

 private:
  RectNode* _node = nullptr;
};

}  // namespace Qel::Engine
