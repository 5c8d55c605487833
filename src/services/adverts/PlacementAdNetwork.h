// An advert network with one fixed place for each kind of advert, which it fills by itself. Only a banner that fails is
// asked for again, every 20 seconds.
#pragma once

#include "services/adverts/AdNetwork.h"

namespace Qel::Quarvo {

class IUserData;

class PlacementAdNetwork final : public AdNetwork {
 public:
  PlacementAdNetwork(const OnlineSettings& settings, const IUserData& user) : AdNetwork(settings), _user(user) {}

  Quarvo::AdvertisingType AdvertisingType() const override { return Quarvo::AdvertisingType::Fyber; }
  bool Active() const override { return _isInitialized; }
  bool BannerReady() const override { return _isBannerAllowed; }
  void Init(bool bannerAllowed, bool interstitialAllowed, bool rewardedVideoAllowed) override;
  bool ShowBanner(bool forced) override;
  void HideBanner(bool preventToShow) override;
  void UpdateConnectionStatus(bool connected) override;

 private:
  void OnSign(Kind kind, Sign sign) override;
  void ReloadBanner();

  const IUserData& _user;
  int _reloads = 0;  // counts reloads of the banner: only the last one goes on
  bool _isReloading = false;
};

}  // namespace Qel::Quarvo
