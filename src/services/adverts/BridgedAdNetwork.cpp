/*
 * Runs the bridge only while there is a connection. Init merely allows the kinds and starts the
 * bridge; the first UpdateConnectionStatus(true) makes the adverts and listens to them, and a lost
 * connection destroys them. Signs of the port pass through OnSign to the bridge, whose events come
 * back to the functions in _heard and go on to the game. An interstitial is used once, so the next
 * is prepared after each end.
 */
#include "services/adverts/BridgedAdNetwork.h"

#include <utility>

#include "services/adverts/BannerSize.h"

namespace Qel::Quarvo {

void BridgedAdNetwork::Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) {
  if (_isInitialized || (!bannerAllowed && !interstitialAllowed && !rewardedVideoAllowed)) return;
  // Videos are refused whatever the caller allows, as the bridge has none.
  Allow(bannerAllowed, interstitialAllowed, false);
  _bridge.Init(_settings.Ads.Key);
}

void BridgedAdNetwork::UpdateConnectionStatus(bool connected) {
  // Acts only on a change, so repeated news of the same state does not make the adverts or
  // subscriptions twice.
  if (!_isInitialized || std::exchange(_isActive, connected) == connected) return;
  connected ? Activate() : Deactivate();
}

void BridgedAdNetwork::Activate() {
  if (_isBannerAllowed) {
    // Must be set before CreateBanner, which reads it to decide whether to start the refresh.
    _bridge.EnableBannerRefresh = true;
    _heard.push_back(_bridge.BannerLoaded.Subscribe([this] {
      _isBannerReady = true;
      Raise(AdEvent::BannerLoaded);
    }));
    _heard.push_back(_bridge.BannerOpened.Subscribe([this] { Raise(AdEvent::BannerOpened); }));
    _heard.push_back(_bridge.BannerClosed.Subscribe([this] {
      Raise(AdEvent::BannerClosed);
      _isBannerReady = false;
    }));
    const bool isTablet = IsTablet();
    _bridge.CreateBanner(isTablet ? _settings.Ads.TabletBanner : _settings.Ads.Banner, AdPosition::Top,
                         isTablet ? BANNER_728X90 : BANNER_320X50);
    _bridge.LoadBanner();
  }
  if (_isInterstitialAllowed) {
    _heard.push_back(_bridge.InterstitialLoaded.Subscribe([this] { Raise(AdEvent::InterstitialLoaded); }));
    _heard.push_back(_bridge.InterstitialOpened.Subscribe([this] { Raise(AdEvent::InterstitialOpened); }));
    _heard.push_back(_bridge.InterstitialFailedToLoad.Subscribe([this](const std::string&) { PrepareInterstitial(); }));
    _heard.push_back(_bridge.InterstitialDismissed.Subscribe([this] {
      // The game hears of the end before the old interstitial is destroyed and the next one
      // loaded.
      Raise(AdEvent::InterstitialClosed);
      PrepareInterstitial();
    }));
    PrepareInterstitial();
  }
}

void BridgedAdNetwork::Deactivate() {
  // Cleared first, so that events raised while the adverts are destroyed no longer reach the game
  // or prepare a new interstitial.
  _heard.clear();
  if (_isBannerAllowed) _bridge.DestroyBanner();
  if (_isInterstitialAllowed) _bridge.DestroyInterstitial();
  _isBannerReady = false;
  // The system need not tell the end of an interstitial that was destroyed, but the game waits for it.
  if (const auto end = std::exchange(_interstitialEnd, {})) Raise(*end);
}

void BridgedAdNetwork::PrepareInterstitial() {
  _bridge.DestroyInterstitial();
  _bridge.CreateInterstitial(_settings.Ads.Interstitial);
  _bridge.LoadInterstitial();
}

void BridgedAdNetwork::ShowInterstitial() {
  // Set before the port is asked, as its signs may come during the call. If the connection is lost
  // before Shown, the game is told AdNotShown; after Shown it is told InterstitialClosed.
  _interstitialEnd = AdEvent::AdNotShown;
  AdNetwork::ShowInterstitial();
}

void BridgedAdNetwork::OnSign(Kind kind, Sign sign) {
  if (kind == Kind::Interstitial) {
    if (sign == Sign::Shown) _interstitialEnd = AdEvent::InterstitialClosed;
    // Forgotten before the bridge passes the end on, or Deactivate could tell the same end twice.
    if (sign == Sign::Closed || sign == Sign::ClosedEarly || sign == Sign::NotShown) _interstitialEnd.reset();
  }
  _bridge.OnSign(kind, sign);
  // The bridge raises nothing for NotShown, so it is told here, but not after Deactivate, which
  // has told the end itself.
  if (kind != Kind::Interstitial || sign != Sign::NotShown || !_isActive) return;
  Raise(AdEvent::AdNotShown);
  PrepareInterstitial();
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
  // Once set, this survives a later HideBanner(false); a forced ShowBanner with a banner ready
  // clears it.
  _preventToShow |= preventToShow;
  _bridge.HideBanner();
}

}  // namespace Qel::Quarvo
