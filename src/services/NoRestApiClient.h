// The client of a game without an online service: every call fails with RestUnreachable in the next frame.
#pragma once

#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class NoRestApiClient : public IRestApiClient {
 public:
  void InvalidateCache() override {}

  RestRequest RequestCoins(RestAnswer<CoinsViewModel>, RestFailure failed) override { return Refuse(failed); }
  RestRequest RequestToAddCoins(const CoinGrant&, RestAnswer<CoinsViewModel>, RestFailure failed) override {
    return Refuse(failed);
  }
  RestRequest RequestCoinsForQuests(std::span<const int32_t>, RestAnswer<CoinsViewModel>, RestFailure failed) override {
    return Refuse(failed);
  }
  RestRequest RequestDailyReward(RestAnswer<DailyRewardViewModel>, RestFailure failed) override {
    return Refuse(failed);
  }
  RestRequest ClaimDailyReward(RestAnswer<CoinsViewModel>, RestFailure failed) override { return Refuse(failed); }
  RestRequest RequestShopItems(RestAnswer<ItemsShopViewModel>, RestFailure failed, bool) override {
    return Refuse(failed);
  }
  RestRequest BuyItem(int64_t, RestAnswer<CoinsViewModel>, RestFailure failed) override { return Refuse(failed); }
  RestRequest RequestSkins(RestAnswer<SkinsViewModel>, RestFailure failed, bool) override { return Refuse(failed); }
  RestRequest BuySkin(const ShopSkin&, RestAnswer<CoinsViewModel>, RestFailure failed) override {
    return Refuse(failed);
  }
  RestRequest RequestSocialInfo(RestAnswer<SocialViewModel>, RestFailure failed, bool) override {
    return Refuse(failed);
  }
  RestRequest RequestRateUs(RestAnswer<RateUsViewModel>, RestFailure failed, bool) override { return Refuse(failed); }
  RestRequest RequestMultiplayerVisibility(RestAnswer<MultiplayerVisibilityViewModel>, RestFailure failed,
                                           bool) override {
    return Refuse(failed);
  }
  RestRequest RequestAdvertising(RestAnswer<AdvertisingViewModel>, RestFailure failed, bool) override {
    return Refuse(failed);
  }
  RestRequest RequestSeasonEvents(RestAnswer<SeasonEventsViewModel>, RestFailure failed, bool) override {
    return Refuse(failed);
  }
  RestRequest RequestPromo(RestAnswer<PromoViewModel>, RestFailure failed, bool) override { return Refuse(failed); }
  RestRequest RequestVersionState(RestAnswer<VersionStateViewModel>, RestFailure failed, bool) override {
    return Refuse(failed);
  }
  RestRequest RequestNews(int32_t, RestAnswer<NewsViewModel>, RestFailure failed, bool) override {
    return Refuse(failed);
  }
  RestRequest UpdatePlayerName(const std::string&, RestDone, RestFailure failed) override { return Refuse(failed); }
  RestRequest RequestNames(RestAnswer<NicknamesViewModel>, RestFailure failed) override { return Refuse(failed); }
  RestRequest UpdateAuthorization(const std::string&, RestAnswer<LoginViewModel>, RestFailure failed) override {
    return Refuse(failed);
  }
  void WorldLiked(const std::string&, RestDone) override {}

 private:
  static RestRequest Refuse(RestFailure& failed);
};

}  // namespace Qel::Quarvo
