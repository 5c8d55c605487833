// Offers coins for a video, while there is one to be seen. On a button, or on an object with the button "Watch".
// Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class FreeCoinsButton : public Engine::Component {
 public:
  void ClickFretCoins();
  bool IsReady() const { return Object().IsActiveInTree(); }

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  void Init();
  void DetachEvents() { _events.Clear(); }
  void OnInternetConnectionStatusChanged(bool) { ActivateRewardedVideoButton(); }
  void ActivateRewardedVideoButton();

  Engine::Subscription _click;
  Core::Subscriptions _events, _phases;
};

}  // namespace Qel::Quarvo
