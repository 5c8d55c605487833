// The eight arrows under a thumb. One control lies under all of them, so that a finger can slide from one to the next.
// Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "input/buttons/MoveControlButtonsBase.h"

namespace Qel::Quarvo {

class MovePad {
 public:
  void Follow(const Engine::ObjectRef& pad, const Engine::Ref<MoveControlButtonsBase>& buttons);  // a Parts/MovePad
  void Forget() { _held = MoveButton::Count; }  // the buttons were released

 private:
  void Press(Engine::Vec2 pixel);  // the arrow that lies there

  Engine::ObjectRef _pad;
  Engine::Ref<MoveControlButtonsBase> _buttons;
  MoveButton _held = MoveButton::Count;  // Count: none
  std::vector<Engine::Subscription> _presses;
};

}  // namespace Qel::Quarvo
