// Adverts, for a game that has any. As it stands here it has none: nothing is shown, and what should follow an advert
// follows at once. Main thread.
#pragma once

#include <functional>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

class IAdvertisingController {
 public:
  virtual ~IAdvertisingController() = default;

  Engine::Event<> OnRewardVideoLoad, OnRewardVideoShown, OnRewardVideoWatch, OnRewardVideoClosed, OnRewardVideoFinished;
  Engine::Event<> OnInterstitialClose;
  Engine::Event<> OnBannerAppearingChanged;  // screens move down by the height of the banner

  virtual void ApllicationPaused(bool /*isPaused*/) {}
  virtual void ApplicationFocused(bool /*hasFocus*/) {}

  virtual void TurnOnInterstitial() {}  // allowed from now on

  virtual bool IsBannerShown() const { return false; }
  virtual int BannerHeight() const { return 0; }  // pixels
  virtual void ShowBanner(bool /*forced*/) {}
  virtual void HideBanner(bool /*preventToShow*/) {}

  // Shows one if the last is long enough ago. `then` runs exactly once: after the advert, or at once without one.
  virtual void ShowWithTimeCheckInterstitial(bool /*ignoreTimer*/, std::function<void()> then) {
    if (then) then();
  }
  virtual void SkipShowingNextInterstitial() {}

  virtual bool IsRewardedVideoEnabled() const { return false; }  // false: nothing offers coins for a video
  virtual bool CanShowRewardVideo() const { return false; }
  virtual bool ShowRewardVideo() { return false; }  // false: none appears, and no event follows
  virtual int RewardCost() const { return 0; }      // coins for one video
};

}  // namespace Qel::Quarvo
