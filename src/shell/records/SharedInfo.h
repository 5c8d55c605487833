// What players share through the online services, as the services list it and as the device remembers it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kitlo/enums/CatalogueTypes.h"

namespace Qel::Quarvo {

struct SharedInfo {
  std::string UniqeId;  // the id at the services; empty for what was never shared
  std::string Name;
  std::string Url;
  int64_t Size = 0;  // bytes
  std::string ServerIconDigest;
  int32_t Index = 0;  // place in the services' list
  int32_t Likes = 0, Downloads = 0;
  int32_t ServerVersion = 0;  // a local copy with a lower one is out of date

  bool IsShared() const { return !UniqeId.empty(); }
  std::string ToString() const { return "{ " + ToStringInternal() + " }"; }  // for logs

 protected:
  virtual std::string ToStringInternal() const;
};

struct SharedWorldInfo : SharedInfo {
  std::string OwnerPublicKey;  // login of the account that shared it
  int64_t OwnerId = 0;
};

struct SharedBlueprintInfo : SharedInfo {
  std::string Category, CategorySortingIndex;  // the second is compared as text, such as "0001"
  int32_t BlocksCount = 0;
  int32_t Free = 0;   // 1: free; anything else: paid
  int32_t Price = 0;  // coins
  bool IsPurchased = false;

  bool IsFree() const { return !IsShared() || Free == 1 || IsPurchased; }
};

struct SharedFurnitureInfo : SharedInfo {
  std::string OwnerPublicKey;
  int32_t FurnitureCount = 0;

 protected:
  std::string ToStringInternal() const override;
};

// --- With what only this device knows

struct ClientSharedWorldInfo : SharedWorldInfo {
  ClientSharedWorldInfo() = default;
  explicit ClientSharedWorldInfo(const SharedWorldInfo& listed) : SharedWorldInfo(listed) {}

  bool IsDownloaded = false, IsReviewed = false, NeedReview = false, IsBenchmark = false;
  int32_t Online = 0;                                           // players there now
  SharedWorldSortType SharingType = SharedWorldSortType::None;  // the list it came from
};

struct ClientSharedBlueprintInfo : SharedBlueprintInfo {
  ClientSharedBlueprintInfo() = default;
  explicit ClientSharedBlueprintInfo(const SharedBlueprintInfo& listed)
      : SharedBlueprintInfo(listed), SharingType(SharedWorldSortType::None) {}

  bool IsDownloaded = false, IsReviewed = false;
  SharedWorldSortType SharingType{};  // whoever makes one by hand says None
};

struct ClientSharedFurnitureInfo : SharedFurnitureInfo {
  ClientSharedFurnitureInfo() = default;
  explicit ClientSharedFurnitureInfo(const SharedFurnitureInfo& listed) : SharedFurnitureInfo(listed) {}

  bool IsDownloaded = false, IsReviewed = false, NeedReview = false;
  KitloCore::FurnitureSortType SharingType = KitloCore::FurnitureSortType::None;

 protected:
  std::string ToStringInternal() const override;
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
