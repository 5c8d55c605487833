#include "services/adverts/BridgedAdNetwork.h"

namespace Qel::Quarvo {

void BridgedAdNetwork::Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) {
  if (_isInitialized || (!bannerAllowed && !interstitialAllowed && !rewardedVideoAllowed)) return;
  StartPort(bannerAllowed, interstitialAllowed, false);
}

void BridgedAdNetwork::UpdateConnectionStatus(bool connected) {
  if (!_isInitialized || std::exchange(_isActive, connected) == connected) return;
  if (!connected) {
    _bridge.DestroyBanner();
    _bridge.DestroyInterstitial();
    _isBannerReady = false;
    return;
  }
  if (_isBannerAllowed) {
    _bridge.EnableBannerRefresh = true;
    _bridge.CreateBanner();
    _bridge.LoadBanner();
  }
  if (_isInterstitialAllowed) PrepareInterstitial();
}

void BridgedAdNetwork::PrepareInterstitial() {
  _bridge.DestroyInterstitial();
  _bridge.CreateInterstitial();
  _bridge.LoadInterstitial();
}

void BridgedAdNetwork::OnSign(Kind kind, Sign sign) {
  if (!_isActive) return;
  if (kind == Kind::Banner) {
    if (sign == Sign::Loaded) {
      _isBannerReady = true;
      Raise(AdEvent::BannerLoaded);
    } else if (sign == Sign::Clicked) {
      Raise(AdEvent::BannerOpened);
    } else if (sign == Sign::Closed) {
      Raise(AdEvent::BannerClosed);
      _isBannerReady = false;
    }
  } else if (kind == Kind::Interstitial) {
    if (sign == Sign::Loaded) Raise(AdEvent::InterstitialLoaded);
    if (sign == Sign::Shown) Raise(AdEvent::InterstitialOpened);
    if (sign == Sign::NotShown) Raise(AdEvent::AdNotShown);
    if (sign == Sign::Closed || sign == Sign::ClosedEarly) Raise(AdEvent::InterstitialClosed);
    if (sign == Sign::NotLoaded || sign == Sign::NotShown || sign == Sign::Closed || sign == Sign::ClosedEarly)
      PrepareInterstitial();
  }
}

bool BridgedAdNetwork::ShowBanner(bool forced) {
  if (!_isInitialized || !_isBannerReady || (_preventToShow && !forced)) return false;
  _preventToShow = false;
  if (!_bridge.ShowBanner()) return false;
  Raise(AdEvent::BannerShowed);
  return true;
}
void BridgedAdNetwork::HideBanner(bool preventToShow) {
  if (!_isInitialized) return;
  _preventToShow |= preventToShow;
  _bridge.HideBanner();
}

}  // namespace Qel::Quarvo
