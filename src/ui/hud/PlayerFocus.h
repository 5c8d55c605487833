// The bar that shows how far the digging of a block is: under the crosshair, or over the finger that digs. A component
// of the HUD's crosshair. Main thread.
#pragma once

#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Image;
}

namespace Qel::Quarvo {

class PlayerFocus final : public Engine::Component {
 public:
  void StartDig(float duration, Engine::Vec2 point);  // s; pixels, where the player aims
  void StopDig() { _duration = 0; }                   // it fades
  void ForceStopDig();                                // gone in this very frame

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  Engine::Ref<Engine::Image> _bar, _fill;
  float _duration = 0, _time = 0, _alpha = 0;
};

}  // namespace Qel::Quarvo
