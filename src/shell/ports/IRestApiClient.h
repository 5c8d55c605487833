// The game's account at its online service, and what that service offers. Main thread.
//
// Every call answers later, in the Events step of a frame, with exactly one of its two functions; only an answer that
// is still known comes inside the call, before the caller holds the request. Answers outlive screens, worlds and the
// menu: hold a Ref to what you touch, never `this`. An empty answer is possible wherever a list or a text is expected.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "shell/records/ServiceAnswers.h"

namespace Qel::Quarvo {

// How a call ended, besides the status of the service itself.
inline constexpr int64_t RestFromCache = 304;    // worked, without asking the service
inline constexpr int64_t RestUnreachable = 666;  // no service, no connection, time-out, or an answer without sense
inline constexpr int64_t RestCancelled = 777;

class IRestRequest {
 public:
  virtual ~IRestRequest() = default;
  virtual void Cancel() = 0;  // its failure function then gets RestCancelled; does nothing after the answer
  virtual bool IsDone() const = 0;
};
using RestRequest = std::shared_ptr<IRestRequest>;  // never null; letting go of it cancels nothing

template <class Answer>
using RestAnswer = std::function<void(int64_t status, const Answer&)>;
using RestDone = std::function<void(int64_t status)>;
using RestFailure = std::function<void(int64_t status, const ErrorViewModel&)>;  // with errors only for status 400

struct CoinGrant {
  enum class Kind : int32_t { RequestCoinsForVideoAds, RequestCoins };
  std::string TransactionId;  // the same one when it is asked for again
  Kind Type = Kind::RequestCoins;
  int32_t Coins = 0;
};

class IRestApiClient {
 public:
  virtual ~IRestApiClient() = default;

  virtual int RequestTimeout() const { return 15; }  // s; the longest a spinner turns
  virtual void InvalidateCache() = 0;

  virtual RestRequest RequestCoins(RestAnswer<CoinsViewModel> done, RestFailure failed) = 0;
  virtual RestRequest RequestToAddCoins(const CoinGrant& grant, RestAnswer<CoinsViewModel> done,
                                        RestFailure failed) = 0;
  virtual RestRequest RequestCoinsForQuests(std::span<const int32_t> questIds, RestAnswer<CoinsViewModel> done,
                                            RestFailure failed) = 0;
  virtual RestRequest RequestDailyReward(RestAnswer<DailyRewardViewModel> done, RestFailure failed) = 0;
  virtual RestRequest ClaimDailyReward(RestAnswer<CoinsViewModel> done, RestFailure failed) = 0;

  virtual RestRequest RequestShopItems(RestAnswer<ItemsShopViewModel> done, RestFailure failed, bool updateCache) = 0;
  virtual RestRequest BuyItem(int64_t offerId, RestAnswer<CoinsViewModel> done, RestFailure failed) = 0;
  virtual RestRequest RequestSkins(RestAnswer<SkinsViewModel> done, RestFailure failed, bool updateCache) = 0;
  virtual RestRequest BuySkin(const ShopSkin& skin, RestAnswer<CoinsViewModel> done, RestFailure failed) = 0;

  virtual RestRequest RequestSocialInfo(RestAnswer<SocialViewModel> done, RestFailure failed, bool updateCache) = 0;
  virtual RestRequest RequestRateUs(RestAnswer<RateUsViewModel> done, RestFailure failed, bool updateCache) = 0;
  virtual RestRequest RequestMultiplayerVisibility(RestAnswer<MultiplayerVisibilityViewModel> done, RestFailure failed,
                                                   bool updateCache) = 0;
  virtual RestRequest RequestAdvertising(RestAnswer<AdvertisingViewModel> done, RestFailure failed,
                                         bool updateCache) = 0;
  virtual RestRequest RequestSeasonEvents(RestAnswer<SeasonEventsViewModel> done, RestFailure failed,
                                          bool updateCache) = 0;
  virtual RestRequest RequestPromo(RestAnswer<PromoViewModel> done, RestFailure failed, bool updateCache) = 0;
  virtual RestRequest RequestVersionState(RestAnswer<VersionStateViewModel> done, RestFailure failed,
                                          bool updateCache) = 0;
  virtual RestRequest RequestNews(int32_t newsId, RestAnswer<NewsViewModel> done, RestFailure failed,
                                  bool updateCache) = 0;

  virtual RestRequest UpdatePlayerName(const std::string& name, RestDone done, RestFailure failed) = 0;
  virtual RestRequest RequestNames(RestAnswer<NicknamesViewModel> done, RestFailure failed) = 0;
  virtual RestRequest UpdateAuthorization(const std::string& gameServicesId, RestAnswer<LoginViewModel> done,
                                          RestFailure failed) = 0;
  virtual void WorldLiked(const std::string& worldId, RestDone done) = 0;
};

}  // namespace Qel::Quarvo
