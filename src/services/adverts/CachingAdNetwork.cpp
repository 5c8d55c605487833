/*
 * Keeps one interstitial and one rewarded video in stock and shows a banner on request. Init
 * starts the port and the first loads; from then on the port's signs drive the cycle. OnSign turns
 * signs into events and, when an advert was closed, has expired or has failed, calls Load, which
 * asks the port again after a pause. The banner runs apart from this, steered by _isBannerShown
 * and _preventToShow.
 */
#include "services/adverts/CachingAdNetwork.h"

#include <algorithm>

namespace Qel::Quarvo {

void CachingAdNetwork::Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) {
  constexpr float INTERSTITIAL_DELAY = 4;  // s: videos are loaded first
  if (_isInitialized || (!bannerAllowed && !interstitialAllowed && !rewardedVideoAllowed)) return;
  StartPort(bannerAllowed, interstitialAllowed, rewardedVideoAllowed);
  Load(Kind::Rewarded, false);
  // Load itself adds 2 s, so the port is asked for the video about 2 s after Init and for the
  // interstitial about 6 s after it.
  After(INTERSTITIAL_DELAY, [this] { Load(Kind::Interstitial, false); });
}

// Loads an advert 2 s after the last one was shown, or after failures 4, 8, 16 ... 128 s.
void CachingAdNetwork::Load(Kind kind, bool onFail) {
  constexpr float MAX_DELAY = 128;  // s
  const bool isRewarded = kind == Kind::Rewarded;
  if (isRewarded ? !_isRewardedAllowed : !_isInterstitialAllowed) return;
  Cache& cache = isRewarded ? _rewardedVideoCache : _interstitialCache;
  // While a load waits, further calls are dropped and leave the delay as it is.
  if (std::exchange(cache.IsPending, true)) return;
  // The bound of 30 keeps 1 << PowerOfTwo inside an int; from the sixth counted failure on the
  // delay stays at 128 s.
  cache.PowerOfTwo = onFail ? std::min(cache.PowerOfTwo + 1, 30) : 1;
  After(std::min(float(1 << cache.PowerOfTwo), MAX_DELAY), [this, kind, &cache] {
    cache.IsPending = false;
    _ads->Cache(kind);
  });
}

void CachingAdNetwork::OnSign(Kind kind, Sign sign) {
  if (kind == Kind::Banner) {
    if (sign == Sign::Loaded) Raise(AdEvent::BannerLoaded);
    if (sign == Sign::Shown) Raise(AdEvent::BannerShowed);
    if (sign == Sign::Clicked) Raise(AdEvent::BannerOpened);
    return;
  }
  const bool isRewarded = kind == Kind::Rewarded;
  switch (sign) {
    case Sign::Loaded:
      if (isRewarded) Raise(AdEvent::RewardedVideoLoadeded);
      break;
    case Sign::Shown:
      Raise(isRewarded ? AdEvent::RewardedVideoShown : AdEvent::InterstitialOpened);
      break;
    case Sign::Clicked:
      Raise(isRewarded ? AdEvent::RewardedVideoClicked : AdEvent::InterstitialClicked);
      break;
    case Sign::Watched:
      Raise(AdEvent::RewardedVideoWatched);
      break;
    case Sign::LeftApplication:
      break;
    case Sign::NotLoaded:
      Load(kind, true);
      break;
    case Sign::Expired:
      Load(kind, false);
      break;
    case Sign::NotShown:
      isRewarded ? RaiseVideoEnd(false) : Raise(AdEvent::AdNotShown);
      Load(kind, false);
      break;
    case Sign::Closed:
    case Sign::ClosedEarly:
      isRewarded ? RaiseVideoEnd(sign == Sign::Closed) : Raise(AdEvent::InterstitialClosed);
      Load(kind, false);
      break;
  }
}

bool CachingAdNetwork::ShowBanner(bool forced) {
  if (!_isInitialized || _isBannerShown || (_preventToShow && !forced)) return false;
  _preventToShow = false;
  return _isBannerShown = BannerReady() && _ads->Show(Kind::Banner);
}
void CachingAdNetwork::HideBanner(bool preventToShow) {
  if (!_isInitialized) return;
  _preventToShow |= preventToShow;
  _isBannerShown = false;
  _ads->Hide(Kind::Banner);
}

void CachingAdNetwork::OnResume() {
  if (_isBannerShown) _ads->Show(Kind::Banner);
}

void CachingAdNetwork::UpdateConnectionStatus(bool connected) {
  if (std::exchange(_isActive, connected) == connected || !connected) return;
  // ShowBanner refuses while _isBannerShown is set, so the banner is hidden first. Passing false
  // to both keeps an earlier HideBanner(true) in force.
  HideBanner(false);
  ShowBanner(false);
}

}  // namespace Qel::Quarvo
