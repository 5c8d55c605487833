// A needle on a scale of 30, 60 and 90 pictures a second, over the world, while the player wants it. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class FPSDisplay final : public Engine::Component {
 public:
  void OnFPSShowChanged(bool val);

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }
  void OnLateUpdate() override;

 private:
  Engine::ObjectRef _fpsArrow, _fpsBack;
  float _deltaTime = 0;  // s, smoothed
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
