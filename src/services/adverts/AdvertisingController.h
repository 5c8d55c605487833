// Asks the service which adverts there are, gets them through one of the networks, and tells the game about them. See
// IAdvertisingController. Without a port that has adverts nothing is asked and nothing is made.
#pragma once

#include <memory>
#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Hold.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "services/adverts/IAdvertising.h"
#include "shell/ports/IAdvertisingController.h"

namespace Qel::Quarvo {

class IServiceLocator;

class AdvertisingController final : public IAdvertisingController {
 public:
  static constexpr int DefaultPeer2PeerAdsTimeoutInSeconds = 600;  // between two breaks for adverts in shared games
  static constexpr int RepeatFailedRequestForAdsDataAfterSecs = 30;
  static constexpr int InitDefaultAdIfSomethingWentWrongAfterSecs = 60;  // the service has not answered by then

  explicit AdvertisingController(IServiceLocator& container) : _container(container) {}
  ~AdvertisingController() override;

  void Init(bool banner, bool interstitial, bool skippable, bool rewarded) override;
  bool IsAdsActive() const override;
  void SetAdsActive(bool isActive) override;
  void ApllicationPaused(bool isPaused) override;
  void ApplicationFocused(bool hasFocus) override;
  void SetPeer2PeerGame(bool isPeer2Peer) override;

  bool IsBannerEnabled() const override { return AdWrapperInitialized() && _data.BannerEnabled; }
  bool IsBannerShown() const override { return _isBannerShown; }
  int BannerHeight() const override;
  void ShowBanner(bool forced) override;
  void HideBanner(bool preventToShow) override;

  void TurnOnInterstitial() override;
  void SkipShowingNextInterstitial() override { _ignoreShowingNextInterstitial = true; }
  void SetForceDisableInterstitial(bool isDisabled) override { _forceDisableInterstitial = isDisabled; }
  bool ForceDisableInterstitial() const override { return _forceDisableInterstitial; }
  bool IsInterstitialEnabled() const override { return AdWrapperInitialized() && _data.InterstitialEnabled; }
  void ShowWithTimeCheckInterstitial(bool ignoreTimer, std::function<void()> then) override;
  bool CanShowInterstitial() const override;
  bool ShowInterstitial(bool forced) override;
  void ShowInterstitial(std::function<void()> then) override;

  bool IsRewardedVideoEnabled() const override { return AdWrapperInitialized() && _data.RewardedVideoEnabled; }
  bool IsRewardedVideoReady() const override {
    return AdWrapperInitialized() && !_isPeer2Peer && _advertising->VideoReady();
  }
  bool CanShowRewardVideo() const override { return IsRewardedVideoReady() && _advertising->CanShowRewardedVideo(); }
  bool ShowRewardVideo() override;
  int RewardCost() const override { return _data.Reward; }

  void ActivatePause(bool isActive);  // pauses the world while an advert is shown

  // The bridge network is preferred in its own region. The game does not find out the player's region by itself.
  struct RegionData {
    std::string country_code, country_name;
  };
  void SetRegion(const RegionData& region) { _isRegionSuitableForBridge = region.country_code == "RU"; }
  bool IsRegionSuitableForBridge() const { return _isRegionSuitableForBridge; }

  void SetTestMode(bool isOn) { _isTestMode = isOn; }  // in test mode the network is made at once
  bool IsTestMode() const { return _isTestMode; }

  bool AdWrapperInitialized() const { return _advertising && _advertising->Initialized(); }
  AdvertisingType BaseType() const { return _data.AdvertisingType; }      // the network that the service wants
  const IAdvertising* Advertising() const { return _advertising.get(); }  // the network in use, or null

 private:
  void RequestData(bool isFirst);
  void RequestDataAgain();
  void OnAdvertisingDataReceived(const AdvertisingViewModel& data);
  void StartNetwork();
  void ChooseNetwork();
  void OnHappened(AdEvent event, bool isFinished);
  void OnInternetConnectionStatusChanged(bool connected);
  void SetBannerShown(bool isShown);
  bool ShowAnyInterstitial();
  void Continue(std::function<void()> next = {});  // calls the function that waits; `next` waits from now on
  Engine::Routine StartCommercialBreakRoutine();
  int InterstitialDelay() const;  // s between two interstitials
  void After(float seconds, void (AdvertisingController::*then)());

  IServiceLocator& _container;
  std::unique_ptr<IAdvertising> _advertising;
  AdvertisingViewModel _data;
  bool _isInitialized = false, _isGameStarted = false, _isPeer2Peer = false, _isBannerShown = false;
  bool _ignoreShowingNextInterstitial = false, _forceDisableInterstitial = false;
  bool _isRegionSuitableForBridge = false, _isTestMode = false;
  double _lastShowedTime = 0, _interstitialShowTime = 0, _rewardedVideoShowTime = 0;  // real time, s
  std::function<void()> _callback;
  Engine::Hold _pause;
  Engine::RunRef _commercialBreak;
  Core::Subscriptions _subscriptions;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
