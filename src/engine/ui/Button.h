// A control that is pressed. Its look is the Image on the same object; while the pointer rests on it, while it is held
// and while it cannot be used it may show others. Children named "Text" and "Icon" take its colours, and all of them
// sink with it.
#pragma once
#include <optional>

#include "engine/base/Color.h"
#include "engine/gfx/Pointers.h"
#include "engine/ui/Control.h"

namespace Qel::Engine {

class Button : public Control {
 public:
  void Press() { Clicked.Raise(); }  // also when not interactable

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnState() override;
  void OnStart() override { OnState(); }
  void OnEnable() override { OnState(); }

 private:
  SpritePtr _pointed, _pressed, _off;    // null: the normal picture, tinted
  std::optional<Color> _text, _offText;  // of the children "Text" and "Icon"
  float _sink = 0;                       // units that a pressed button sinks
};

}  // namespace Qel::Engine
