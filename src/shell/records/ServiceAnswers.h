// What the online services answer to the game. Members that the service left out, or gave as null, have the values
// below: any list and any text may be empty.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kitlo/enums/SystemLanguage.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/net/TcpHeader.h"
#include "shell/records/SharedContent.h"
#include "shell/records/ShopRecords.h"

namespace Qel::Quarvo {

// --- Errors

QEL_ENUM(ErrorCode, int32_t, UndefinedException = -1, None = 0, NotFound = 1, NotEnoughCoins = 2, AlreadyBought = 3,
         SearchStringIsEmpty = 4, TransactionTypeIsNotSupported = 5, TransactionHasBeenAlreadyCompleted = 6,
         UserNotFound = 7, EmptyIp = 8, ConfigNotFound = 9, EmptyWorldId = 10, EmptyWorldName = 11,
         EmptyIconDigest = 12, UserWasBanned = 13, InvalidWorldId = 14, WorldNameBlacklisted = 15,
         InvalidWorldSize = 16, WorldIsTooBig = 17, CannotCreateUserIdentity = 18, InvalidUsernameOrPassword = 19,
         WrongCategory = 20, WorldNotFound = 21, ProviderNotSupported = 22, DailyRewardWasAlreadyTaken = 25,
         NotAvailableForSlaveMode = 26, UnsupportedWorldType = 27, SshError = 28, EmptyVersion = 29,
         InvalidVersion = 30, EmptyTransactionId = 31, InvalidTransactionType = 32, EmptyLogin = 33, EmptyPassword = 34,
         EmptyClientId = 35, EmptyProtocolVersion = 36, EmptyClone = 37, EmptyProvider = 38, EmptyProviderKey = 39,
         EmptyMultiplayerType = 40, EmptyQuestIds = 43, EmptyCategory = 44, NoBlueprintsForUnlock = 45,
         InternalServerError = -2147483648, InvalidFurnitureId = -2147483647, FurnitureNotFound = -2147483646,
         UnsupportedFurnitureType = -2147483645, EmptyFurnitureName = -2147483644, BlueprintNotFound = -2147483643,
         EmptyBlueprintName = -2147483642, PublishFailed = -2147483641)

struct ApiError {
  Quarvo::ErrorCode ErrorCode{};  // other values than the named ones do occur
  std::string ExtraMessage;

  std::string ToString() const;
};
struct ErrorViewModel {
  std::vector<ApiError> Errors;

  bool Has(ErrorCode code) const;
  std::string ToString() const;  // for logs
};

// --- Texts by language

struct LocalizedString {
  KitloCore::SystemLanguage Language{};
  std::string Value;
};
using LocalizedStrings = std::vector<LocalizedString>;
std::string_view TextIn(const LocalizedStrings& texts, KitloCore::SystemLanguage language);   // empty: none
std::string_view TextFor(const LocalizedStrings& texts, KitloCore::SystemLanguage language);  // else the English one

// --- Account

struct CoinsViewModel {
  static constexpr int32_t UNKNOWN = -1;  // an empty answer

  int32_t Coins = UNKNOWN;  // the balance after the operation, not a change
};

struct TokenViewModel {
  std::string Token;
};
struct LoginViewModel : TokenViewModel {
  std::string UserName, Role;
  CoinsViewModel Coins;
};
struct RegisterViewModel : LoginViewModel {
  std::string Login, Password;
};

struct DailyRewardViewModel {
  bool CanClaim = false;
  int32_t CurrentDay = 0;        // from 1; today's reward is Rewards[(CurrentDay - 1) % size]
  int64_t TimeLeft = 0;          // until the next claim; 100 ns
  std::vector<int32_t> Rewards;  // coins
};

struct NicknamesViewModel {
  std::vector<std::string> Nicknames;
};

// --- Settings and the menu

struct SocialViewModel {
  std::string FacebookUri, TwitterUri, InstagramUri, RedditUri, QuoraUri, YoutubeUri, VkUri, ForumUri, WikiUri,
      WebsiteUri, SupportUri, PublisherUri;
};
struct RateUsViewModel {
  LocalizedStrings RateUsUrls;
};

struct MultiplayerVisibilityViewModel {
  bool SpectatorEnabled = false, SnowballFightEnabled = false, EggWarsEnabled = false, BedWarsEnabled = false,
       Peer2PeerEnabled = false, SkyWarsEnabled = false, WeaponFightEnabled = false;
};

QEL_ENUM(AdvertisingType, int32_t, AdMob = 0, Appodeal = 1, Editor = 2, Yandex = 3, Fyber = 4)
struct AdvertisingViewModel {
  Quarvo::AdvertisingType AdvertisingType{};
  bool BannerEnabled = false, InterstitialEnabled = false, RewardedVideoEnabled = false, YandexEnabled = false;
  int32_t Reward = 0;                        // coins for one video
  int32_t Peer2PeerAdsTimeoutInSeconds = 0;  // below 1: not set
};

struct SeasonEventsViewModel {
  KitloCore::SeasonEventType EventType{};
  int64_t EventEndDate = 0;  // UTC ticks
};
struct VersionStateViewModel {
  KitloCore::VersionState VersionState{};
};

struct Promo {
  std::string Name, ImageUri, IconUri, ShopUri;
};
struct PromoViewModel {
  std::vector<Promo> PromoDatas;
};

class ClassNameAttribute {  // type name of a record, for storage that mixes several types
 public:
  constexpr explicit ClassNameAttribute(std::string_view className) : _className(className) {}
  constexpr std::string_view ClassName() const { return _className; }

 private:
  std::string_view _className;
};

struct NewsViewModel {
  static constexpr ClassNameAttribute CLASS_NAME{"NewsViewModel"};

  int32_t Id = 0;  // a higher number is newer
  std::string ImageUri;
  LocalizedStrings Subject, Content, NewsUri;
  std::vector<uint8_t> Image;  // from the stored picture, not from the service
};

// --- Shops

struct ItemsShopViewModel {
  std::vector<ShopItem> Items;
};
struct SkinsViewModel {
  std::vector<ShopSkin> Skins;
};

// --- Shared content and games with others

QEL_ENUM(TabPanel, int32_t, None = 0, SharedWorlds = 1, SharedBlueprints = 2, Furniture = 3)
struct TabCategory {
  int64_t Id = 0;
  std::string Category;  // of SharedEditModel and of SharedBlueprintInfo
  LocalizedStrings Localization;
  std::string IconUri, IconDigest;
  int32_t SortingOrder = 0;
  bool Disabled = false;  // drawn half transparent, can be chosen all the same
};
struct TabCategoriesViewModel {
  std::vector<TabCategory> Categories;
};

struct MultiplayerHostViewModel {
  std::string Host;
  int32_t Port = 0;
  KitloCore::MultiplayerType MultiplayerType{};
};
struct WorldOnline {
  int64_t WorldId = 0;
  int32_t Online = 0;  // players
};
struct MultiplayerOnlineViewModel {
  std::vector<WorldOnline> Onlines;

  int32_t PlayersIn(const std::string& worldId) const;  // a SharedInfo::UniqeId
};
struct BenchmarkViewModel {
  std::vector<SharedWorldInfo> Worlds;
};
struct AllBlueprintsIdsViewModel {
  std::vector<int64_t> Ids;
};
struct UnlockBlueprintViewModel {
  std::optional<SharedBlueprintInfo> Blueprint;
};
struct CacheInfoViewModel {
  int32_t Version = 0;  // -1: made from an archive on this device
  std::string Digest, Url, DisabledCategoryTabs, EnabledCategoryTabs;
};

struct UploadInitializeViewModel {
  std::string Id, Name, FolderName;
  std::string ServerUrl;  // empty: the content server of the configuration
};
struct UploadSharedWorldInitializeViewModel : UploadInitializeViewModel {};
struct UploadFurnitureInitializeViewModel : UploadInitializeViewModel {};

}  // namespace Qel::Quarvo
