/*
 * Starts the port with PlayerPublicKey, asks once for each allowed interstitial and video, and
 * passes the port's signs on as events. Only the banner has a retry here: a NotLoaded sign starts
 * ReloadBanner, which calls ShowBanner every 20 s until a Shown sign clears _isReloading.
 */
#include "services/adverts/PlacementAdNetwork.h"

#include "shell/ports/IUserData.h"

namespace Qel::Quarvo {

void PlacementAdNetwork::Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) {
  StartPort(bannerAllowed, interstitialAllowed, rewardedVideoAllowed, _user.PlayerPublicKey());
  if (interstitialAllowed) _ads->Cache(Kind::Interstitial);
  if (rewardedVideoAllowed) _ads->Cache(Kind::Rewarded);
}

void PlacementAdNetwork::OnSign(Kind kind, Sign sign) {
  if (kind == Kind::Banner) {
    if (sign == Sign::Loaded) Raise(AdEvent::BannerLoaded);
    if (sign == Sign::Clicked) Raise(AdEvent::BannerOpened);
    if (sign == Sign::NotLoaded && _isBannerAllowed && !_isReloading) ReloadBanner();
    if (sign != Sign::Shown) return;
    _isReloading = false;
    return Raise(AdEvent::BannerShowed);
  }
  const bool isRewarded = kind == Kind::Rewarded;
  if (sign == Sign::Loaded) Raise(isRewarded ? AdEvent::RewardedVideoLoadeded : AdEvent::InterstitialLoaded);
  if (sign == Sign::Shown) Raise(isRewarded ? AdEvent::RewardedVideoShown : AdEvent::InterstitialOpened);
  if (sign == Sign::Clicked) Raise(isRewarded ? AdEvent::RewardedVideoClicked : AdEvent::InterstitialClicked);
  if (sign == Sign::Watched) Raise(AdEvent::RewardedVideoWatched);
  if (sign == Sign::NotShown) isRewarded ? RaiseVideoEnd(false) : Raise(AdEvent::AdNotShown);
  if (sign == Sign::Closed || sign == Sign::ClosedEarly)  // Watched has earned the reward before
    isRewarded ? RaiseVideoEnd(false) : Raise(AdEvent::InterstitialClosed);
}

void PlacementAdNetwork::ReloadBanner() {
  constexpr float TIME_TO_RELOAD_BANNER = 20;  // s
  _isReloading = true;
  After(TIME_TO_RELOAD_BANNER, [this, mine = ++_reloads] {
    // Another call of ReloadBanner makes older timers void. If reload 1 starts at 0 s and the
    // connection returns at 5 s, reload 2 is due at 25 s, and the timer at 20 s finds 1 != 2 and
    // stops.
    if (!_isReloading || mine != _reloads) return;
    ShowBanner(true);
    if (_isReloading) ReloadBanner();
  });
}

bool PlacementAdNetwork::ShowBanner(bool) { return _isBannerAllowed && _ads->Show(Kind::Banner); }
void PlacementAdNetwork::HideBanner(bool) { _ads->Hide(Kind::Banner); }

void PlacementAdNetwork::UpdateConnectionStatus(bool connected) {
  if (!connected || !_isBannerAllowed) return;
  HideBanner(false);
  ShowBanner(false);
  // Comes last as a fallback: the banner is asked for again in 20 s unless a Shown sign arrives
  // before.
  ReloadBanner();
}

}  // namespace Qel::Quarvo
