// The game's account at its online service, and what that service offers. Main thread.
//
// Every call answers later, in the Events step of a frame, with exactly one of its two functions; only an answer that
// is still known comes inside the call, before the caller holds the request. Answers outlive screens, worlds and the
// menu: hold a Ref to what you touch, never `this`. An answer is good during the call; an empty one is possible, with
// empty lists and texts, and CoinsViewModel::UNKNOWN. Without a service every call fails in the next frame.
//
//   _container.RestApiClient()->BuyItem({.Id = offer.Id}, [](int64_t, const CoinsViewModel& now) {...}, {});
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "shell/records/ServiceAnswers.h"
#include "shell/records/ServiceRequests.h"

namespace Qel::Quarvo {

inline constexpr int64_t RestFromCache = 304;  // the status of a call that worked without asking the service

// A call to the online service, as its caller holds it.
class IRESTApiRequest {
 public:
  virtual ~IRESTApiRequest() = default;
  virtual void Cancel() = 0;  // its failure function then gets AbortedErrorCode; does nothing after the answer
  virtual bool IsDone() const = 0;
  virtual bool Cached() const { return false; }  // answered from the cache

  // The same call anew, for IRestApiClient::ProcessRequest. This one ends without a word, and what is asked of it from
  // then on is asked of the new one. Null: it has its answer, or cannot be repeated.
  virtual std::shared_ptr<IRESTApiRequest> Clone() { return nullptr; }
};
using RestRequest = std::shared_ptr<IRESTApiRequest>;  // never null; letting go of it cancels nothing

template <class Answer>
using RestAnswer = std::function<void(int64_t status, const Answer&)>;
using RestDone = std::function<void(int64_t status)>;
using RestFailure = std::function<void(int64_t status, const ErrorViewModel&)>;  // with errors only for status 400

// Events of the player's account. IUserData knows it by then, and the calls that waited for it are still to come.
struct AccountEvents {
  Engine::Event<const RegisterViewModel&> Registered;
  Engine::Event<const std::string&> LoggedIn;  // with his role
  Engine::Event<> RegistrationFailed, LoginFailed;
};

// Calls that end in a bool keep their last answer; true asks the service again.
class IRestApiClient {
 public:
  // How a call ended, besides the status of the service itself.
  static constexpr int64_t HttpErrorCode = 666;  // no service, no connection, time-out, or an answer without sense
  static constexpr int64_t AbortedErrorCode = 777;

  virtual ~IRestApiClient() = default;

  virtual AccountEvents& Account() = 0;
  virtual int RequestTimeout() const { return 15; }  // s; the longest a spinner turns
  virtual void Init() {}                             // the server is another one now: the next call logs in there
  virtual void InvalidateCache() {}
  virtual void ProcessRequest(const RestRequest& /*clone*/) {}  // sends it

  // --- Account
  virtual RestRequest RequestNames(RestAnswer<NicknamesViewModel>, RestFailure failed) { return Refuse(failed); }
  virtual RestRequest UpdatePlayerName(const UserNameEditModel&, RestDone, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest UpdateAuthorization(const UpdateAuthorizationEditModel&, RestAnswer<LoginViewModel>,
                                          RestFailure failed) {
    return Refuse(failed);
  }

  // --- Coins and rewards
  virtual RestRequest RequestCoins(RestAnswer<CoinsViewModel>, RestFailure failed) { return Refuse(failed); }
  virtual RestRequest RequestToAddCoins(const CoinsEditModel&, RestAnswer<CoinsViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestCoinsForQuests(const QuestRewardsEditModel&, RestAnswer<CoinsViewModel>,
                                            RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestDailyReward(RestAnswer<DailyRewardViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest ClaimDailyReward(RestAnswer<CoinsViewModel>, RestFailure failed) { return Refuse(failed); }

  // --- Shops
  virtual RestRequest RequestShopItems(RestAnswer<ItemsShopViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest BuyItem(const ItemsShopBuyEditModel&, RestAnswer<CoinsViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestSkins(RestAnswer<SkinsViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest BuySkin(const SkinsBuyEditModel&, RestAnswer<CoinsViewModel>, RestFailure failed) {
    return Refuse(failed);
  }

  // --- Settings and the menu
  virtual RestRequest RequestSocialInfo(RestAnswer<SocialViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestRateUs(RestAnswer<RateUsViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestAdvertising(RestAnswer<AdvertisingViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestSeasonEvents(RestAnswer<SeasonEventsViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestPromo(RestAnswer<PromoViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestVersionState(RestAnswer<VersionStateViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestNews(int32_t /*newsId*/, RestAnswer<NewsViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }

  // --- Games with others
  virtual RestRequest RequestHost(const MultiplayerHostEditModel&, RestAnswer<MultiplayerHostViewModel>,
                                  RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestMultiplayerVisibility(RestAnswer<MultiplayerVisibilityViewModel>, RestFailure failed,
                                                   bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestMultiplayerOnline(RestAnswer<MultiplayerOnlineViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestBenchmark(RestAnswer<BenchmarkViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }

  // --- Shared worlds
  virtual RestRequest RequestTabCategories(TabPanel /*tabPanel*/, RestAnswer<TabCategoriesViewModel>,
                                           RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestWorlds(const SharedEditModel&, RestAnswer<SharedViewModel<SharedWorldInfo>>,
                                    RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest UploadSharedWorldInitialize(const UploadSharedWorldInitializeEditModel&,
                                                  RestAnswer<UploadSharedWorldInitializeViewModel>,
                                                  RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest UploadSharedWorldComplete(const UploadSharedWorldCompleteEditModel&, RestDone,
                                                RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest BanUser(const std::string& /*worldId*/, RestDone, RestFailure failed) { return Refuse(failed); }
  virtual RestRequest BanWorld(const std::string& /*worldId*/, RestDone, RestFailure failed) { return Refuse(failed); }

  // --- Shared building plans
  virtual RestRequest RequestBlueprints(const SharedEditModel&, RestAnswer<SharedViewModel<SharedBlueprintInfo>>,
                                        RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestAllBlueprintsIds(RestAnswer<AllBlueprintsIdsViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest RequestCacheInfo(RestAnswer<CacheInfoViewModel>, RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest BuyBlueprint(const BuyBlueprintsEditModel&, RestAnswer<CoinsViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest StoreBlueprints(const BuyBlueprintsEditModel&, RestAnswer<CoinsViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest BuyInstantBuildBlueprint(RestAnswer<CoinsViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest UnlockBlueprint(const std::string& /*category*/, RestAnswer<UnlockBlueprintViewModel>,
                                      RestFailure failed) {
    return Refuse(failed);
  }

  // --- Furniture
  virtual RestRequest RequestFurniture(const SharedEditModel&, RestAnswer<SharedViewModel<SharedFurnitureInfo>>,
                                       RestFailure failed, bool = false) {
    return Refuse(failed);
  }
  virtual RestRequest FurnitureDownloaded(const std::string& /*furnitureId*/, RestDone, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest FurnitureLiked(const std::string& /*furnitureId*/, RestDone, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest UploadFurnitureInitialize(const UploadFurnitureInitializeEditModel&,
                                                RestAnswer<UploadFurnitureInitializeViewModel>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest UploadFurnitureComplete(const UploadFurnitureCompleteEditModel&, RestDone, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest BanFurniture(const std::string& /*furnitureId*/, RestDone, RestFailure failed) {
    return Refuse(failed);
  }

  // --- Moderation; the text of the answer is for the moderator to read
  virtual RestRequest RequestSharedWorldInfo(int64_t /*worldId*/, RestAnswer<SharedWorldModerationInfoViewModel>,
                                             RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest SharedWorldUpdateName(int64_t /*worldId*/, const std::string& /*name*/, RestAnswer<std::string>,
                                            RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest SharedWorldUpdateScreenshot(const UpdateSharedWorldScreenshotEditModel&, RestAnswer<std::string>,
                                                  RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest PublishSharedWorld(const PublishSharedWorldEditModel&, RestAnswer<std::string>,
                                         RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest DisableSharedWorld(int64_t /*worldId*/, RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest ForceUpdateSharedWorlds(RestAnswer<std::string>, RestFailure failed) { return Refuse(failed); }
  virtual RestRequest RequestSharedBlueprintInfo(int64_t /*blueprintId*/,
                                                 RestAnswer<SharedBlueprintModerationInfoViewModel>,
                                                 RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestAllSharedBlueprintsInfo(RestAnswer<std::vector<SharedBlueprintModerationInfoViewModel>>,
                                                     RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest SharedBlueprintUpdateMetaData(const UpdateSharedBlueprintMetaDataEditModel&,
                                                    RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest SharedBlueprintUpdateScreenshot(const UpdateSharedBlueprintScreenshotEditModel&,
                                                      RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest PublishSharedBlueprint(const PublishSharedBlueprintEditModel&, RestAnswer<std::string>,
                                             RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest DisableSharedBlueprint(int64_t /*blueprintId*/, RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest ForceUpdateSharedBlueprints(RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest UpdateBlueprintsCache(const UpdateSharedBlueprintCacheEditModel&, RestAnswer<std::string>,
                                            RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest RequestFurnitureInfo(int64_t /*furnitureId*/, RestAnswer<FurnitureModerationInfoViewModel>,
                                           RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest FurnitureUpdateName(int64_t /*furnitureId*/, const std::string& /*name*/, RestAnswer<std::string>,
                                          RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest FurnitureUpdateSortingId(int64_t /*furnitureId*/, int32_t /*sortingId*/, RestAnswer<std::string>,
                                               RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest FurnitureUpdateScreenshot(const UpdateFurnitureScreenshotEditModel&, RestAnswer<std::string>,
                                                RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest PublishFurniture(const PublishFurnitureEditModel&, RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest DisableFurniture(int64_t /*furnitureId*/, RestAnswer<std::string>, RestFailure failed) {
    return Refuse(failed);
  }
  virtual RestRequest ForceUpdateFurniture(RestAnswer<std::string>, RestFailure failed) { return Refuse(failed); }

  // --- Told without waiting for an answer
  virtual void WorldDownloaded(const std::string& /*worldId*/, RestDone) {}
  virtual void WorldLiked(const std::string& /*worldId*/, RestDone) {}
  virtual void BlueprintDownloaded(const std::string& /*blueprintId*/, RestDone) {}
  virtual void BlueprintLiked(const std::string& /*blueprintId*/, RestDone) {}
  virtual void UpdateWordIconDigest(const std::string& /*worldId*/, const std::string& /*iconDigest*/) {}

 protected:
  virtual RestRequest Refuse(RestFailure failed) = 0;  // the answer of a call that cannot be made
};

}  // namespace Qel::Quarvo
