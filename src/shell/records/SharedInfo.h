// What players share through the online services, as the services list it and as the device remembers it.
#pragma once

#include <cstdint>
#include <string>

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
  std::string ToString() const;  // for logs
};

struct SharedWorldInfo : SharedInfo {
  std::string OwnerPublicKey;
  int64_t OwnerId = 0;
};

struct ClientSharedWorldInfo : SharedWorldInfo {
  bool IsDownloaded = false, IsReviewed = false, NeedReview = false, IsBenchmark = false;
  int32_t Online = 0;  // players there now
  SharedWorldSortType SharingType = SharedWorldSortType::None;
};

struct SharedBlueprintInfo : SharedInfo {
  std::string Category, CategorySortingIndex;
  int32_t BlocksCount = 0;
  int32_t Free = 0;   // 1 or 0
  int32_t Price = 0;  // coins
  bool IsPurchased = false;

  bool IsFree() const { return !IsShared() || Free == 1 || IsPurchased; }  // one's own, given away, or bought
};

struct ClientSharedBlueprintInfo : SharedBlueprintInfo {
  ClientSharedBlueprintInfo() = default;
  explicit ClientSharedBlueprintInfo(const SharedBlueprintInfo& listed)
      : SharedBlueprintInfo(listed), SharingType(SharedWorldSortType::None) {}

  bool IsDownloaded = false, IsReviewed = false;
  SharedWorldSortType SharingType = SharedWorldSortType::EditorsChoice;  // when nothing is known of the plan
};

}  // namespace Qel::Quarvo
