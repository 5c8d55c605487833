// An advert network that loads interstitials and videos itself, one of each at a time, and waits twice as long after
// each failure. Banners come by themselves.
#pragma once

#include "services/adverts/AdNetwork.h"

namespace Qel::Quarvo {

class CachingAdNetwork final : public AdNetwork {
 public:
  using AdNetwork::AdNetwork;

  Quarvo::AdvertisingType AdvertisingType() const override { return Quarvo::AdvertisingType::Appodeal; }
  bool BannerReady() const override { return _ads->IsReady(Kind::Banner); }
  void Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) override;
  bool ShowBanner(bool forced) override;
  void HideBanner(bool preventToShow) override;
  void UpdateConnectionStatus(bool connected) override;
  void OnResume() override;  // shows the banner again, which some systems drop in the background

 private:
  struct Cache {
    int PowerOfTwo = 1;
    bool IsPending = false;
  };
  void OnSign(Kind kind, Sign sign) override;
  void Load(Kind kind, bool onFail);

  Cache _interstitialCache, _rewardedVideoCache;
  bool _isBannerShown = false;
};

}  // namespace Qel::Quarvo
