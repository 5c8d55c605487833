/*
 * Decides which advert network runs, and joins its events to the game's pause, analytics and
 * waiting callers. Init asks the service for data and sets a timer beside it; whichever path
 * reaches StartNetwork first has the network made, from the service's data or from the defaults.
 * From then on the game's requests go down to the network and the results come back through
 * OnHappened. A caller that waits for an interstitial is kept in _callback until Continue calls
 * it.
 */
#include "services/adverts/AdvertisingController.h"

#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/ports/IAds.h"
#include "engine/platform/ports/SystemPorts.h"
#include "helpers/values/FrameRoutines.h"
#include "services/adverts/BridgedAdNetwork.h"
#include "services/adverts/CachingAdNetwork.h"
#include "services/adverts/PlacementAdNetwork.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr int DEFAULT_REWARD = 10;                         // coins
constexpr int DELAY_CREATIVE = 180, DELAY_SURVIVAL = 300;  // s between two interstitials

bool IsHost(const IServiceLocator& container) {
  return container.GameData() && container.GameData()->IsPeer2PeerServer;
}

Engine::IAds& Ads() { return *Engine::Application::Current().Ports().Ads; }

}  // namespace

AdvertisingController::~AdvertisingController() = default;

// --- Start

void AdvertisingController::Init(bool banner, bool interstitial, bool, bool rewarded) {
  // While adverts are turned off or the port has none, _isInitialized stays false, so a later Init
  // can still succeed.
  if (_isInitialized || !IsAdsActive() || !Ads().IsAvailable()) return;
  _isInitialized = true;
  // These values hold until the service answers, and the network is made from them if it does not.
  _data = {.AdvertisingType = AdvertisingType::Appodeal,
           .BannerEnabled = banner,
           .InterstitialEnabled = interstitial,
           .RewardedVideoEnabled = rewarded,
           .Reward = DEFAULT_REWARD};
  _subscriptions.Add<&AdvertisingController::OnInternetConnectionStatusChanged>(
      _container.NetRoot()->InternetConnectionStatusChanged, this);
  RequestData(true);
  // Sets a limit to the wait. If a network is already initialized by then, StartNetwork does
  // nothing.
  After(InitDefaultAdIfSomethingWentWrongAfterSecs, &AdvertisingController::StartNetwork);
}

// The first failure leads to one more request after 30 s, and a second failure starts the network
// with the data at hand. If the first request fails after 5 s, the second goes out at about 35 s,
// still ahead of the 60 s limit.
void AdvertisingController::RequestData(bool isFirst) {
  _container.RestApiClient()->RequestAdvertising(
      [this, life = _life.Ref()](int64_t, const AdvertisingViewModel& data) {
        if (!life.IsOver()) OnAdvertisingDataReceived(data);
      },
      [this, life = _life.Ref(), isFirst](int64_t, const ErrorViewModel&) {
        if (life.IsOver()) return;
        if (!isFirst) return StartNetwork();
        After(RepeatFailedRequestForAdsDataAfterSecs, &AdvertisingController::RequestDataAgain);
      });
}
void AdvertisingController::RequestDataAgain() { RequestData(false); }

void AdvertisingController::OnAdvertisingDataReceived(const AdvertisingViewModel& data) {
  // Stored even when a network is already running: the reward and the enabled kinds change at
  // once, but the network is not made anew.
  _data = data;
  StartNetwork();
}

void AdvertisingController::StartNetwork() {
  if (!_isInitialized || !IsAdsActive() || AdWrapperInitialized()) return;
  // Outside test mode the choice is put off through a routine, so the network does not exist yet
  // when this returns.
  _isTestMode ? ChooseNetwork() : After(0, &AdvertisingController::ChooseNetwork);
}

void AdvertisingController::ChooseNetwork() {
  // Checked again, because several calls of StartNetwork may each have put off a choice before the
  // first of them ran.
  if (AdWrapperInitialized() || _data.AdvertisingType == AdvertisingType::Editor) return;
  const OnlineSettings& settings = _container.NetRoot()->Settings();
  // The bridge needs both the service's consent and a suitable region, and then goes before the
  // type that the service named.
  const bool isBridged = _data.YandexEnabled && _isRegionSuitableForBridge;
  switch (isBridged ? AdvertisingType::Yandex : _data.AdvertisingType) {
    case AdvertisingType::Yandex:
      _advertising = std::make_unique<BridgedAdNetwork>(settings);
      break;
    case AdvertisingType::Fyber:
      _advertising = std::make_unique<PlacementAdNetwork>(settings, *_container.UserData());
      break;
    default:
      _advertising = std::make_unique<CachingAdNetwork>(settings);
  }
  // Bound before Init, so that events raised during Init are heard.
  _advertising->Happened.Add(Engine::Delegate<AdEvent, bool>::Bind<&AdvertisingController::OnHappened>(this));
  _advertising->Init(_data.BannerEnabled, _data.InterstitialEnabled, _data.RewardedVideoEnabled);
  // The subscription in Init tells only changes, so a new network has to be given the present
  // state once.
  if (AdWrapperInitialized()) _advertising->UpdateConnectionStatus(_container.NetRoot()->HasInternetConnection());
  if (_data.BannerEnabled) ShowBanner(false);
}

// The routine is bound to _life, which is why the function may use `this` without a check of its
// own.
void AdvertisingController::After(float seconds, void (AdvertisingController::*then)()) {
  Engine::Application::Current().Routines().Start(
      WaitForSecondsRealtimeAndExecuteEnumerator(seconds, [this, then] { (this->*then)(); }), _life.Ref());
}

bool AdvertisingController::IsAdsActive() const { return PrefsManager::I().IsAdsActive.Get(); }
void AdvertisingController::SetAdsActive(bool isActive) {
  if (isActive == IsAdsActive()) return;
  // Must come before the setting is stored, because HideBanner does nothing once adverts are off.
  if (!isActive) HideBanner(false);
  PrefsManager::I().IsAdsActive.Set(isActive);
}

void AdvertisingController::OnInternetConnectionStatusChanged(bool connected) {
  if (AdWrapperInitialized()) _advertising->UpdateConnectionStatus(connected);
}

// --- Events of the advert network

void AdvertisingController::OnHappened(AdEvent event, bool isFinished) {
  IAnalyticsReporter& analytics = *_container.AnalyticsReporter();
  const double now = Engine::Time::Real();
  switch (event) {
    case AdEvent::BannerLoaded:
      return ShowBanner(false);
    case AdEvent::BannerShowed:
      SetBannerShown(true);
      return analytics.SendBannerShow();
    case AdEvent::BannerOpened:
      return analytics.SendBannerClick();
    case AdEvent::InterstitialOpened:
    case AdEvent::SkipableVideoOpened:
      // The first time starts the delay until the next interstitial, the second measures how long
      // this one was open.
      _lastShowedTime = _interstitialShowTime = now;
      return ActivatePause(true);
    case AdEvent::InterstitialClosed:
    case AdEvent::SkipableVideoClosed:
      // The world runs again before the waiting caller and the listeners are called.
      ActivatePause(false);
      Continue();
      OnInterstitialClose.Raise();
      return analytics.SendInterstitialFinished(float(now - _interstitialShowTime));
    case AdEvent::InterstitialClicked:
      return analytics.SendInterstitialClick();
    case AdEvent::AdNotShown:
      // No interstitial opened, so there is no pause to end, but the caller still has to go on.
      return Continue();
    case AdEvent::RewardedVideoLoadeded:
      return OnRewardVideoLoad.Raise();
    case AdEvent::RewardedVideoShown:
      _rewardedVideoShowTime = now;
      ActivatePause(true);
      return OnRewardVideoShown.Raise();
    case AdEvent::RewardedVideoWatched:
      ActivatePause(false);
      return OnRewardVideoWatch.Raise();
    case AdEvent::RewardedVideoClosed:
      Continue();
      ActivatePause(false);
      return OnRewardVideoClosed.Raise();
    case AdEvent::RewardedVideoFinished:
      // May follow RewardedVideoClosed, which has ended the pause already; releasing it again
      // changes nothing.
      ActivatePause(false);
      analytics.SendRewardedVideoFinished(isFinished, float(now - _rewardedVideoShowTime));
      return OnRewardVideoFinished.Raise(isFinished);
    case AdEvent::RewardedVideoClicked:
      return analytics.SendRewardedVideoClick();
    default:
      return;
  }
}

// --- Banner

int AdvertisingController::BannerHeight() const { return _isBannerShown ? Ads().BannerHeight() : 0; }
void AdvertisingController::SetBannerShown(bool isShown) {
  _isBannerShown = isShown;
  OnBannerAppearingChanged.Raise();
}
void AdvertisingController::ShowBanner(bool forced) {
  if (!AdWrapperInitialized() || !IsAdsActive()) return;
  // Without force the banner counts as shown only when the network raises BannerShowed.
  if (_advertising->ShowBanner(forced) && forced) SetBannerShown(true);
}
void AdvertisingController::HideBanner(bool preventToShow) {
  if (!AdWrapperInitialized() || !IsAdsActive()) return;
  _advertising->HideBanner(preventToShow);
  SetBannerShown(false);
}

// --- Interstitials. A caller that waits for the end of one is called exactly once.

void AdvertisingController::Continue(std::function<void()> next) {
  // The stored function is taken out before it is called, so it can ask for another interstitial
  // and store a new one without losing it. A caller that was still waiting when `next` arrives is
  // called now.
  if (const auto waiting = std::exchange(_callback, std::move(next))) waiting();
}

void AdvertisingController::TurnOnInterstitial() {
  // Only the first call with adverts on sets the time, so the first interstitial also has to wait
  // the full delay.
  if (!IsAdsActive() || std::exchange(_isGameStarted, true)) return;
  _lastShowedTime = Engine::Time::Real();
}

int AdvertisingController::InterstitialDelay() const {
  // GameInjected is asked first, and without a game the longer survival delay holds.
  const GameData* game = _container.GameInjected() ? _container.GameData() : nullptr;
  return game && game->IsCreative() ? DELAY_CREATIVE : DELAY_SURVIVAL;
}

// Calls `then` at once if no interstitial is due. In survival, with the last one at 1000 s, the
// next is due only after 1300 s have passed. With ignoreTimer neither the delay nor a shared game
// holds it back.
void AdvertisingController::ShowWithTimeCheckInterstitial(bool ignoreTimer, std::function<void()> then) {
  // The exchange stands first, so the request to skip one is used up even if another condition
  // refuses as well.
  const bool isRefused =
      std::exchange(_ignoreShowingNextInterstitial, false) || _forceDisableInterstitial || !_isGameStarted;
  // Gives a network that could not be made earlier another chance. If its making is put off, this
  // call still goes on without an advert.
  if (!isRefused) StartNetwork();
  const bool isTime =
      ignoreTimer || (!_isPeer2Peer && Engine::Time::Real() - _lastShowedTime > double(InterstitialDelay()));
  if (isRefused || !AdWrapperInitialized() || !IsAdsActive() || !isTime) {
    if (then) then();
    return;
  }
  Continue(std::move(then));
  // Nothing was ready, so no event will come and the caller is released here. Otherwise it waits
  // for a closing event or AdNotShown.
  if (!ShowAnyInterstitial()) Continue();
}

// The request is reported even if nothing is ready. A skippable video goes before an interstitial.
bool AdvertisingController::ShowAnyInterstitial() {
  _container.AnalyticsReporter()->SendInterstitialRequest();
  if (_advertising->SkipableVideoReady())
    _advertising->ShowSkipableVideo();
  else if (_advertising->InterstitialReady())
    _advertising->ShowInterstitial();
  else
    return false;
  return true;
}

bool AdvertisingController::CanShowInterstitial() const {
  return !_forceDisableInterstitial && IsAdsActive() && AdWrapperInitialized() &&
         (_advertising->SkipableVideoReady() || _advertising->InterstitialReady());
}
bool AdvertisingController::ShowInterstitial(bool forced) {
  if (_forceDisableInterstitial || !AdWrapperInitialized()) return false;
  // With adverts off and no force the result is true although nothing is shown.
  return (!IsAdsActive() && !forced) || ShowAnyInterstitial();
}
void AdvertisingController::ShowInterstitial(std::function<void()> then) {
  if (!CanShowInterstitial()) {
    if (then) then();
    return;
  }
  Continue(std::move(then));
  if (!ShowAnyInterstitial()) Continue();
}

// --- Videos

bool AdvertisingController::ShowRewardVideo() {
  if (!AdWrapperInitialized() || _isPeer2Peer) return false;
  // Reported before the check for a ready video, so that requests that could not be met are
  // counted too.
  _container.AnalyticsReporter()->SendRewardedVideoRequest();
  if (!CanShowRewardVideo()) return false;
  _advertising->ShowRewardedVideo();
  return true;
}

// --- The world and the program

void AdvertisingController::ActivatePause(bool isActive) {
  // At most one pause is held: a second start keeps the first, and one release ends it however
  // many events asked for it.
  if (!isActive)
    _pause.Release();
  else if (_container.VantorEvents() && !_pause)
    _pause = _container.VantorEvents()->Pause("an advert");
}

// Ends the pause when the program comes back, because news of the advert's end may have been lost meanwhile.
void AdvertisingController::ApllicationPaused(bool isPaused) {
  if (!isPaused) ActivatePause(false);
}
void AdvertisingController::ApplicationFocused(bool hasFocus) {
  if (hasFocus && AdWrapperInitialized()) _advertising->OnResume();
}

void AdvertisingController::SetPeer2PeerGame(bool isPeer2Peer) {
  _isPeer2Peer = isPeer2Peer;
  if (isPeer2Peer) {
    // True asks the network to keep the banner hidden even if a new one is loaded; the forced
    // ShowBanner below lifts that.
    HideBanner(true);
    // Only the host counts down, and a countdown that already runs is kept and not started over.
    if (Ads().IsAvailable() && IsHost(_container) && !_commercialBreak.IsRunning())
      _commercialBreak = Engine::Application::Current().Routines().Start(StartCommercialBreakRoutine(), _life.Ref());
  } else {
    ShowBanner(true);
    _commercialBreak.Stop();
  }
  OnRewardVideoClosed.Raise();  // buttons that offer videos check whether there is one
}

// Counts down to a break again and again while this is the host, which is checked only between
// rounds. With 600 s the first second leaves 599; listeners hear 60, 30 and then each number from
// 10 to 0. With a timeout of 60 the first value is 59, so 60 is not told.
Engine::Routine AdvertisingController::StartCommercialBreakRoutine() {
  while (IsHost(_container)) {
    int remaining = _data.Peer2PeerAdsTimeoutInSeconds;
    // A timeout of zero or less would make the inner loop end without waiting, and the outer one
    // would spin.
    if (remaining < 1) remaining = DefaultPeer2PeerAdsTimeoutInSeconds;
    while (--remaining >= 0) {
      co_await Engine::Seconds(1);
      if (remaining == 60 || remaining == 30 || remaining <= 10) CommercialBreakComes.Raise(remaining);
    }
  }
}

}  // namespace Qel::Quarvo
