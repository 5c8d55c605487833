// The rest of what players share: packs of furniture, pages of lists, and what moderators see. What was listed becomes
// a record of this device with `ClientSharedWorldInfo{listed}`.
#pragma once

#include <optional>
#include <vector>

#include "shell/records/SharedInfo.h"

namespace Qel::Quarvo {

struct SharedFurnitureInfo : SharedInfo {
  std::string OwnerPublicKey;  // login of the account that shared it
  int32_t FurnitureCount = 0;

  std::string ToString() const;
};

struct ClientSharedFurnitureInfo : SharedFurnitureInfo {
  bool IsDownloaded = false, IsReviewed = false, NeedReview = false;
  KitloCore::FurnitureSortType SharingType = KitloCore::FurnitureSortType::None;

  std::string ToString() const;
};

template <class Info>
struct SharedViewModel {  // one page of a list
  std::vector<Info> Infos;
};

// --- As moderators see it

struct SharedWorldModerationInfo {
  int64_t Id = 0;
  std::string Name, Url, IconDigest;
  std::optional<int32_t> Minigame;  // none: an ordinary world
  int32_t ServerVersion = 0;
  std::string MinVersion, MaxVersion;  // of the game that may use it
  std::string ServerUrl;               // of the content server that holds its files
};
struct SharedWorldModerationInfoViewModel {
  std::vector<SharedWorldModerationInfo> Worlds;
};

struct FurnitureModerationInfo {
  int64_t Id = 0;
  std::string Name, Url, IconDigest;
  int32_t ServerVersion = 0;
  std::string MinVersion, MaxVersion, ServerUrl;
  int32_t SortingId = 0;
};
struct FurnitureModerationInfoViewModel {
  std::vector<FurnitureModerationInfo> Furniture;
};

struct SharedBlueprintModerationInfoViewModel {
  int64_t Id = 0;
  std::string Name, Url, IconDigest;
  int32_t ServerVersion = 0;
  std::string AppVersion, ServerUrl;
  int64_t CategoryId = 0;
  std::string CategoryName;
  int32_t Free = 0, Price = 0, BlocksCount = 0;
  int64_t Size = 0;
};

}  // namespace Qel::Quarvo
