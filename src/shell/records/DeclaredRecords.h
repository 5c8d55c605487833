// Records that the online services know and no call of the game carries today.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

struct TokenEditModel {
  std::string Uid, Secret, ClientId;
};
struct AdvertisingEditModel {
  KitloCore::DevicePerformance Performance{};
};

struct ClaimDailyRewardViewModel {
  int32_t Coins = 0;
};
struct QuestRewardsViewModel {
  int32_t Coins = 0;
};
namespace Declared {  // because Quarvo::QuestReward is another type
struct QuestReward {
  int32_t QuestId = 0, ExperienceAmount = 0, GoldAmount = 0;
};
}  // namespace Declared
struct UserInfoViewModel {
  std::string UserName;
};
struct AssetBundlesViewModel {
  std::string Url, Hash;
  uint32_t Crc = 0;
  int64_t MaxCacheSize = 0;
};

struct RateUsUrl {
  KitloCore::SystemLanguage Language{};
  std::string Url;
};
struct InfoPanelData {  // links of older services; today's are in SocialViewModel and RateUsViewModel
  std::string Facebook, Twitter, Forum, Instagram, Reddit, Quora, Youtube, Vk, Wiki, RateUs;
  std::vector<RateUsUrl> RateUsList;
};

}  // namespace Qel::Quarvo
