// Figures for developers over the world while it is being built: where the player stands, and the memory in use. Main
// thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class IPlayerController;

class DeviceProfiler : public Engine::Component {
 public:
  void Show(const IPlayerController& player);
  void Hide();

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }
  void OnLateUpdate() override;

 private:
  void OnDebugProfilerChanged(bool active);
  void OnWorldBuilded();

  const IPlayerController* _player = nullptr;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
