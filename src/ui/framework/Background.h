// What lies behind the active screen: a picture, a dark layer, or what was there before it, out of focus. Main thread.
#pragma once

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Backdrop;
}

namespace Qel::Quarvo {

class Panel;

class Background {
 public:
  Background();
  ~Background();

  void Follow(const Panel* active);
  void TakeAgain();  // the size of the screen has changed
  void Update();     // every frame

 private:
  Engine::ObjectRef _root, _stop, _picture, _shade;
  Engine::Ref<Engine::Backdrop> _blur;
  const Panel* _blurredFor = nullptr;  // null: nothing is blurred
  bool _isOpaque = false, _drifts = false;
};

}  // namespace Qel::Quarvo
