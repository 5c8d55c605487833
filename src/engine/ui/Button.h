// A control that is pressed. Its look is the Image on the same object; a pressed one shows another sprite or gets
// darker.
#pragma once
#include "engine/gfx/Pointers.h"
#include "engine/ui/Control.h"

namespace Qel::Engine {

class Button : public Control {
 public:
  void Press() { Clicked.Raise(); }  // also when not interactable
  void SetPressedPicture(SpritePtr sprite) { _pressed = std::move(sprite); }

 protected:
  void OnState() override;
  void OnEnable() override;

 private:
  SpritePtr _pressed, _normal;
  bool _isShownPressed = false;
};

}  // namespace Qel::Engine
