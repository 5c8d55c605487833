// A needle on a scale of 30, 60 and 90 pictures a second, over the world, while the player wants it. Main thread.
#pragma once

#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"
#include "engine/ui/Label.h"

namespace Qel::Quarvo {

class FPSDisplay final : public Engine::Component {
 public:
  void OnFPSShowChanged(bool val);
  void OnFPS60EnabledChanged(bool /*enabled*/, int /*maxFps*/) {}  // the scale has room for all rates
  static std::string BytesToMB(int64_t bytes);                     // "1.5"

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }
  void OnLateUpdate() override;

 private:
  Engine::ObjectRef _fpsArrow, _fpsBack;
  Engine::Ref<Engine::Label> _gcText, _trafficText;  // stay empty
  float _deltaTime = 0;                              // s, smoothed
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
