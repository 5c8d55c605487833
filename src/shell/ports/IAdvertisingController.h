// Adverts, for a game that has any: a banner at the upper edge, interstitials between two activities, and videos that
// players watch for coins. Without a network nothing is shown, and what should follow an advert follows at once. An
// advert pauses the world, on its own account. Main thread.
#pragma once

#include <functional>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

class IAdvertisingController {
 public:
  virtual ~IAdvertisingController() = default;

  Engine::Event<> OnRewardVideoLoad, OnRewardVideoShown, OnRewardVideoWatch, OnRewardVideoClosed;
  Engine::Event<bool> OnRewardVideoFinished;  // whether to its end
  Engine::Event<> OnInterstitialClose;
  Engine::Event<int> CommercialBreakComes;   // to all players of a game that this one hosts; s left, 0: now
  Engine::Event<> OnBannerAppearingChanged;  // screens move down by the height of the banner

  virtual void Init(bool /*banner*/, bool /*interstitial*/, bool /*skippable*/, bool /*rewarded*/) {}  // once
  virtual bool IsAdsActive() const { return false; }  // the player's own switch; videos for coins ignore it
  virtual void SetAdsActive(bool) {}
  virtual void ApllicationPaused(bool /*isPaused*/) {}
  virtual void ApplicationFocused(bool /*hasFocus*/) {}
  virtual void SetPeer2PeerGame(bool /*isPeer2Peer*/) {}

  virtual bool IsBannerEnabled() const { return false; }
  virtual bool IsBannerShown() const { return false; }
  virtual int BannerHeight() const { return 0; }  // pixels
  virtual void ShowBanner(bool /*forced*/) {}
  virtual void HideBanner(bool /*preventToShow*/) {}

  virtual void TurnOnInterstitial() {}  // allowed from now on; the clock starts
  virtual void SkipShowingNextInterstitial() {}
  virtual void SetForceDisableInterstitial(bool) {}  // during lessons
  virtual bool ForceDisableInterstitial() const { return false; }
  virtual bool IsInterstitialEnabled() const { return false; }
  // Shows an interstitial if the last is long enough ago. `then` runs exactly once: after it, or at once without one.
  virtual void ShowWithTimeCheckInterstitial(bool /*ignoreTimer*/, std::function<void()> then) {
    if (then) then();
  }
  virtual bool CanShowInterstitial() const { return false; }
  virtual bool ShowInterstitial(bool /*forced*/) { return false; }  // forced: even shortly after the last one
  virtual void ShowInterstitial(std::function<void()> then) {  // `then` runs exactly once, also when there is no advert
    if (then) then();
  }

  virtual bool IsRewardedVideoEnabled() const { return false; }  // false: nothing offers coins for a video
  virtual bool IsRewardedVideoReady() const { return false; }
  virtual bool CanShowRewardVideo() const { return false; }
  virtual bool ShowRewardVideo() { return false; }  // false: none appears, and no event follows
  virtual int RewardCost() const { return 0; }      // coins for one video
};

}  // namespace Qel::Quarvo
