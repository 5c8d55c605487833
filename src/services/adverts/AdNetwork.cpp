/*
 * Links a derived network to the advert port. Signs from the port arrive through the subscription
 * made in the constructor and reach the derived class in OnSign, on the main thread. StartPort
 * hands the port the account and the places of the allowed kinds, and the Show methods turn a
 * refusal into an event, so that the game is not left waiting.
 */
#include "services/adverts/AdNetwork.h"

#include "engine/base/MainThread.h"
#include "engine/frame/Application.h"
#include "engine/platform/Screen.h"
#include "engine/platform/ports/SystemPorts.h"
#include "helpers/values/Constants.h"
#include "helpers/values/FrameRoutines.h"
#include "services/adverts/BannerSize.h"

namespace Qel::Quarvo {

AdNetwork::AdNetwork(const OnlineSettings& settings)
    : _settings(settings), _ads(Engine::Application::Current().Ports().Ads) {
  _signs = _ads->Happened.Subscribe([this, life = _life.Ref()](Kind kind, Sign sign) {
    if (Engine::IsMainThread()) return OnSign(kind, sign);
    // The sign is handled later, when this object may be gone, so the life is checked when the
    // posted function runs and not when it is posted.
    Engine::Application::Current().Frames().Post([this, life, kind, sign] {
      if (!life.IsOver()) OnSign(kind, sign);
    });
  });
}

void AdNetwork::Allow(bool banner, bool interstitial, bool rewarded) {
  _isInitialized = true;
  _isBannerAllowed = banner;
  _isInterstitialAllowed = interstitial;
  _isRewardedAllowed = rewarded;
}

void AdNetwork::StartPort(bool banner, bool interstitial, bool rewarded, const std::string& userId) {
  Allow(banner, interstitial, rewarded);
  const auto& ids = _settings.Ads;
  Engine::IAds::Account account{.Key = ids.Key, .UserId = userId};
  const auto disabled = ids.DisabledNetworks.find(KitloCore::ToString(Constants::CLONE));
  // Without an entry for this clone the account keeps its own default.
  if (disabled != ids.DisabledNetworks.end()) account.DisabledNetworks = disabled->second;
  if (banner) account.Places.emplace_back(Kind::Banner, IsTablet() ? ids.TabletBanner : ids.Banner);
  if (interstitial) account.Places.emplace_back(Kind::Interstitial, ids.Interstitial);
  if (rewarded) account.Places.emplace_back(Kind::Rewarded, ids.Rewarded);
  _ads->Start(account);
}

void AdNetwork::ShowInterstitial() {
  // The checks stop at the first that fails, so a refusal raises AdNotShown once, whatever its
  // cause.
  if (!_isInitialized || !InterstitialReady() || !_ads->Show(Kind::Interstitial)) Raise(AdEvent::AdNotShown);
}

void AdNetwork::ShowRewardedVideo() {
  if (!_isInitialized || !VideoReady() || !_ads->Show(Kind::Rewarded)) RaiseVideoEnd(false);
}

void AdNetwork::RaiseVideoEnd(bool isFinished) {
  // Closed goes out before Finished, and only Finished carries whether the video was watched to
  // its end.
  Raise(AdEvent::RewardedVideoClosed);
  Raise(AdEvent::RewardedVideoFinished, isFinished);
}

void AdNetwork::After(float seconds, std::function<void()> then) {
  Engine::Application::Current().Routines().Start(WaitForSecondsRealtimeAndExecuteEnumerator(seconds, std::move(then)),
                                                  _life.Ref());
}

}  // namespace Qel::Quarvo
