// What the game sends to the online services. Empty texts are sent as null.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kitlo/enums/AccountTypes.h"
#include "kitlo/enums/CloneId.h"
#include "kitlo/enums/WorldTypes.h"
#include "shell/records/SharedContent.h"
#include "shell/records/ShopRecords.h"

namespace Qel::Quarvo {

// --- Account; the client fills these itself

struct BaseAuthEditModel {
  std::string ClientId, ProtocolVersion;
};
struct LoginEditModel : BaseAuthEditModel {
  std::string Login, Password;
};
struct RegisterEditModel : BaseAuthEditModel {
  KitloCore::CloneId Clone{};
  KitloCore::Provider Provider{};
};
struct UpdateAuthorizationEditModel : LoginEditModel {
  std::string ProviderKey;  // the player's id at the game service of his system
};

// --- Coins, shops, name

QEL_ENUM(TransactionType, int32_t, RequestCoinsForVideoAds = 0, RequestCoins = 1)
struct CoinsEditModel {
  std::string TransactionId;  // the same one when it is asked for again
  TransactionType Type = TransactionType::RequestCoins;
  int32_t Coins = 0;
};
struct ItemsShopBuyEditModel {
  int64_t Id = 0;  // of the ShopItem
};
struct SkinsBuyEditModel {
  ShopSkin Item;
};
struct BuyBlueprintsEditModel {
  std::vector<int64_t> Ids;
};
struct QuestRewardsEditModel {
  std::vector<int32_t> QuestIds;
};
struct UserNameEditModel {
  std::string UserName;
};

// --- Lists of shared content

struct SharedEditModel {
  std::string Category;  // the name of a SharedWorldSortType or of a TabCategory; empty: the worlds of this device
  std::string SearchString;
  int32_t PageStartIndex = 0, PageEndIndex = 0;  // from 1 on, both included

  int32_t TurnPages(int32_t by) {  // returns the new PageEndIndex
    by *= PageEndIndex - PageStartIndex + 1;
    PageStartIndex += by;
    return PageEndIndex += by;
  }
};
struct MultiplayerHostEditModel {
  KitloCore::MultiplayerType MultiplayerType{};
  int32_t WorldId = 0;
};

// --- Uploads: Initialize, then the files, then Complete

struct UploadSharedWorldInitializeEditModel {
  std::string Name;
  int32_t Size = 0;  // bytes
  int64_t ChangedBlocksCount = 0;
};
struct UploadSharedWorldCompleteEditModel {
  std::string Id, IconDigest;
};
struct UploadFurnitureInitializeEditModel {
  std::string Name;
  int32_t Size = 0;  // bytes
  int32_t FurnitureCount = 0;
};
struct UploadFurnitureCompleteEditModel {
  std::string Id, IconDigest;
};
struct UpdateIconDigestEditModel {
  int64_t WorldId = 0;
  std::string IconDigest;
};

// --- Moderation; a target of -1 is a new publication

struct PublishSharedWorldEditModel {
  SharedWorldSortType WorldType{};
  int64_t SourceWorldId = 0, TargetWorldId = -1;
  std::string WorldName, MinVersion;
};
struct PublishSharedBlueprintEditModel {
  std::string RequestId;
  int64_t TargetBlueprintId = -1;
  std::string BlueprintName, MinVersion, IconDigest;
  int32_t Size = 0, BlocksCount = 0;
  int64_t CategoryId = 0;
  int32_t Free = 0, Price = 0;
};
struct PublishFurnitureEditModel {
  KitloCore::FurnitureSortType FurnitureType{};
  int64_t SourceFurnitureId = 0, TargetFurnitureId = -1;
  std::string FurnitureName, MinVersion;
  int32_t SortingId = 0;
};
struct UpdateSharedWorldScreenshotEditModel {
  int64_t WorldId = 0;
  std::string Folder, FileName, ServerUrl, Version, IconDigest;
};
struct UpdateSharedBlueprintScreenshotEditModel {
  int64_t BlueprintId = 0;
  std::string Folder, FileName, ServerUrl, IconDigest;
};
struct UpdateFurnitureScreenshotEditModel {
  int64_t FurnitureId = 0;
  std::string Folder, FileName, ServerUrl, Version, IconDigest;
};
struct UpdateSharedBlueprintMetaDataEditModel {  // empty: unchanged
  int64_t BlueprintId = 0;
  std::string Name, AppVersion;
  std::optional<int32_t> Free, Price;
};
struct BlueprintCache {
  std::string Digest, AppVersion;
};
struct UpdateSharedBlueprintCacheEditModel {
  std::string RequestId;
  std::vector<BlueprintCache> Caches;
};

}  // namespace Qel::Quarvo
