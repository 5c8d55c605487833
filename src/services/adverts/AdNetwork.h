// Base class of the advert networks: holds the system's port for adverts and brings its news to the main thread.
#pragma once

#include <functional>
#include <memory>

#include "engine/frame/Life.h"
#include "engine/platform/ports/IAds.h"
#include "services/adverts/IAdvertising.h"
#include "shell/records/OnlineSettings.h"

namespace Qel::Quarvo {

// A derived class supplies OnSign and calls Allow or StartPort from its Init. Until then
// Initialized is false and no kind is allowed.
class AdNetwork : public IAdvertising {
 public:
  using Kind = Engine::IAds::Kind;
  using Sign = Engine::IAds::Sign;

  explicit AdNetwork(const OnlineSettings& settings);

  bool Initialized() const override { return _isInitialized; }
  bool Active() const override { return _isActive; }
  bool PreventToShow() const override { return _preventToShow; }
  // A kind that was not allowed is never ready here, even if the port has an advert for it.
  bool InterstitialReady() const override { return _isInterstitialAllowed && _ads->IsReady(Kind::Interstitial); }
  bool VideoReady() const override { return _isRewardedAllowed && _ads->IsReady(Kind::Rewarded); }
  void ShowInterstitial() override;
  void ShowRewardedVideo() override;

 protected:
  // Called on the main thread, either within the port's event or later from a posted function.
  virtual void OnSign(Kind kind, Sign sign) = 0;
  void Raise(AdEvent event, bool isFinished = false) { Happened.Raise(event, isFinished); }
  void RaiseVideoEnd(bool isFinished);
  // Also marks the network as initialized, without touching the port; StartPort does both.
  void Allow(bool banner, bool interstitial, bool rewarded);
  void StartPort(bool banner, bool interstitial, bool rewarded, const std::string& userId = {});
  void After(float seconds, std::function<void()> then);  // real time; does nothing once this is destroyed

  // Kept by reference, so the settings must outlive the network.
  const OnlineSettings& _settings;
  const std::shared_ptr<Engine::IAds> _ads;
  bool _isInitialized = false, _isBannerAllowed = false, _isInterstitialAllowed = false, _isRewardedAllowed = false;
  bool _isActive = false, _preventToShow = false;

 private:
  Engine::Subscription _signs;
  // Handed out to posted functions and timers, which ask it whether this object still exists.
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
