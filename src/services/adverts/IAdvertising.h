// An advert network: when it loads adverts from the system's port, and what it does when that fails.
// AdvertisingController uses one of them. Main thread.
#pragma once

#include <cstdint>

#include "engine/base/Event.h"
#include "shell/records/ServiceAnswers.h"

namespace Qel::Quarvo {

enum class AdEvent : uint8_t {
  InterstitialLoaded,
  InterstitialOpened,
  InterstitialClosed,
  InterstitialClicked,
  BannerLoaded,
  BannerOpened,  // by a click
  BannerShowed,
  BannerClosed,
  RewardedVideoLoadeded,
  RewardedVideoShown,
  RewardedVideoClosed,
  RewardedVideoFinished,
  RewardedVideoWatched,  // the reward is earned
  RewardedVideoClicked,
  SkipableVideoLoaded,
  SkipableVideoOpened,
  SkipableVideoClosed,
  AdNotShown  // an interstitial that was asked for
};

class IAdvertising {
 public:
  virtual ~IAdvertising() = default;

  Engine::Event<AdEvent, bool> Happened;  // the flag is for RewardedVideoFinished: watched to its end

  virtual Quarvo::AdvertisingType AdvertisingType() const = 0;
  virtual bool BannerReady() const = 0;
  virtual bool VideoReady() const = 0;
  virtual bool SkipableVideoReady() const { return false; }
  virtual bool InterstitialReady() const = 0;
  virtual bool Active() const = 0;  // there is an internet connection
  virtual bool Initialized() const = 0;

  virtual void Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) = 0;
  virtual bool ShowBanner(bool forced) = 0;  // forced: also after HideBanner(true)
  virtual void HideBanner(bool preventToShow) = 0;
  virtual bool PreventToShow() const = 0;  // HideBanner(true) keeps the banner away
  virtual void ShowInterstitial() = 0;
  virtual void ShowSkipableVideo() {}
  virtual void ShowRewardedVideo() = 0;
  virtual bool CanShowRewardedVideo() const { return VideoReady(); }
  virtual void UpdateConnectionStatus(bool connected) = 0;
  virtual void OnResume() {}  // the program is in front again
};

}  // namespace Qel::Quarvo
