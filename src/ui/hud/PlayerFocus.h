// The bar under the crosshair, which shows how far the digging of a block is. A component of the HUD. Main thread.
#pragma once

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Image;
}

namespace Qel::Quarvo {

class PlayerFocus final : public Engine::Component {
 public:
  void StartDig(float duration);  // s
  void StopDig() { _duration = 0; }
  void ForceStopDig();  // gone in this very frame

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  Engine::ObjectRef _bar;
  Engine::Ref<Engine::Image> _fill;
  float _duration = 0, _time = 0;
};

}  // namespace Qel::Quarvo
