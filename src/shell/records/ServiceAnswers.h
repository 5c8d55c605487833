// What the online services answer to the game. Members that the service left out have the values below.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kitlo/enums/SystemLanguage.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/net/TcpHeader.h"
#include "shell/records/ShopRecords.h"

namespace Qel::Quarvo {

enum class ErrorCode : int32_t {
  UndefinedException = -1,
  None = 0,
  NotFound = 1,
  NotEnoughCoins = 2,
  AlreadyBought = 3
};

struct ApiError {
  Quarvo::ErrorCode ErrorCode{};  // other values than the named ones do occur
  std::string ExtraMessage;
};
struct ErrorViewModel {
  std::vector<ApiError> Errors;
};

struct LocalizedString {
  KitloCore::SystemLanguage Language{};
  std::string Value;
};

struct CoinsViewModel {
  int32_t Coins = 0;  // the balance after the operation, not a change
};

struct DailyRewardViewModel {
  bool CanClaim = false;
  int32_t CurrentDay = 0;        // from 1; today's reward is Rewards[(CurrentDay - 1) % size]
  int64_t TimeLeft = 0;          // until the next claim; 100 ns
  std::vector<int32_t> Rewards;  // coins
};

struct SocialViewModel {
  std::string FacebookUri, TwitterUri, InstagramUri, RedditUri, QuoraUri, YoutubeUri, VkUri, ForumUri, WikiUri,
      WebsiteUri, SupportUri, PublisherUri;
};
struct RateUsViewModel {
  std::vector<LocalizedString> RateUsUrls;
};

struct MultiplayerVisibilityViewModel {
  bool SpectatorEnabled = true, SnowballFightEnabled = false, EggWarsEnabled = false, BedWarsEnabled = false,
       Peer2PeerEnabled = false, SkyWarsEnabled = false, WeaponFightEnabled = false;
};

enum class AdvertisingType : int32_t { AdMob, Appodeal, Editor, Yandex, Fyber };
struct AdvertisingViewModel {
  Quarvo::AdvertisingType AdvertisingType{};
  bool BannerEnabled = false, InterstitialEnabled = false, RewardedVideoEnabled = false, YandexEnabled = false;
  int32_t Reward = 0;                        // coins for one video
  int32_t Peer2PeerAdsTimeoutInSeconds = 0;  // 0: not set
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

struct NewsViewModel {
  int32_t Id = 0;  // a higher number is newer
  std::string ImageUri;
  std::vector<LocalizedString> Subject, Content, NewsUri;
  std::vector<uint8_t> Image;  // from the stored picture, not from the service
};

struct NicknamesViewModel {
  std::vector<std::string> Nicknames;
};
struct ItemsShopViewModel {
  std::vector<ShopItem> Items;
};
struct SkinsViewModel {
  std::vector<ShopSkin> Skins;
};

struct LoginViewModel {
  std::string UserName, Role;
  CoinsViewModel Coins;
};

}  // namespace Qel::Quarvo
