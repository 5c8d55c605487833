// Records that the online services know and no call of the game carries today.
#pragma once

#include <cstdint>
#include <string>

#include "kitlo/enums/DevicePerformance.h"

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
namespace Declared {  // Quarvo::QuestReward is the game's own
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

}  // namespace Qel::Quarvo
