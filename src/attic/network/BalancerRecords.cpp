/*
 * Writes records as text for people to read and checks the action of a ban. Each ToString puts its
 * own fields after the head from BaseData.
 */
#include "attic/network/BalancerRecords.h"

#include <stdexcept>

namespace Qel::Quarvo::Balancer {

// Keeps a missing value apart from an empty string in the text: the first gives "null", the second
// nothing.
static std::string OrNull(const std::optional<std::string>& value) { return value.value_or("null"); }

BanData::BanData(Actions action, std::string worldId) : BaseData(action), Id(std::move(worldId)) {
  // The base and Id are built before this check, but a throw here still leaves no BanData behind.
  if (action != Actions::BanSharedWorld && action != Actions::BanUserForSharedWorld)
    throw std::invalid_argument("Invalid action!");
}

std::string CacheInfoData::ToString() const {
  return BaseData::ToString() + " DataType=" + KitloCore::ToString(DataType) +
         " CacheVersion=" + std::to_string(CacheVersion) + " CacheDigest=" + OrNull(CacheDigest) +
         " CacheUrl=" + OrNull(CacheUrl) + " DisabledCategoryTabs=" + OrNull(DisabledCategoryTabs) +
         " EnabledCategoryTabs=" + OrNull(EnabledCategoryTabs);
}

std::string AssetBundlesData::ToString() const {
  return BaseData::ToString() + " BundleUrl=" + OrNull(Url) + " BundleHash=" + OrNull(Hash) +
         " BundleCRC=" + std::to_string(CRC) + " MaxCacheSize=" + std::to_string(MaxCacheSize);
}

}  // namespace Qel::Quarvo::Balancer
