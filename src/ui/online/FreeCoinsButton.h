// Offers coins for a video, while there is one to be seen. On a button, or on what holds one. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/SceneObject.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Engine {
class Button;
}

namespace Qel::Quarvo {

class FreeCoinsButton : public Engine::Component, public IPlayTestFreeCoinsButton {
 public:
  void ClickFretCoins() override;
  bool IsReady() const override { return Object().IsActiveInTree(); }

 protected:
  void OnCreate() override;
  void OnDestroy() override;
  static Engine::Subscription Offer(Engine::Button& button);  // shows the offer when it is pressed

 private:
  void Init();
  void DetachEvents() { _events.Clear(); }
  void OnInternetConnectionStatusChanged(bool) { ActivateRewardedVideoButton(); }
  void ActivateRewardedVideoButton();

  Engine::Subscription _click;
  Core::Subscriptions _events, _phases;
};

// Has a second button for the same, the child "Watch".
class GoldShopFreeCoinsButton final : public FreeCoinsButton {
 protected:
  void OnCreate() override;

 private:
  Engine::Subscription _watchClick;
};

}  // namespace Qel::Quarvo
