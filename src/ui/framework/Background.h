// What lies behind the active screen: in the game the world, out of focus and shaded, in the menu its picture. Main
// thread.
#pragma once

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Backdrop;
}

namespace Qel::Quarvo {

class Panel;

class Background {
 public:
  explicit Background(const Engine::ObjectRef& area);  // the area of all screens
  ~Background();

  void Follow(const Panel* active, bool hasWorld);
  void TakeAgain();  // takes the blur anew when the screen's size has changed
  void Update();     // every frame

 private:
  Engine::ObjectRef _ground;  // in the menu, below screens without a picture of their own
  Engine::ObjectRef _root, _stop, _picture, _shade;
  Engine::Ref<Engine::Backdrop> _blur;
  const Panel* _blurredFor = nullptr;  // null: nothing is blurred
  bool _isOpaque = false, _drifts = false;
};

}  // namespace Qel::Quarvo
