// Gets banners and interstitials through AdBridge, while there is an internet connection. It has no videos.
#pragma once

#include <optional>
#include <vector>

#include "services/adverts/AdBridge.h"
#include "services/adverts/AdNetwork.h"

namespace Qel::Quarvo {

class BridgedAdNetwork final : public AdNetwork {
 public:
  explicit BridgedAdNetwork(const OnlineSettings& settings) : AdNetwork(settings), _bridge(_ads) {}

  Quarvo::AdvertisingType AdvertisingType() const override { return Quarvo::AdvertisingType::Yandex; }
  bool BannerReady() const override { return _isBannerReady; }
  bool InterstitialReady() const override { return _isInitialized && _bridge.InterstitialReady(); }
  bool VideoReady() const override { return false; }
  void Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) override;
  bool ShowBanner(bool forced) override;
  void HideBanner(bool preventToShow) override;
  void ShowInterstitial() override;
  void ShowRewardedVideo() override {}
  void UpdateConnectionStatus(bool connected) override;

 private:
  void OnSign(Kind kind, Sign sign) override;
  void Activate();
  void Deactivate();
  void PrepareInterstitial();

  AdBridge _bridge;
  std::vector<Engine::Subscription> _heard;  // to events of the bridge, while there is a connection
  bool _isBannerReady = false;
  std::optional<AdEvent> _interstitialEnd;  // tells that the interstitial that was asked for is over
};

}  // namespace Qel::Quarvo
